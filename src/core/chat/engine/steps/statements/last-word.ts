/**
 * Before a change of the other seat's enters the reply that is read, the author of that reply says what it makes of it.
 * One short call beside the organiser. What it leaves unsaid is asked again after a stop.
 */
import type { AnswerEdit, AuthorsWord } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { leadingSlot } from '../../../../../shared/rules/conclusions'
import { awaitsAuthor } from '../../../../../shared/rules/edits'
import { summaryOf } from '../../../../../shared/rules/summaries'
import { SEAT_VENDOR_LABELS } from '../../../../../shared/seats/seat-providers'
import { lastWordReplySchema } from '../../../answer/reply/cross-check'
import { readReply } from '../../../answer/reply/read-reply'
import { summaryText } from '../../../answer/summary'
import { lastWordRequest, proposedChange } from '../../../prompts/requests/last-word'
import { locateQuotes } from '../quotes'
import type { Stage } from '../stage'

const LONGEST_MS = 12_000
/** The deadline keeps this far from the window's cap. */
const WINDOW_RESERVE_MS = 1_000

export async function hearAuthor(stage: Stage, state: VersionState): Promise<void> {
  const author = leadingSlot(state)
  const reply = author && state.initial[author]
  if (!reply || state.snapshot.tier !== 'quick' || state.committed || !awaitsAuthor(state, author)) return
  const { runner, registry, budget, seating } = stage
  // Whoever has taken the author's seat cannot speak for it.
  if (stage.voicesOf(state).authors[author] !== SEAT_VENDOR_LABELS[seating.vendorOf(author)].product) return
  const { questionVersion } = state.snapshot
  const deadline = runner.deadlineAfter(Math.min(LONGEST_MS, runner.remainingMs() - WINDOW_RESERVE_MS))

  const quotes = editsOf(state, author).flatMap(({ quote }) => quote ?? [])
  const matches =
    (await runner.optionalWork(() => locateQuotes(stage, quotes, questionVersion), deadline)) ?? []
  const located = matches.filter(({ status }) => status === 'verbatim')
  const isFound = (quote: NonNullable<AnswerEdit['quote']>) =>
    located.some((match) => match.sourceId === quote.sourceId && match.quote === quote.text)
  amendEdits(state, author, (edit) => {
    const known = edit.quote ? { ...edit, quote: { ...edit.quote, found: isFound(edit.quote) } } : edit
    const refusal = refusedBefore(state, author, known)
    return refusal === null || known.word ? known : { ...known, word: refusal }
  })

  const changes = editsOf(state, author).flatMap((edit, place) =>
    edit.word ? [] : proposedChange(edit, place),
  )
  if (changes.length === 0) return
  const request = lastWordRequest(
    state.snapshot,
    author,
    summaryText(summaryOf(reply)),
    changes,
    registry.statementExcerptSources([{ quotes: located }], questionVersion),
    budget,
  )
  const parse = (raw: unknown) => readWords(raw, author, state.diagnostics)
  const call = { slot: author, phase: 'source_confirm', request, parse } as const
  const { results } = await runner.runOptional(state, [call], deadline)
  const words = results[author]
  amendEdits(state, author, (edit, place) => {
    const word = edit.word ?? words?.get(place)
    return word ? { ...edit, word } : edit
  })
}

/** Once the reply is laid out, nobody is asked any more. */
export function closeWords(state: VersionState, author: SeatSlot): void {
  const unsure: AuthorsWord = { right: 'unsure', reason: '', follows: null }
  amendEdits(state, author, (edit) => (edit.word ? edit : { ...edit, word: unsure }))
}

function editsOf({ crossChecks }: VersionState, author: SeatSlot): readonly AnswerEdit[] {
  return crossChecks[otherSlot(author)]?.edits ?? []
}

function amendEdits(
  state: VersionState,
  author: SeatSlot,
  amend: (edit: AnswerEdit, place: number) => AnswerEdit,
): void {
  const reviewer = otherSlot(author)
  const check = state.crossChecks[reviewer]
  if (check?.edits) state.crossChecks[reviewer] = { ...check, edits: check.edits.map(amend) }
}

/** What rests on a claim that the author has just called incorrect needs no second word, unless a page or file proves it. */
function refusedBefore(
  { crossChecks }: VersionState,
  author: SeatSlot,
  { ownClaimIds = [], quote }: AnswerEdit,
): AuthorsWord | null {
  if (quote?.found) return null
  const objection = crossChecks[author]?.findings.find(
    ({ targetClaimId, verdict }) => verdict === 'incorrect' && ownClaimIds.includes(targetClaimId),
  )
  return objection ? { right: 'passage', reason: objection.checkableReason, follows: null } : null
}

/** By the place of each edit in its list. */
function readWords(
  reply: unknown,
  author: SeatSlot,
  diagnostics: Diagnostic[],
): ReadonlyMap<number, AuthorsWord> | null {
  const read = readReply(lastWordReplySchema, reply)
  if (!read.success) {
    diagnostics.push({ code: 'source_confirm_invalid', slot: author, detail: JSON.stringify(read.issues) })
    return null
  }
  return new Map(
    read.data.words.map(({ number, reason, right, follows }) => [
      number - 1,
      { right, reason, follows: follows !== null && follows > 0 ? follows - 1 : null },
    ]),
  )
}
