/**
 * Before a change enters a reply, the seat that did not propose it says what it makes of it, be the reply its own or not. One
 * short call for each seat, from the moment that both checks are in. What is left unsaid is asked again after a stop.
 */
import type { AnswerEdit, CheckFinding, EditQuote } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { QuoteMatch, QuoteMatchStatus } from '../../../../../shared/question/sources'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { claimById } from '../../../../../shared/rules/claim-ids'
import { hasSpoken, objectionsTo, seatsToHear, writtenSummary } from '../../../../../shared/rules/dispute'
import { SEAT_VENDOR_LABELS } from '../../../../../shared/seats/seat-providers'
import { pictureUploadMs } from '../../../../seats/pictures/upload-time'
import { finalBetterSchema, lastWordReplySchema } from '../../../../seats/reply/check-reply'
import { readReply } from '../../../../seats/reply/read-reply'
import { summaryText } from '../../../answer/summary'
import { lastWordRequest, proposedChange } from '../../../prompts/requests/last-word'
import type { PhaseCall } from '../../../runner/phase-call'
import { fetchFound, nameFound } from '../changes/found-pages'
import { amendEdits, editsOf, enterWords, type Words } from '../changes/words'
import { rewriteReply } from '../layout'
import { locateQuotes } from '../quotes'
import type { Stage } from '../stage'

/** Nearly every model has thought by then. The question's pictures are sent again, which takes time of its own. */
const LONGEST_MS = 90_000
/** For the pages that the checks have found. */
const FOUND_WAIT_MS = 5_000
/** The deadline keeps this far from the window's cap. */
const WINDOW_RESERVE_MS = 1_000
/** Of a quote that is too short, or whose source has no text, nobody can say. */
const IS_FOUND: Partial<Record<QuoteMatchStatus, boolean>> = Object.freeze({
  verbatim: true,
  verbatim_case_insensitive: true,
  not_found: false,
})

/** Once in each window, whoever asks for it first. A version that gives way to a message has none of its own any more. */
export function askLastWords(stage: Stage, state: VersionState): Promise<void> {
  const { hearings, runner } = stage
  const window = runner.windowSignal
  const latest = hearings.get(state)
  if (latest && (latest.window === window || !stage.isCurrent(state))) return latest.end
  const end = hear(stage, state)
  hearings.set(state, { window, end })
  return end
}

async function hear(stage: Stage, state: VersionState): Promise<void> {
  if (isOver(stage, state)) return
  const { runner } = stage
  const judges = seatsToAsk(stage, state)
  await runner.settleOptional(state, [fetchFound(stage, state)], FOUND_WAIT_MS)
  nameFound(stage, state, 'keep')
  const uploadMs = Math.max(0, ...judges.map((judge) => pictureUploadMs(stage.picturesSent(judge))))
  const deadline = runner.deadlineAfter(
    Math.min(LONGEST_MS + uploadMs, runner.remainingMs() - WINDOW_RESERVE_MS),
  )

  // Of both replies: what a seat quotes against the other one can bear out its own, which it is asked about too.
  const tested = SEAT_SLOTS.map((judge) => testQuotes(stage, state, judge, deadline))
  const matches = (await Promise.all(tested)).flat()
  const calls = judges.map((judge) => callTo(stage, state, judge, matches))
  const enter = (judge: SeatSlot, words: Words) => {
    enterWords(state, judge, words)
    if (!stage.isCurrent(state)) rewriteReply(stage, state)
  }
  if (stage.isCurrent(state)) {
    // A message lets the calls finish, and their words enter the earlier answer.
    const options = { detach: () => stage.detach(state), after: enter }
    await runner.run(state, calls, options, { owned: false, deadline })
  } else if (!runner.halted() || stage.detach(state)) {
    // No step waits for these seats, but whoever wrote on has read the draft.
    for (const call of calls) runner.runAside(state, call, enter).catch(() => {})
  }
}

export function seatsToAsk(stage: Stage, state: VersionState): readonly SeatSlot[] {
  if (isOver(stage, state)) return []
  return seatsToHear(state).filter(
    (judge) => isSeated(stage, state, judge) && editsOf(state, judge).some((edit) => !hasSpoken(edit)),
  )
}

/** Once its reply is there, only the seats of a superseded version still have something to say. */
function isOver(stage: Stage, state: VersionState): boolean {
  const { snapshot, committed, answer } = state
  return snapshot.tier !== 'quick' || committed || (answer !== null && stage.isCurrent(state))
}

/** Whoever has taken the seat since cannot speak for the AI that sat there. */
function isSeated(stage: Stage, state: VersionState, judge: SeatSlot): boolean {
  return stage.voicesOf(state).authors[judge] === SEAT_VENDOR_LABELS[stage.seating.vendorOf(judge)].product
}

/** Looks up what the changes quote that the seat judges, and keeps with each quote whether it is there. */
async function testQuotes(
  stage: Stage,
  state: VersionState,
  judge: SeatSlot,
  deadline: number,
): Promise<readonly QuoteMatch[]> {
  const quotes = editsOf(state, judge).flatMap(({ quote }) => quote ?? [])
  const locate = () => locateQuotes(stage, quotes, state.snapshot.questionVersion)
  const located = stage.isCurrent(state) ? stage.runner.optionalWork(locate, deadline) : locate()
  const matches = (await located) ?? []
  amendEdits(state, judge, (edit) => (edit.quote ? { ...edit, quote: lookedUp(edit.quote, matches) } : edit))
  return matches
}

function callTo(
  { registry, budget }: Stage,
  state: VersionState,
  judge: SeatSlot,
  matches: readonly QuoteMatch[],
): PhaseCall<Words> {
  const { snapshot, diagnostics } = state
  const changes = editsOf(state, judge).flatMap((edit, place) =>
    hasSpoken(edit)
      ? []
      : proposedChange(edit, place, saidAgainst(state, judge, edit), confirmedBy(state, judge, edit)),
  )
  const textOf = (slot: SeatSlot) => summaryText(writtenSummary(state, slot))
  const request = lastWordRequest(
    snapshot,
    judge,
    { draft: textOf(judge), otherDraft: textOf(otherSlot(judge)) },
    changes,
    registry.statementExcerptSources([{ quotes: matches }], snapshot.questionVersion),
    budget,
  )
  return {
    slot: judge,
    phase: 'source_confirm',
    request,
    parse: (raw) => readWords(raw, judge, diagnostics),
  }
}

/** What the seat's own check has said for the old words: in the other reply it may have found them right. */
function saidAgainst(state: VersionState, judge: SeatSlot, edit: AnswerEdit): readonly CheckFinding[] {
  if (!edit.isOwn) return objectionsTo(state, judge, edit)
  const { findings = [] } = state.crossChecks[judge] ?? {}
  return findings.filter(
    ({ verdict, targetClaimId }) => verdict === 'supported' && edit.claimIds?.includes(targetClaimId),
  )
}

function lookedUp(quote: EditQuote, matches: readonly QuoteMatch[]): EditQuote {
  const match = matches.find((each) => each.sourceId === quote.sourceId && each.quote === quote.text)
  const found = match && IS_FOUND[match.status]
  return found === undefined ? quote : { ...quote, found }
}

/** The claims that a change rests on and the seat found right: its reason may say where they end. */
function confirmedBy(state: VersionState, judge: SeatSlot, { ownClaimIds = [] }: AnswerEdit): string[] {
  const findings = state.crossChecks[judge]?.findings ?? []
  return findings
    .filter(({ targetClaimId, verdict }) => verdict === 'supported' && ownClaimIds.includes(targetClaimId))
    .flatMap(({ targetClaimId }) => claimById(state, targetClaimId)?.text ?? [])
}

function readWords(reply: unknown, judge: SeatSlot, diagnostics: Diagnostic[]): Words | null {
  const read = readReply(lastWordReplySchema, reply)
  if (!read.success) {
    diagnostics.push({ code: 'source_confirm_invalid', slot: judge, detail: JSON.stringify(read.issues) })
    return null
  }
  const final = readReply(finalBetterSchema, reply)
  const ofChanges = new Map(
    read.data.words.map(({ number, right, follows, ...word }) => {
      // Where neither version is right, none falls with the ground of the other.
      const isConsequence = right !== 'unsure' && follows !== null && follows > 0 && follows !== number
      return [number - 1, { ...word, right, follows: isConsequence ? follows - 1 : null }] as const
    }),
  )
  return { ofChanges, ...(final.success && final.data) }
}
