/**
 * Whether the user has agreed that a vendor receives their content. It is asked before a key is read, before a
 * request leaves and before a question is put; a withdrawal also cuts what is under way.
 */
import type {
  ConsentDecision,
  ConsentGate,
  ConsentRefusalReason,
} from '../../../core/seats/transport/consent-gate'
import { CONSENT_NOT_SAVED, CONSENT_PROVIDER_IDS, CONSENT_REVOKE_NOT_SAVED } from '../../../shared/consent'
import type { ConsentStatusView } from '../../../shared/ipc/answer-types'
import type { IpcInputs } from '../../../shared/ipc/inputs'
import { isSeatVendor, type SeatVendor } from '../../../shared/seats/seat-providers'
import { ConsentLeases } from './consent-leases'
import { type ConsentLog, unfailingLog } from './consent-log'
import { CONSENT_COPY_VERSION, type ConsentRecord, type ConsentStore } from './consent-store'

export interface ConsentService extends ConsentGate {
  /** With `takePending`, the vendors it lists as pending are pending no more. */
  status(options?: IpcInputs['consent.status']): ConsentStatusView
  /**
   * Records the user's consent. Answers "stale", and records nothing, when the wording or the epoch is not the
   * current one: the user then agreed to something else, or withdrew in between. Throws `CONSENT_NOT_SAVED`.
   */
  accept(input: IpcInputs['consent.accept']): { readonly result: 'saved' | 'stale' }
  /**
   * Withdraws the consent and cuts the vendor's requests in flight. Both have happened also when it throws
   * `CONSENT_REVOKE_NOT_SAVED`, but then a restart may bring the consent back.
   */
  revoke(provider: SeatVendor): { readonly revoked: true; readonly aborted: number }
  /** Those of the vendors that are refused. The user is asked about each one whose consent is theirs to give. */
  registerMissing(providers: readonly string[]): readonly SeatVendor[]
  /** Keeps the store from writing; decisions go on. */
  freeze(): void
  /** Forgets all consent and cuts every request. */
  reset(): void
}

type ConsentServiceDeps = {
  readonly store: ConsentStore
  readonly log?: ConsentLog
  /** Asks the user about these vendors. */
  readonly notify?: (providers: readonly SeatVendor[]) => void
}

export function createConsentService({ store, notify, ...deps }: ConsentServiceDeps): ConsentService {
  const log = unfailingLog(deps.log)
  const leases = new ConsentLeases()
  /** Raised by every withdrawal, so that an answer to an earlier question is known as such. */
  const epochs = new Map<SeatVendor, number>()
  const pending = new Set<SeatVendor>()
  /** Withdrawn in this run; the store may still hold the acceptance when it could not be written. */
  const withdrawn = new Set<SeatVendor>()

  const epochOf = (provider: SeatVendor) => epochs.get(provider) ?? 0
  const raiseEpoch = (provider: SeatVendor) => epochs.set(provider, epochOf(provider) + 1)

  function load(): ReturnType<ConsentStore['load']> {
    try {
      return store.load()
    } catch {
      return { storage: 'unreadable', records: {} }
    }
  }

  function decide(provider: string): ConsentDecision {
    if (!isSeatVendor(provider)) return refused('unavailable')
    if (withdrawn.has(provider)) return refused('needed')
    const { storage, records } = load()
    if (storage !== 'ok') return refused('unavailable')
    const state = stateOf(records[provider])
    return state === 'granted' ? { ok: true } : refused(state)
  }

  function check(provider: string): ConsentDecision {
    const decision = decide(provider)
    const named = isSeatVendor(provider) ? { provider } : {}
    log(
      decision.ok
        ? { event: 'consent.allow', ...named }
        : { event: 'consent.deny', reason: decision.reason, ...named },
    )
    return decision
  }

  return {
    check,
    enter(provider, outerSignal) {
      const decision = check(provider)
      return decision.ok ? { ok: true, lease: leases.open(provider, outerSignal) } : decision
    },
    status({ takePending = false } = {}) {
      const { storage, records } = load()
      const view: ConsentStatusView = {
        copyVersion: CONSENT_COPY_VERSION,
        storage,
        providers: CONSENT_PROVIDER_IDS.map((provider) => {
          const record = withdrawn.has(provider) ? undefined : records[provider]
          return {
            provider,
            state: stateOf(record),
            epoch: epochOf(provider),
            ...(record && { acceptedAtMs: record.acceptedAtMs, acceptedVersion: record.version }),
          }
        }),
        pending: CONSENT_PROVIDER_IDS.filter((provider) => pending.has(provider)),
      }
      if (takePending) pending.clear()
      return view
    },
    accept({ provider, copyVersion, epoch }) {
      if (!isSeatVendor(provider) || copyVersion !== CONSENT_COPY_VERSION || epoch !== epochOf(provider)) {
        return { result: 'stale' }
      }
      try {
        store.put(provider)
      } catch {
        throw new Error(CONSENT_NOT_SAVED)
      }
      withdrawn.delete(provider)
      pending.delete(provider)
      return { result: 'saved' }
    },
    revoke(provider) {
      // In memory first: whatever becomes of the file, nothing more is sent.
      withdrawn.add(provider)
      raiseEpoch(provider)
      let saved = true
      try {
        store.drop(provider)
      } catch {
        saved = false
      }
      const aborted = leases.cut(provider)
      if (!saved) throw new Error(CONSENT_REVOKE_NOT_SAVED)
      return { revoked: true, aborted }
    },
    registerMissing(providers) {
      const missing: SeatVendor[] = []
      const toAsk: SeatVendor[] = []
      for (const provider of CONSENT_PROVIDER_IDS.filter((each) => providers.includes(each))) {
        const decision = check(provider)
        if (decision.ok) continue
        missing.push(provider)
        // No answer of the user's mends a store that cannot be read.
        if (decision.reason !== 'unavailable') toAsk.push(provider)
      }
      if (toAsk.length === 0) return missing
      for (const provider of toAsk) pending.add(provider)
      try {
        notify?.(toAsk)
      } catch {
        log({ event: 'consent.notify_failed' })
      }
      return missing
    },
    freeze: () => store.freeze(),
    reset() {
      for (const provider of CONSENT_PROVIDER_IDS) {
        raiseEpoch(provider)
        leases.cut(provider)
      }
      pending.clear()
      withdrawn.clear()
      store.reset()
    },
  }
}

function stateOf(record: ConsentRecord | undefined): 'granted' | 'needed' | 'outdated' {
  if (record === undefined) return 'needed'
  return record.version === CONSENT_COPY_VERSION ? 'granted' : 'outdated'
}

function refused(reason: ConsentRefusalReason): ConsentDecision {
  return { ok: false, reason }
}
