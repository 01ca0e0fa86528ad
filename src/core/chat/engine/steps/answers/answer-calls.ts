/** The calls that ask the seats for their answer to a version: to the question, or to the user's latest message. */
import type { FirstAnswer } from '../../../../../shared/question/answer/first-answer'
import type { Diagnostic } from '../../../../../shared/question/diagnostic'
import type { VersionState } from '../../../../../shared/question/version-state'
import type { AnswerPhase, SeatSlot } from '../../../../../shared/question/vocabulary'
import type { SearchedAddresses } from '../../../../seats/chat-seat'
import type { SeatRequest, SeatSourceEntry } from '../../../../seats/seat-request'
import { parseInitialAnswer } from '../../../answer/first/first-answer'
import type { SeatSourceOptions } from '../../../answer/sources/source-registry'
import { initialRequest, respondRequest } from '../../../prompts/requests/answer'
import type { PhaseCall } from '../../../runner/phase-call'
import { sourcesNamedByUser } from '../../../version/named-sources'
import { latestUserMessage } from '../../../version/snapshot'
import { previousAnswerFor } from '../../../version/version-state'
import type { Landed } from '../landed'
import { noteFormatFailure, replyShapeOf } from '../legacy-shape'
import { openable } from '../openable'
import { citationsFor, type Stage } from '../stage'
import { parseResponse } from './response'

export function answerPhaseOf(state: VersionState): AnswerPhase {
  return latestUserMessage(state.snapshot) === null ? 'initial' : 'respond'
}

/** One call for each of the slots that has no answer yet. */
export async function answerCalls(
  stage: Stage,
  state: VersionState,
  only: readonly SeatSlot[] = stage.seating.slots,
): Promise<PhaseCall<Landed>[]> {
  const slots = only.filter((slot) => state.initial[slot] === undefined)
  if (slots.length === 0) return []
  const pages = await stage.registry.seatSources(state.snapshot.questionVersion, shownPages(stage, state))
  return slots.map((slot) => answerCall(stage, state, slot, pages))
}

/** A seat is not shown what the other one found for this version, so that the two answers stay independent. */
function shownPages(stage: Stage, state: VersionState): SeatSourceOptions {
  const { questionVersion } = state.snapshot
  const named = sourcesNamedByUser(state.snapshot)
  if (questionVersion === stage.singleRestartVersion) return { named }
  if (answerPhaseOf(state) === 'initial') return { userSources: 'only' }
  return { registeredBefore: questionVersion, userSources: 'always', named }
}

function answerCall(
  stage: Stage,
  state: VersionState,
  slot: SeatSlot,
  pages: readonly SeatSourceEntry[],
): PhaseCall<Landed> {
  const { budget, registry } = stage
  const { snapshot } = state
  const version = snapshot.questionVersion
  const phase = answerPhaseOf(state)
  const shape = replyShapeOf(state, slot, phase)
  const landed = (
    { answer, diagnostics }: { answer: FirstAnswer | null; diagnostics: Diagnostic[] },
    request: SeatRequest,
    searched: SearchedAddresses,
  ): Landed | null => {
    state.diagnostics.push(...diagnostics)
    if (answer !== null) {
      const candidateUrls = openable(stage, state, request, searched, answer.candidateUrls)
      return { kind: 'answer', answer: { ...answer, candidateUrls } }
    }
    noteFormatFailure(stage, state, slot, 'answer', diagnostics)
    return null
  }

  const message = latestUserMessage(snapshot)
  if (message === null) {
    const request = initialRequest(snapshot, slot, budget, pages, shape)
    return {
      slot,
      phase,
      request,
      parse: (reply, _producer, searched) => {
        const read = parseInitialAnswer(reply, slot, version, budget, citationsFor(registry, state))
        return landed(read, request, searched)
      },
    }
  }
  const previous = previousAnswerFor(stage.history, slot)
  const request = respondRequest(snapshot, slot, budget, previous, message, pages, shape)
  return {
    slot,
    phase,
    request,
    parse: (reply, _producer, searched) => {
      const read = parseResponse(
        reply,
        slot,
        version,
        message,
        previous,
        budget,
        citationsFor(registry, state),
      )
      if (read.record !== null) state.responses.push(read.record)
      return landed(read, request, searched)
    },
  }
}
