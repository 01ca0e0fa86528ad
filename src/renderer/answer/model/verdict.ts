/**
 * Decides whose summary is the conclusion of a version, with which mark, and whether it may be shown yet.
 * The card and the copied text both ask here, so that they never tell two conclusions.
 */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { ClaimMark } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import { advisingSlot } from '../../../shared/rules/quick-groups'
import { weakestMark } from '../../selectors/marks'
import { prelimOf } from '../../selectors/preliminary'
import { keepsNumbering, summaryLength, summaryOf, userNumbering, withUserNumbers } from './summary'

type DraftVerdict = { readonly slot: SeatSlot; readonly summary: Summary }

/** `deep`: the summary is the organiser's synthesis, not a seat's own answer. */
export type ChosenVerdict = DraftVerdict & { readonly mark: ClaimMark; readonly deep: boolean }

type ShownVerdict =
  { readonly kind: 'choicePending' } | { readonly kind: 'shown'; readonly verdict: ChosenVerdict }

/** What whoever draws the conclusion's text is given. */
export type VerdictLead = DraftVerdict & { readonly checked: boolean }

const BOLD_LINE = /^\*\*.+\*\*$/

export function chosenVerdict(view: QuestionView, version: VersionState): ChosenVerdict | null {
  const { answer } = version
  if (answer?.tier === 'single') return unchecked(answer.organizer, summaryOf(answer))
  if (answer?.tier === 'deep') return deepVerdict(answer)
  const first = prelimOf(view, version)?.slot
  return first === undefined ? streamedVerdict(version) : bestFirstAnswer(version, first)
}

/** The chosen verdict, numbered as the user numbered the question. */
export function verdictOf(view: QuestionView, version: VersionState): ChosenVerdict | null {
  const chosen = chosenVerdict(view, version)
  return chosen && { ...chosen, summary: withUserNumbers(chosen.summary, userNumbering(version.snapshot)) }
}

export function shownVerdict(view: QuestionView, version: VersionState): ShownVerdict | null {
  const verdict = verdictOf(view, version)
  if (verdict === null) return null
  if (version.answer === null) {
    // A recommendation becomes the conclusion only once the other seat has agreed with it.
    const recommends = version.initial[verdict.slot]?.claims.some(({ kind }) => kind === 'recommendation')
    if (recommends && verdict.mark !== 'agreed') return null
    if (version.snapshot.outputScope.kind === 'choice') return { kind: 'choicePending' }
  }
  return { kind: 'shown', verdict }
}

/** The conclusion that stood on screen before the answer was organised. */
export function draftOf(view: QuestionView, version: VersionState): DraftVerdict | null {
  const shown = shownVerdict(view, { ...version, answer: null })
  return shown?.kind === 'shown' ? { slot: shown.verdict.slot, summary: shown.verdict.summary } : null
}

function unchecked(slot: SeatSlot, summary: Summary): ChosenVerdict {
  return { slot, summary, mark: 'one_sided', deep: false }
}

/** A synthesis without a summary has a conclusion only when it opens with a line in bold. */
function deepVerdict(answer: DeepAnswer): ChosenVerdict | null {
  const summary = summaryOf(answer)
  if (answer.summary === undefined && !BOLD_LINE.test(summary.lead)) return null
  const mark = answer.review === 'approved' ? 'agreed' : 'one_sided'
  return { slot: answer.organizer, summary, mark, deep: true }
}

/** The record lists the slots in the order in which they began to stream. */
function streamedVerdict({ summaryStreams = {} }: VersionState): ChosenVerdict | null {
  const [key, summary] = Object.entries(summaryStreams).find(([, { lead }]) => lead !== '') ?? []
  const slot = SEAT_SLOTS.find((each) => each === key)
  return slot && summary ? unchecked(slot, summary) : null
}

function bestFirstAnswer(version: VersionState, first: SeatSlot): ChosenVerdict | null {
  const candidates = [first, otherSlot(first)].flatMap((slot): ChosenVerdict[] => {
    const answer = version.initial[slot]
    return answer ? [{ slot, summary: summaryOf(answer), mark: markOf(version, slot), deep: false }] : []
  })
  const markers = userNumbering(version.snapshot)
  const keeps = ({ summary }: ChosenVerdict) => Number(keepsNumbering(summary, markers))
  const marked = (wanted: ClaimMark) => candidates.filter(({ mark }) => mark === wanted)
  const byPreference = [
    ...candidates.filter(({ slot }) => slot === advisingSlot(version)),
    ...marked('agreed').sort(
      (one, other) => keeps(other) - keeps(one) || summaryLength(one.summary) - summaryLength(other.summary),
    ),
    ...marked('conditional'),
    ...marked('one_sided'),
    ...candidates,
  ]
  return byPreference[0] ?? null
}

/** The conclusion of the advising seat is no stronger than the advice in it. */
function markOf(version: VersionState, slot: SeatSlot): ClaimMark {
  const own = version.conclusionChecks?.[slot]?.mark ?? 'one_sided'
  if (slot !== advisingSlot(version)) return own
  const advice = (version.checked ?? []).filter(
    ({ owner, claim }) => owner === slot && claim.essential && claim.kind === 'recommendation',
  )
  return weakestMark([own, ...advice.map(({ mark }) => mark)]) ?? own
}
