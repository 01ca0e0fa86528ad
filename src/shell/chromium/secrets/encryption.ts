/**
 * Encrypts short texts, such as API keys, with a random key of this user on this machine. The key lies in the
 * system's keychain, or in a file where there is none. Every encrypted text says which of the two it needs, so
 * it stays readable when a keychain appears later or is away for a while.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto'
import { existsSync, mkdirSync } from 'node:fs'
import { join } from 'node:path'
import type { KeyPlace, ShellEncryption } from '../../shell'
import type { ChromiumShellOptions } from '../options'
import { lockFile } from '../system/file-lock'
import { systemFolders } from '../system/folders'
import { openKeychain, type SecretStore } from './keychain'
import { secretFile } from './secret-file'

const CIPHER = 'aes-256-gcm'
const KEY_BYTES = 32

/** The layout: version, key place, nonce, authentication tag, encrypted text. The first two are authenticated. */
const VERSION = 1
const NONCE_BYTES = 12
const TAG_BYTES = 16
const HEAD_BYTES = 2

const PLACE_BYTE = { keychain: 1, file: 2 } as const satisfies Record<KeyPlace, number>

const LOCK_RETRY_MS = 20
const LOCK_WAIT_MS = 5_000

type KeyPlaces = {
  /** Null where there is no keychain. */
  readonly openKeychain: () => SecretStore | null
  /** Whether the keychain may ask the user before it answers. */
  readonly asksUser?: boolean
  /** Holds the key file, and the lock under which a key is made. */
  readonly folder: string
}

type Options = Pick<ChromiumShellOptions, 'name' | 'env'>

/** The key is fetched for the first text, not before. `warn` gets a line for the log; it never holds a secret. */
export function createEncryption(
  options: Options,
  warn: (line: string) => void,
  places: KeyPlaces = systemPlaces(options),
): ShellEncryption {
  const keys = new Map<KeyPlace, Buffer>()
  const keyFile = join(places.folder, 'encryption-key')
  const file = secretFile(keyFile)
  let keychain: SecretStore | null | undefined
  let unlocking: Promise<void> | undefined

  const storeOf = (place: KeyPlace): SecretStore | null => {
    if (place === 'file') return file
    if (keychain === undefined) keychain = places.openKeychain()
    return keychain
  }

  const keyIn = (place: KeyPlace, whenMissing: 'make' | 'fail'): Buffer => {
    const known = keys.get(place)
    if (known !== undefined) return known
    const store = storeOf(place)
    const key = store === null ? null : (readKey(store) ?? (whenMissing === 'make' ? makeKey(store) : null))
    if (key === null) throw new Error(`The encryption key is not in the ${place}`)
    keys.set(place, key)
    if (place === 'file') warn('API keys are protected by file permissions only, not by a system keychain')
    return key
  }

  /** Two applications of this user may ask for the first key at the same time; both must get the same one. */
  const makeKey = (store: SecretStore): Buffer =>
    alone(places.folder, options.env, () => {
      const other = readKey(store)
      if (other !== null) return other
      const key = randomBytes(KEY_BYTES)
      store.write(key.toString('base64'))
      return key
    })

  const placeForNew = (): KeyPlace => (storeOf('keychain') === null ? 'file' : 'keychain')

  return {
    async unlock() {
      if (places.asksUser !== true) return
      unlocking ??= storeOf('keychain')?.readAhead?.()
      await unlocking
    },
    isAvailable() {
      try {
        keyIn(placeForNew(), 'make')
        return true
      } catch (error) {
        warn(
          `The encryption key cannot be had: ${error instanceof Error ? error.message : 'unknown failure'}`,
        )
        return false
      }
    },
    // A key file stays from days without a keychain, and so may what it opens.
    keyPlace: () => (existsSync(keyFile) ? 'file' : placeForNew()),
    encrypt(text) {
      const place = placeForNew()
      return seal(text, keyIn(place, 'make'), place)
    },
    decrypt(bytes) {
      return unseal(bytes, (place) => keyIn(place, 'fail'))
    },
  }
}

function systemPlaces({ name, env }: Options): KeyPlaces {
  return {
    openKeychain: () => openKeychain(name, 'encryption-key', env),
    asksUser: process.platform === 'darwin',
    folder: systemFolders(name, env).machineData,
  }
}

function readKey(store: SecretStore): Buffer | null {
  const text = store.read()
  if (text === null) return null
  const key = Buffer.from(text, 'base64')
  // A new key in its place would make everything encrypted so far unreadable for good.
  if (key.length !== KEY_BYTES) throw new Error('The stored encryption key is damaged')
  return key
}

function alone<Result>(folder: string, env: Options['env'], work: () => Result): Result {
  mkdirSync(folder, { recursive: true, mode: 0o700 })
  for (let waited = 0; waited <= LOCK_WAIT_MS; waited += LOCK_RETRY_MS) {
    const unlock = lockFile(join(folder, 'encryption-key.lock'), env)
    if (unlock !== null) {
      try {
        return work()
      } finally {
        unlock()
      }
    }
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, LOCK_RETRY_MS)
  }
  throw new Error('Another application is making the encryption key')
}

function seal(text: string, key: Buffer, place: KeyPlace): Uint8Array {
  const head = Buffer.from([VERSION, PLACE_BYTE[place]])
  const nonce = randomBytes(NONCE_BYTES)
  const cipher = createCipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES }).setAAD(head)
  const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
  return Buffer.concat([head, nonce, cipher.getAuthTag(), sealed])
}

function unseal(bytes: Uint8Array, keyIn: (place: KeyPlace) => Buffer): string {
  const whole = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const head = whole.subarray(0, HEAD_BYTES)
  const place = (['keychain', 'file'] as const).find((each) => PLACE_BYTE[each] === head[1])
  const sealedFrom = HEAD_BYTES + NONCE_BYTES + TAG_BYTES
  if (head[0] !== VERSION || place === undefined || whole.length < sealedFrom) {
    throw new Error('This is no encrypted text')
  }
  const key = keyIn(place)
  const nonce = whole.subarray(HEAD_BYTES, HEAD_BYTES + NONCE_BYTES)
  const tag = whole.subarray(HEAD_BYTES + NONCE_BYTES, sealedFrom)
  const decipher = createDecipheriv(CIPHER, key, nonce, { authTagLength: TAG_BYTES })
  decipher.setAAD(head).setAuthTag(tag)
  try {
    return Buffer.concat([decipher.update(whole.subarray(sealedFrom)), decipher.final()]).toString('utf8')
  } catch {
    throw new Error('The text was encrypted for another user or machine, or was changed')
  }
}
