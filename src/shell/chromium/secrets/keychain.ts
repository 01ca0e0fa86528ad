/** The system's keychain: the macOS Keychain, or the Secret Service of a Linux desktop. */
import { createRequire } from 'node:module'
import { type Environment, runProgramSync } from '../system/outside-program'

/** A place that keeps one secret text. */
export type SecretStore = {
  /** The text, or null when there is none. Throws when it cannot be had, for example from a locked keychain. */
  read(): string | null
  write(text: string): void
  /** Reads without holding the event loop, for the next `read`. Present where reading may ask the user; never rejects. */
  readAhead?(): Promise<void>
}

const SERVICE_DEADLINE_MS = 3_000

/** The entry of that name, or null when the system has no keychain that works. */
export function openKeychain(service: string, entry: string, env: Environment): SecretStore | null {
  if (process.platform !== 'darwin' && !secretServiceAnswers(env)) return null
  try {
    const keyring: typeof import('@napi-rs/keyring') = createRequire(import.meta.url)('@napi-rs/keyring')
    // Left to itself, the library takes the kernel's keyring where there is no Secret Service, and that one
    // forgets everything when the machine restarts.
    const stored = new keyring.Entry(service, entry, { linux: { store: 'secret-service' } })
    const store: SecretStore = {
      read: () => stored.getPassword(),
      write: (text) => stored.setPassword(text),
    }
    if (process.platform !== 'darwin') return store
    return askingOnce(store, () => new keyring.AsyncEntry(service, entry).getPassword())
  } catch {
    // No library for this processor, or the service went away since it answered.
    return null
  }
}

/**
 * A Mac asks the user whether a program may read what another one has stored, and an updated Node counts as another
 * one. What the user answers holds until this process ends.
 */
export function askingOnce(store: SecretStore, readAsync: () => Promise<string | null>): SecretStore {
  let answer: { readonly text: string } | { readonly refusal: unknown } | null = null
  return {
    read() {
      if (answer === null) {
        try {
          const text = store.read()
          // Another application may store one in a moment.
          if (text === null) return null
          answer = { text }
        } catch (refusal) {
          answer = { refusal }
        }
      }
      if ('refusal' in answer) throw answer.refusal
      return answer.text
    },
    write(text) {
      store.write(text)
      answer = { text }
    },
    async readAhead() {
      try {
        const text = await readAsync()
        if (text !== null) answer ??= { text }
      } catch (refusal) {
        answer ??= { refusal }
      }
    },
  }
}

/**
 * The library's calls have no deadline and hold the event loop, so a service that hangs must be recognised
 * before the first of them. Asking for the default collection neither unlocks nor shows anything.
 */
function secretServiceAnswers(env: Environment): boolean {
  // Without an address the program would start a message bus of its own.
  if (!env['DBUS_SESSION_BUS_ADDRESS']) return false
  const end = runProgramSync(
    'dbus-send',
    [
      '--session',
      '--print-reply',
      '--dest=org.freedesktop.secrets',
      '/org/freedesktop/secrets',
      'org.freedesktop.Secret.Service.ReadAlias',
      'string:default',
    ],
    { env, deadlineMs: SERVICE_DEADLINE_MS },
  )
  // The path "/" stands for no collection at all.
  return end.kind === 'ended' && end.code === 0 && !end.output.includes('"/"')
}
