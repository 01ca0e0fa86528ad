/** The vendor requests in flight, each with the signal by which a withdrawal cuts it. */
import type { ConsentLease } from '../../../core/seats/transport/consent-gate'

type HeldLease = { readonly controller: AbortController; revoked: boolean }

export class ConsentLeases {
  private readonly held = new Map<string, Set<HeldLease>>()

  /** A lease whose signal also follows the request's own one; an abort from there is no withdrawal. */
  open(provider: string, outerSignal?: AbortSignal): ConsentLease {
    const controller = new AbortController()
    const follow = () => controller.abort(outerSignal?.reason)
    if (outerSignal?.aborted) follow()
    else outerSignal?.addEventListener('abort', follow, { once: true })

    const lease: HeldLease = { controller, revoked: false }
    const leases = this.held.get(provider) ?? new Set()
    this.held.set(provider, leases.add(lease))
    return {
      signal: controller.signal,
      get revoked() {
        return lease.revoked
      },
      release() {
        leases.delete(lease)
        outerSignal?.removeEventListener('abort', follow)
      },
    }
  }

  /** Aborts every request to the vendor; answers how many there were. */
  cut(provider: string): number {
    // A copy, because an abort may release its lease at once.
    const leases = [...(this.held.get(provider) ?? [])]
    this.held.delete(provider)
    for (const lease of leases) {
      lease.revoked = true
      lease.controller.abort()
    }
    return leases.length
  }
}
