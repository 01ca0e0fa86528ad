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
import { allowedAddresses } from '../allowed-addresses'
import type { AnswerOrCheck } from '../answer-or-check'
import { citationsFor, type EngineView } from '../engine-view'
import { noteFormatFailure, replyShapeOf } from '../legacy-shape'
import { parseResponse } from './response'

export function answerPhaseOf(version: VersionState): AnswerPhase {
  return latestUserMessage(version.snapshot) === null ? 'initial' : 'respond'
}

/** One call for each of the slots that has no answer yet. */
export async function answerCalls(
  engine: EngineView,
  version: VersionState,
  only: readonly SeatSlot[] = engine.seating.slots,
): Promise<PhaseCall<AnswerOrCheck>[]> {
  const slots = only.filter((slot) => version.initial[slot] === undefined)
  if (slots.length === 0) return []
  const pages = await engine.registry.seatSources(
    version.snapshot.questionVersion,
    shownPages(engine, version),
  )
  return slots.map((slot) => answerCall(engine, version, slot, pages))
}

/** A seat is not shown what the other one found for this version, so that the two answers stay independent. */
function shownPages(engine: EngineView, version: VersionState): SeatSourceOptions {
  const { questionVersion } = version.snapshot
  const named = sourcesNamedByUser(version.snapshot)
  if (questionVersion === engine.singleRestartVersion) return { named }
  if (answerPhaseOf(version) === 'initial') return { userSources: 'only' }
  return { registeredBefore: questionVersion, userSources: 'always', named }
}

function answerCall(
  engine: EngineView,
  version: VersionState,
  slot: SeatSlot,
  pages: readonly SeatSourceEntry[],
): PhaseCall<AnswerOrCheck> {
  const { budget, registry } = engine
  const { snapshot } = version
  const { questionVersion } = snapshot
  const phase = answerPhaseOf(version)
  const shape = replyShapeOf(version, slot, phase)
  const answerFrom = (
    { answer, diagnostics }: { answer: FirstAnswer | null; diagnostics: Diagnostic[] },
    request: SeatRequest,
    searched: SearchedAddresses,
  ): AnswerOrCheck | null => {
    version.diagnostics.push(...diagnostics)
    if (answer !== null) {
      const candidateUrls = allowedAddresses(engine, version, request, searched, answer.candidateUrls)
      return { kind: 'answer', answer: { ...answer, candidateUrls } }
    }
    noteFormatFailure(engine, version, slot, 'answer', diagnostics)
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
        const read = parseInitialAnswer(reply, slot, questionVersion, budget, citationsFor(registry, version))
        return answerFrom(read, request, searched)
      },
    }
  }
  const previous = previousAnswerFor(engine.history, slot)
  const request = respondRequest(snapshot, slot, budget, previous, message, pages, shape)
  return {
    slot,
    phase,
    request,
    parse: (reply, _producer, searched) => {
      const read = parseResponse(
        reply,
        slot,
        questionVersion,
        message,
        previous,
        budget,
        citationsFor(registry, version),
      )
      if (read.record !== null) version.responses.push(read.record)
      return answerFrom(read, request, searched)
    },
  }
}
