/** The stand-in cloud inside the test's own process, behind the real port's framing and result checks. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { HelperCloudPort } from '../../../src/sync/helper/helper-cloud-port'
import type { HelperLink } from '../../../src/sync/helper/helper-process'
import { unavailable } from '../../../src/sync/helper/unavailable'
import { CloudError } from '../../../src/sync/protocol/cloud-error'
import { encodeRequest } from '../../../src/sync/protocol/messages'
import { Signal } from '../gate'
import { type CloudLimits, StandInCloud, type WireRequest } from './stand-in-cloud'

export class MemoryCloud extends StandInCloud {
  private readonly served: WireRequest[] = []

  constructor(limits: CloudLimits = {}) {
    super({ zones: new Map(), conditions: new Map(), exclusively: (work) => work() }, limits)
  }

  /** Of every device, in order; failed ones too. */
  requests(): WireRequest[] {
    return [...this.served]
  }

  /** The port of one more device; `device` is the name by which a fault can be aimed at it. */
  port(generation = 1, device?: string): HelperCloudPort {
    return new HelperCloudPort(this.link(device), generation, () => 0)
  }

  private link(device: string | undefined): HelperLink {
    const disposal = new Signal()
    let disposed = false
    return {
      counters: { spawns: 0, badFrames: 0, unknownReplies: 0, duplicateReplies: 0, staleDiscards: 0 },
      request: async (op, args, clearGeneration) => {
        if (disposed) throw unavailable('disposed')
        const request: WireRequest = JSON.parse(encodeRequest({ id: 'r1', clearGeneration, op, args }))
        this.served.push(request)
        const served = this.serve(request, device)
        // A helper's answer never comes in the turn of its request.
        await nextTurn()
        if ('result' in served) return structuredClone(served.result)
        const { fault } = served
        if (fault === 'crash') throw unavailable('exited')
        if (fault === 'badFrame') throw unavailable('tooManyBadFrames')
        if (fault !== 'hang') throw new CloudError(fault.kind, fault.message, fault.retryAfterMs)
        await disposal.given
        throw unavailable('disposed')
      },
      dispose: () => {
        disposed = true
        disposal.give()
        return disposal.given
      },
    }
  }
}
