/** What the organiser changed in the preliminary conclusion, sentence by sentence, with the changes numbered. */
import { splitSentences } from '../../../shared/basics/sentences'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { ProseRun } from '../prose/runs'
import { gapsBetween } from './alignment'

type SummaryPoint = Summary['points'][number]

/** What was deleted and inserted between two unchanged stretches. */
export type LabelledChange = { readonly label: number; readonly segments: readonly ProseRun[] }

export type LeadPiece = ProseRun | LabelledChange

export type RevisedPoint = {
  readonly status: 'same' | 'changed' | 'added' | 'removed'
  /** Null for "same". */
  readonly label: number | null
  readonly heading: readonly ProseRun[]
  readonly text: readonly ProseRun[]
}

export type SummaryRevision = {
  readonly lead: readonly LeadPiece[]
  readonly points: readonly RevisedPoint[]
  readonly changes: number
  /** Some sentence of the draft stands in the final conclusion. Without any there is nothing to compare. */
  readonly comparable: boolean
}

/** A point that moved counts twice: as removed at its old place and as added at its new one. */
export function reviseSummary(draft: Summary, final: Summary): SummaryRevision {
  let changes = 0
  const next = () => ++changes
  const lead = label(diffSentences(draft.lead, final.lead), next)
  const points = gapsBetween(draft.points, final.points, pointKey).flatMap(({ removed, added, kept }) => [
    ...removed.map((old, place) => {
      const revised = added[place]
      return revised ? changedPoint(old, revised, next()) : wholePoint(old, 'removed', next())
    }),
    ...added.slice(removed.length).map((point) => wholePoint(point, 'added', next())),
    ...(kept ? [wholePoint(kept, 'same', null)] : []),
  ])
  const keepsWords = (pieces: readonly LeadPiece[]) =>
    pieces.some((piece) => 'kind' in piece && piece.kind === 'same' && piece.text.trim() !== '')
  const comparable =
    keepsWords(lead) || points.some(({ status, text }) => status === 'same' || keepsWords(text))
  return { lead, points, changes, comparable }
}

/** No two neighbouring runs are of one kind, and in a gap the deletion comes first. */
export function diffSentences(before: string, after: string): ProseRun[] {
  const runs: { kind: ProseRun['kind']; text: string }[] = []
  const emit = (kind: ProseRun['kind'], text: string) => {
    const last = runs.at(-1)
    if (last?.kind === kind) last.text += text
    else if (text !== '') runs.push({ kind, text })
  }
  for (const gap of gapsBetween(splitSentences(before), splitSentences(after), (sentence) => sentence)) {
    const [deleted, inserted] = [gap.removed.join(''), gap.added.join('')]
    // The line feeds between paragraphs never match one another, yet they are no change.
    if ((deleted + inserted).trim() === '') {
      emit('same', inserted)
    } else {
      emit('del', deleted)
      emit('ins', inserted)
    }
    emit('same', gap.kept ?? '')
  }
  return runs
}

/** Gives the runs of each gap one number, so that a rewritten sentence is one change and not two. */
export function label(runs: readonly ProseRun[], next: () => number): LeadPiece[] {
  const pieces: (ProseRun | { label: number; segments: ProseRun[] })[] = []
  for (const run of runs) {
    const last = pieces.at(-1)
    if (run.kind === 'same') pieces.push(run)
    else if (last && 'segments' in last) last.segments.push(run)
    else pieces.push({ label: next(), segments: [run] })
  }
  return pieces
}

export function pointKey({ heading, text }: SummaryPoint): string {
  return `${heading}\0${text}`
}

function changedPoint(old: SummaryPoint, revised: SummaryPoint, label: number): RevisedPoint {
  const heading = diffSentences(old.heading, revised.heading)
  return { status: 'changed', label, heading, text: diffSentences(old.text, revised.text) }
}

const RUN_KINDS = Object.freeze({ same: 'same', added: 'ins', removed: 'del' } as const)

function wholePoint(point: SummaryPoint, status: keyof typeof RUN_KINDS, label: number | null): RevisedPoint {
  const kind = RUN_KINDS[status]
  return { status, label, heading: [{ kind, text: point.heading }], text: [{ kind, text: point.text }] }
}
