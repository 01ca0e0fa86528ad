/** Whose draft the conclusion types out. */
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { DraftFrame } from '../../../shared/question/events'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { SEAT_SLOTS, type SeatSlot } from '../../../shared/question/vocabulary'
import { answerCall, hasFailedToAnswer } from '../../../shared/rules/what-was-read'
import type { VerdictLead } from '../model/verdict'
import type { DraftFrameEntry } from './frame-store'
import { targetText } from './reveal'

export type StreamTarget = {
  readonly slot: SeatSlot
  readonly summary: Summary
  /** The version holds the seat's first answer, so the text will not grow any more. */
  readonly landed: boolean
}

/** The chosen conclusion where there is one; until then the seat that began its lead first. */
export function draftTarget(
  view: QuestionView,
  version: VersionState,
  live: DraftFrameEntry | undefined,
  chosen: VerdictLead | undefined,
): StreamTarget | undefined {
  if (chosen !== undefined) return chosenTarget(version, live, chosen)
  const { phases } = view.timing
  const began = (slot: SeatSlot) => live?.firstAt[slot] ?? Number.MAX_SAFE_INTEGER
  // The frame of a call that was cut stays in the store until the seat's next call has written something.
  const isOfLatestCall = ({ slot, at }: DraftFrame) =>
    at >= (answerCall(version, phases, slot)?.startedAt ?? at)
  const [first] = SEAT_SLOTS.flatMap((slot) => live?.bySlot[slot] ?? [])
    .filter(isOfLatestCall)
    .filter(({ slot, summary }) => summary.lead !== '' && !hasFailedToAnswer(version, phases, slot))
    .sort((a, b) => began(a.slot) - began(b.slot))
  return first && { slot: first.slot, summary: first.summary, landed: false }
}

/** Frames run ahead of the saved view, so one that extends the chosen conclusion is typed in its place. */
function chosenTarget(
  version: VersionState,
  live: DraftFrameEntry | undefined,
  { slot, summary }: VerdictLead,
): StreamTarget {
  const landed = version.initial[slot] !== undefined
  const newest = live?.bySlot[slot]?.summary
  const runsAhead = !landed && newest !== undefined && targetText(newest).startsWith(targetText(summary))
  return { slot, summary: runsAhead ? newest : summary, landed }
}
