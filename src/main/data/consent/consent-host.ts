/** The consent service of the application: over its file, and asking the user in every open window. */
import { z } from 'zod'
import { CONSENT_PROVIDER_IDS } from '../../../shared/consent'
import { REQUIRED_PUSH } from '../../../shared/ipc/channels'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import type { ShellWindow } from '../../../shell/shell'
import { desktop } from '../../desktop'
import { type ConsentLog, unfailingLog } from './consent-log'
import { type ConsentService, createConsentService } from './consent-service'
import { type ConsentStoreOptions, createConsentStore } from './consent-store'

export type ConsentHost = ConsentService

type Windows = () => readonly Pick<ShellWindow, 'isDestroyed' | 'send'>[]

export type ConsentHostDeps = ConsentStoreOptions & {
  readonly log: ConsentLog
  readonly windows?: Windows
}

export function createConsentHost({ windows, ...options }: ConsentHostDeps): ConsentHost {
  return createConsentService({
    store: createConsentStore(options),
    log: options.log,
    notify: createConsentNotifier(windows ?? (() => desktop().windows.all()), options.log),
  })
}

const consentRequiredPushSchema = z.strictObject({
  providers: z
    .array(z.enum(CONSENT_PROVIDER_IDS))
    .min(1)
    .refine((providers) => new Set(providers).size === providers.length),
})

/** Answers the function that tells every open window which vendors the user is to be asked about. */
export function createConsentNotifier(
  windows: Windows,
  consentLog: ConsentLog,
): (providers: readonly SeatVendor[]) => void {
  const log = unfailingLog(consentLog)
  return (providers) => {
    const payload = consentRequiredPushSchema.safeParse({ providers })
    if (!payload.success) {
      log({ event: 'consent.push_invalid' })
      return
    }
    for (const window of windows()) {
      if (window.isDestroyed()) continue
      try {
        window.send(REQUIRED_PUSH, payload.data)
      } catch {
        // The other windows are told all the same.
        log({ event: 'consent.push_failed' })
      }
    }
  }
}
