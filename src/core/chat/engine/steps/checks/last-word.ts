/**
 * Before a change enters a reply, its judge says what it makes of it: the seat that did not propose the change, whether the
 * reply is its own or not. It also says which of its own proposals it still holds. Each judge gets one short call, as soon as
 * both checks are in, and a second one about what it has forgotten. What it has not judged by then is asked again after a stop.
 */
import type { AnswerEdit, EditQuote } from '../../../../../shared/question/checks'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { QuoteMatch, QuoteMatchStatus } from '../../../../../shared/question/sources'
import type { VersionState } from '../../../../../shared/question/version-state'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../../../shared/question/vocabulary'
import { claimById } from '../../../../../shared/rules/claim-ids'
import { hasSpoken, seatsToHear, writtenSummary } from '../../../../../shared/rules/dispute'
import { SEAT_VENDOR_LABELS } from '../../../../../shared/seats/seat-providers'
import { pictureUploadMs } from '../../../../seats/pictures/upload-time'
import { finalBetterSchema, heldReplySchema, lastWordReplySchema } from '../../../../seats/reply/check-reply'
import { readReply } from '../../../../seats/reply/read-reply'
import { summaryText } from '../../../answer/summary'
import { lastWordRequest, proposedChange } from '../../../prompts/requests/last-word'
import { REPEATED_CALL_MIN_MS } from '../../../runner/budget'
import type { PhaseCall, PhaseGroup } from '../../../runner/phase-call'
import { fetchFound, nameFound } from '../changes/found-pages'
import { amendEdits, editsOf, enterLastWords, type LastWords, ownEditsOf } from '../changes/last-words'
import type { EngineView } from '../engine-view'
import { rewriteReply } from '../layout'
import { locateQuotes } from '../quotes'

/** Nearly every model has finished thinking by then. The question's pictures are sent again, and get time of their own. */
const LONGEST_MS = 90_000
const LAST_WORD_CUT: Diagnostic = Object.freeze({
  code: 'source_confirm_soft_deadline',
  slot: null,
  detail: 'no last word in time; the changes stay in dispute',
})
/** For the pages that the checks have found. */
const FOUND_WAIT_MS = 5_000
/** The deadline keeps this far from the window's cap. */
const WINDOW_RESERVE_MS = 1_000
/** Any other status leaves open whether the quote is there: it was too short, or its source has no text. */
const IS_FOUND: Partial<Record<QuoteMatchStatus, boolean>> = Object.freeze({
  verbatim: true,
  verbatim_case_insensitive: true,
  not_found: false,
})

/**
 * Asks the judges once in each window, and gives all callers the same promise. A version that a message has overtaken has no
 * window of its own any more, so there the latest promise counts.
 */
export function askLastWords(engine: EngineView, version: VersionState): Promise<void> {
  const { hearings, runner } = engine
  const window = runner.windowSignal
  const latest = hearings.get(version)
  if (latest && (latest.window === window || !engine.isCurrent(version))) return latest.end
  const end = hear(engine, version)
  hearings.set(version, { window, end })
  return end
}

async function hear(engine: EngineView, version: VersionState): Promise<void> {
  if (isOver(engine, version)) return
  const { runner } = engine
  const judges = seatsToAsk(engine, version)
  await runner.settleOptional([fetchFound(engine, version)], FOUND_WAIT_MS)
  nameFound(engine, version, 'keep')
  const uploadMs = Math.max(0, ...judges.map((judge) => pictureUploadMs(engine.picturesSent(judge))))
  const deadline = runner.deadlineAfter(
    Math.min(LONGEST_MS + uploadMs, runner.remainingMs() - WINDOW_RESERVE_MS),
  )

  // Each judge sees the quotes of all changes: what it has quoted against the other reply may also support its own, which the
  // other seat would change.
  const tested = SEAT_SLOTS.map((judge) => testQuotes(engine, version, judge, deadline))
  const matches = (await Promise.all(tested)).flat()
  const calls = judges.map((judge) => callTo(engine, version, judge, matches))
  const askedAgain = new Set<SeatSlot>()
  const enter = (judge: SeatSlot, words: LastWords, group: PhaseGroup<LastWords>) => {
    enterLastWords(version, judge, words)
    const hasForgotten = !askedAgain.has(judge) && seatsToAsk(engine, version).includes(judge)
    if (hasForgotten && runner.deadlineAfter(REPEATED_CALL_MIN_MS) <= deadline) {
      askedAgain.add(judge)
      group.spawn(callTo(engine, version, judge, matches))
    }
    if (!engine.isCurrent(version)) rewriteReply(engine, version)
  }
  if (engine.isCurrent(version)) {
    // If a message comes, the calls may finish, and the judges' words still enter this version's answer.
    const options = { detach: () => engine.detach(version), after: enter }
    await runner.run(version, calls, options, { isNeeded: false, deadline, softCut: LAST_WORD_CUT })
  } else if (!runner.halted() || engine.detach(version)) {
    // No step waits for these calls, but the user has read the draft that they judge.
    for (const call of calls) runner.runAside(version, call, enter).catch(() => {})
  }
}

export function seatsToAsk(engine: EngineView, version: VersionState): readonly SeatSlot[] {
  if (isOver(engine, version)) return []
  return seatsToHear(version).filter(
    (judge) => isSeated(engine, version, judge) && editsOf(version, judge).some((edit) => !hasSpoken(edit)),
  )
}

/**
 * Whether no judge has anything left to say. Once the answer is there, judges are asked only if a message has overtaken the
 * version.
 */
function isOver(engine: EngineView, version: VersionState): boolean {
  const { snapshot, committed, answer } = version
  return snapshot.tier !== 'quick' || committed || (answer !== null && engine.isCurrent(version))
}

/** Whether the AI that answered still sits there. One that has taken its seat since cannot speak for it. */
function isSeated(engine: EngineView, version: VersionState, judge: SeatSlot): boolean {
  return (
    engine.voicesOf(version).authors[judge] === SEAT_VENDOR_LABELS[engine.seating.vendorOf(judge)].product
  )
}

/** Looks up the quotes of the changes that the seat judges, and notes with each whether it was found. */
async function testQuotes(
  engine: EngineView,
  version: VersionState,
  judge: SeatSlot,
  deadline: number,
): Promise<readonly QuoteMatch[]> {
  const quotes = editsOf(version, judge).flatMap(({ quote }) => quote ?? [])
  const locate = () => locateQuotes(engine, quotes, version.snapshot.questionVersion)
  const located = engine.isCurrent(version) ? engine.runner.optionalWork(locate, deadline) : locate()
  const matches = (await located) ?? []
  amendEdits(version, judge, (edit) =>
    edit.quote ? { ...edit, quote: lookedUp(edit.quote, matches) } : edit,
  )
  return matches
}

function callTo(
  { registry, budget }: EngineView,
  version: VersionState,
  judge: SeatSlot,
  matches: readonly QuoteMatch[],
): PhaseCall<LastWords> {
  const { snapshot, diagnostics } = version
  const [proposed, own] = [editsOf(version, judge), ownEditsOf(version, judge)]
  const changes = proposed.flatMap((edit, place) =>
    hasSpoken(edit)
      ? []
      : proposedChange(edit, place + 1, edit.isOwn === true, confirmedBy(version, judge, edit)),
  )
  const further = own.flatMap((edit, place) =>
    edit.held
      ? []
      : proposedChange(
          edit,
          proposed.length + place + 1,
          edit.isOwn !== true,
          confirmedBy(version, otherSlot(judge), edit),
        ),
  )
  const textOf = (slot: SeatSlot) => summaryText(writtenSummary(version, slot))
  const request = lastWordRequest(
    snapshot,
    judge,
    { draft: textOf(judge), otherDraft: textOf(otherSlot(judge)), changes, further },
    registry.statementExcerptSources([{ quotes: matches }], snapshot.questionVersion),
    budget,
  )
  return {
    slot: judge,
    phase: 'source_confirm',
    request,
    // An overloaded vendor would cost the judge its word, and a dangerous reply could be the answer.
    repeatsLater: () => true,
    parse: (raw) => {
      const words = readLastWords(raw, judge, proposed.length, diagnostics)
      if (words === null || changes.length === proposed.length) return words
      // A judge that sees only the changes that it had forgotten can't tell which reply is the better one.
      const { better: _, ...onChanges } = words
      return onChanges
    },
  }
}

function lookedUp(quote: EditQuote, matches: readonly QuoteMatch[]): EditQuote {
  const match = matches.find((each) => each.sourceId === quote.sourceId && each.quote === quote.text)
  const found = match && IS_FOUND[match.status]
  return found === undefined ? quote : { ...quote, found }
}

/**
 * The claims behind a change that this seat's check found right. They come without the check's reasons, which may tell where a
 * claim stops being right.
 */
function confirmedBy(version: VersionState, slot: SeatSlot, { ownClaimIds = [] }: AnswerEdit): string[] {
  const findings = version.crossChecks[slot]?.findings ?? []
  return findings
    .filter(({ targetClaimId, verdict }) => verdict === 'supported' && ownClaimIds.includes(targetClaimId))
    .flatMap(({ targetClaimId }) => claimById(version, targetClaimId)?.text ?? [])
}

/** `proposed`: how many changes the other seat proposes. Numbers above that are of the judge's own proposals. */
function readLastWords(
  reply: unknown,
  judge: SeatSlot,
  proposed: number,
  diagnostics: Diagnostic[],
): LastWords | null {
  const read = readReply(lastWordReplySchema, reply)
  if (!read.success) {
    diagnostics.push({ code: 'source_confirm_invalid', slot: judge, detail: JSON.stringify(read.issues) })
    return null
  }
  const final = readReply(finalBetterSchema, reply)
  const further = readReply(heldReplySchema, reply)
  const { words } = read.data
  const ofChanges = new Map(
    words.map(({ number, right, follows, ...word }) => {
      // "unsure" can mean that neither version is right. Such a change does not stand or fall with another one.
      const canFollow = right !== 'unsure' && follows !== null && follows !== number
      const isConsequence = canFollow && follows > 0 && follows <= proposed
      return [number - 1, { ...word, right, follows: isConsequence ? follows - 1 : null }] as const
    }),
  )
  // A model may put all that it says into one list.
  const all = [
    ...words.map(({ number, right }) => ({ number, right, sameAs: null })),
    ...(further.success ? further.data.further : []),
  ]
  const ofOwn = new Map(
    all.flatMap(({ number, right, sameAs }) => {
      const isNamed = sameAs !== null && sameAs > 0 && sameAs <= proposed
      const said = { held: right, ...(isNamed && { sameAs: sameAs - 1 }) }
      return number > proposed ? [[number - proposed - 1, said] as const] : []
    }),
  )
  return { ofChanges, ofOwn, ...(final.success && final.data) }
}
