/** The organise step of the deep tier: a synthesis is written, reviewed, revised, and becomes the answer. */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import type { SeatRequest } from '../../../seats/seat-request'
import { parseSynthesis } from '../../answer/synthesis/structured-synthesis'
import { organizeRequest } from '../../prompts/requests/organize'
import type { SynthesisShape } from '../../prompts/requests/synthesis-writing'
import type { StepResult } from '../../runner/phase-call'
import { recorded } from '../ask-seat'
import type { OrganizeContext } from '../organize-context'
import { layOutDeepDefault, layOutSynthesis } from './deep-layout'
import { reviewAndRevise } from './review-loop'
import { bindToInputs, type DeepWork, gatherInputs } from './synthesis-inputs'
import { noteUnfitThesis } from './thesis'
import { type SynthesisWriteResult, writeSynthesis } from './write-synthesis'

export const COMPACT_ASK_LINE =
  'An earlier attempt at this synthesis did not finish. Write the answer now, and keep your own reasoning short.'

/** Fails where no organiser could be reached: the user can try that again, and pays for nothing twice. */
export async function organizeDeep(context: OrganizeContext, version: VersionState): Promise<StepResult> {
  const work = await gatherInputs(context, version)
  bindToInputs(work, context.registry.fenceNonce)

  const written = version.synthesis ?? (await write(work))
  if (written === 'interrupted' || written === 'failed') return written
  if (written === 'unfinished') {
    layOutDeepDefault(version, work.reading.citable, 'organizer_unfinished', context.voices(version).authors)
    return 'done'
  }

  const synthesis = await reviewAndRevise(work, written)
  if (synthesis === 'interrupted') return 'interrupted'
  noteUnfitThesis(version, synthesis)
  layOutSynthesis(version, synthesis)
  return 'done'
}

/** The seat that wrote the synthesis is the version's organiser from then on, so that no seat reviews its own text. */
async function write(
  work: DeepWork,
): Promise<DeepSynthesis | Exclude<SynthesisWriteResult['kind'], 'written'>> {
  const { runner, budget, version, checked, reading } = work
  const result = await writeSynthesis({
    runner,
    budget,
    version,
    request: (slot, shape, compact) => (compact ? compactRequest : fullRequest)(work, slot, shape),
    parse: (slot, reply) =>
      recorded(version, parseSynthesis(reply, slot, version.snapshot.questionVersion, checked, reading))
        .synthesis,
  })
  if (result.kind !== 'written') return result.kind
  version.synthesis = result.synthesis
  version.organizer = result.organizer
  return result.synthesis
}

function fullRequest(work: DeepWork, slot: SeatSlot, shape: SynthesisShape): SeatRequest {
  const { version, checked, crossChecks, sources, budget, analyses } = work
  return organizeRequest(version.snapshot, slot, checked, crossChecks, sources, budget, { analyses, shape })
}

/**
 * The request without the texts of the pages, for a seat that did not get through them. It can still organise the two
 * answers.
 */
function compactRequest(work: DeepWork, slot: SeatSlot, shape: SynthesisShape): SeatRequest {
  const sources = work.sources.map((source) => ({ ...source, seatText: null }))
  const request = fullRequest({ ...work, sources }, slot, shape)
  return { ...request, instructions: [...request.instructions, COMPACT_ASK_LINE] }
}
