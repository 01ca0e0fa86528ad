/** A further message of the user: it opens the question's next version, whether the last one runs or has ended. */
import type { InterjectionMode, SeatSlot } from '../../../../shared/question/vocabulary'
import type { MaterialInput } from '../../../materials/intake/reading'
import { isEnding, startRun } from '../live/run'
import { refreshLive } from '../live/write'
import { takeMaterials } from '../materials'
import { revive } from '../revive'
import { NOT_SAVED, type ServiceCore } from '../service-core'

export function interject(
  service: ServiceCore,
  questionId: string,
  text: string,
  mode: InterjectionMode = 'soft',
  inputs: readonly MaterialInput[] = [],
  begunOn?: SeatSlot,
): Promise<{ readonly messageId: string; readonly questionVersion: number }> {
  return service.action(questionId, async () => {
    const live = await revive(service, questionId)
    const { engine } = live
    service.assertAvailable(questionId, live)
    const questionVersion = engine.state.snapshot.questionVersion + 1
    const { accepted, materials, forgetReadings } = await takeMaterials(
      service,
      live,
      inputs,
      questionVersion,
    )

    // From this test to the engine's taking the message there must be no wait, or the run could end in between.
    while (isEnding(live)) await live.running
    service.assertMayRun(questionId, live)
    live.materials = materials
    live.materialCount += accepted.length
    // Started first, so that no write shows the message beside the end of the version before it.
    if (live.running === null) startRun(service, live, () => engine.run())
    const message = engine.interject(text, mode, accepted, begunOn)

    await refreshLive(service, live)
    if (live.persistenceError) throw new Error(NOT_SAVED)
    forgetReadings()
    return { messageId: message.id, questionVersion }
  })
}
