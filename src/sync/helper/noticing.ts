/** A port that tells somebody when the helper turns out to be unavailable. */
import { CloudError } from '../protocol/cloud-error'
import type { ZonedCloudPort } from '../protocol/cloud-port'

/** Failures pass on unchanged. One that the shutdown caused is no news. */
export function noticing<Port extends ZonedCloudPort>(port: Port, note: (error: CloudError) => void): Port {
  const noteAndPassOn = (error: unknown): never => {
    if (error instanceof CloudError && error.kind === 'helperUnavailable' && error.message !== 'disposed') {
      note(error)
    }
    throw error
  }
  return new Proxy(port, {
    get(_, name) {
      if (name === 'zonePort') return (generation: number) => noticing(port.zonePort(generation), note)
      const member: unknown = Reflect.get(port, name)
      if (typeof member !== 'function') return member
      return (...args: unknown[]) => {
        const result: unknown = member.apply(port, args)
        return result instanceof Promise && name !== 'dispose' ? result.catch(noteAndPassOn) : result
      }
    },
  })
}
