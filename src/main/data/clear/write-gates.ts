/**
 * Keeps the writers of the main process from putting back what a clear removes. The gates are set into the live
 * objects, so everybody who holds one goes through them. A frozen gate never thaws.
 */
import type { LastBreathWriter } from '../../observe/exit/last-breath'
import type { CredentialStore } from '../../stores/credentials'
import type { SettingsService } from '../../stores/settings'
import type { FolderService } from '../folders/folder-service'

export class DataWriteFrozen extends Error {
  override readonly name = 'DataWriteFrozen'

  constructor() {
    super('DataWriteFrozen')
  }
}

type Frozen = { readonly frozen: boolean }

type WriteGate = Frozen & {
  /** The same function, but one that throws `DataWriteFrozen` once the gate is frozen. */
  guard<Args extends unknown[], Result>(write: (...args: Args) => Result): (...args: Args) => Result
  freeze(): Frozen
}

export function createWriteGate(): WriteGate {
  let frozen = false
  return {
    get frozen() {
      return frozen
    },
    guard:
      (write) =>
      (...args) => {
        if (frozen) throw new DataWriteFrozen()
        return write(...args)
      },
    freeze() {
      frozen = true
      return { frozen }
    },
  }
}

/** In the order in which they are frozen. */
export const WRITERS = ['settings', 'logger', 'lastBreath', 'credentials', 'consent', 'folders'] as const

/** A retried clear calls each again. */
export type Freezes = Readonly<Record<(typeof WRITERS)[number], () => Promise<Frozen>>>

type Writers = {
  readonly settings: Pick<SettingsService, 'set' | 'patch'>
  readonly credentials: Pick<CredentialStore, 'set' | 'clear' | 'get' | 'status'>
  readonly lastBreath: LastBreathWriter | null
  readonly closeLogger: () => Promise<void>
  readonly consent: { freeze(): void }
  readonly folders: Pick<FolderService, 'create' | 'rename' | 'remove' | 'move' | 'setCollapsed'>
}

export function createWriteGates(writers: Writers): Freezes {
  const { lastBreath } = writers
  const settings = gateBefore(writers.settings, ['set', 'patch'])
  // Reading is gated too: it sets a damaged file aside, and no key may leave during a clear.
  const credentials = gateBefore(writers.credentials, ['set', 'clear', 'get', 'status'])
  const folders = gateBefore(writers.folders, ['create', 'rename', 'remove', 'move', 'setCollapsed'])
  const breath = createWriteGate()
  if (lastBreath !== null) {
    // Its callers are on the way out and must not meet an error.
    wrapMethod(
      lastBreath,
      'record',
      (record) =>
        (...args) =>
          breath.frozen ? undefined : record(...args),
    )
  }

  return {
    settings: async () => settings.freeze(),
    async logger() {
      await writers.closeLogger()
      return { frozen: true }
    },
    async lastBreath() {
      lastBreath?.stop()
      return breath.freeze()
    },
    credentials: async () => credentials.freeze(),
    async consent() {
      writers.consent.freeze()
      return { frozen: true }
    },
    folders: async () => folders.freeze(),
  }
}

function gateBefore<Owner extends object>(owner: Owner, names: readonly (keyof Owner & string)[]): WriteGate {
  const gate = createWriteGate()
  for (const name of names) wrapMethod(owner, name, gate.guard)
  return gate
}

type Method = (...args: unknown[]) => unknown

function wrapMethod<Owner extends object>(
  owner: Owner,
  name: keyof Owner & string,
  wrap: (method: Method) => Method,
): void {
  const method: unknown = owner[name]
  if (typeof method !== 'function') throw new Error(`write gate: ${name} is not a function`)
  Object.assign(owner, { [name]: wrap(method.bind(owner)) })
}
