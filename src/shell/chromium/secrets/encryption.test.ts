/*
 * Runs the encryption against key files in a fresh temporary folder and a keychain that is a plain
 * object or absent. Each `start` begins with an empty key cache, so a second one with the same
 * keychain object or folder acts as a restart: the key must come back from where the first one
 * stored it. Stored keys thus carry state between starts within a test, while `beforeEach`
 * separates the tests from each other.
 */
import {
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test, vi } from 'vitest'
import { createEncryption } from './encryption'
import { askingOnce, type SecretStore } from './keychain'

let folder: string
const warn = vi.fn()

beforeEach(() => {
  // `keys` itself does not exist yet: the code under test has to create it, and a test that wants
  // it beforehand can call a plain `mkdirSync`.
  folder = join(mkdtempSync(join(tmpdir(), 'encryption-')), 'keys')
  warn.mockReset()
})

/** A start of the application on a machine with this keychain. */
function start(keychain: SecretStore | null) {
  return createEncryption({ name: 'Sample', env: process.env }, warn, {
    openKeychain: () => keychain,
    asksUser: true,
    folder,
  })
}

/**
 * `read` and `write` go through `this`, so they must be called on the object; `text` lets a test
 * see what was stored.
 */
function keychainWith(text: string | null = null): SecretStore & { text: string | null } {
  return {
    text,
    read() {
      return this.text
    },
    write(next) {
      this.text = next
    },
  }
}

test('a text is readable after a restart, and by nobody who lacks the key', () => {
  const keychain = keychainWith()
  const first = start(keychain)
  const sealed = first.encrypt('sk-ключ')
  // A fresh nonce for every call makes equal texts differ once sealed.
  expect(Buffer.from(first.encrypt('sk-ключ'))).not.toEqual(Buffer.from(sealed))
  expect(Buffer.from(sealed).includes('sk-')).toBe(false)
  expect(start(keychain).decrypt(sealed)).toBe('sk-ключ')
  expect(first.keyPlace()).toBe('keychain')
  // This key has the right length and passes `readKey`, so the refusal comes from the
  // authentication tag.
  expect(() => start(keychainWith(Buffer.alloc(32).toString('base64'))).decrypt(sealed)).toThrow(
    'another user',
  )
  expect(warn).not.toHaveBeenCalled()
})

test('every changed byte is noticed', () => {
  const encryption = start(keychainWith())
  encryption.encrypt('file key too')
  const sealed = encryption.encrypt('k')
  // One letter seals to 2 + 12 + 16 + 1 = 31 bytes. A flip in the first two fails the header check
  // or the tag, a later one the tag.
  for (let position = 0; position < sealed.length; position++) {
    const changed = Uint8Array.from(sealed)
    changed[position] = (changed[position] ?? 0) ^ 1
    expect(() => encryption.decrypt(changed)).toThrow()
  }
  // Twenty bytes are fewer than the 30 before the text, so this fails before a key is looked up.
  expect(() => encryption.decrypt(sealed.subarray(0, 20))).toThrow()
})

test('without a keychain the key lies in a file for this user alone, and one line says so', () => {
  // `mkdirSync` leaves the mode of an existing folder alone; the 0o700 expected below comes from
  // the `chmodSync` when the key is written.
  mkdirSync(folder, { mode: 0o755 })
  const encryption = start(null)
  expect([encryption.keyPlace(), encryption.isAvailable()]).toEqual(['file', true])
  const sealed = encryption.encrypt('k')
  expect(start(null).decrypt(sealed)).toBe('k')

  expect(statSync(folder).mode & 0o777).toBe(0o700)
  const path = join(folder, 'encryption-key')
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(readdirSync(folder).toSorted()).toEqual(['encryption-key', 'encryption-key.lock'])
  // One for each of the two starts.
  expect(warn.mock.calls).toEqual(Array(2).fill([expect.stringContaining('file permissions only')]))
  expect(warn.mock.calls.flat().join()).not.toContain(readFileSync(path, 'utf8'))
})

test('what was encrypted stays readable when a keychain appears, and again when it is back', () => {
  const keychain = keychainWith()
  const withFile = start(null).encrypt('before')
  const both = start(keychain)
  // The key file decides this answer, although new texts already use the keychain.
  expect(both.keyPlace()).toBe('file')
  const withKeychain = both.encrypt('after')
  expect(both.decrypt(withFile)).toBe('before')

  const away = start(null)
  // Decrypting never makes a key, since a new one could not open the text.
  expect(() => away.decrypt(withKeychain)).toThrow('not in the keychain')
  expect(away.decrypt(withFile)).toBe('before')
  expect(start(keychain).decrypt(withKeychain)).toBe('after')
})

test('a key that another application made a moment earlier is taken, not replaced', () => {
  const other = Buffer.alloc(32, 7).toString('base64')
  // The first read, before the lock, finds nothing; the second, under the lock, finds the other
  // key.
  const read = vi.fn(() => other as string | null).mockReturnValueOnce(null)
  const write = vi.fn()
  const sealed = start({ read, write }).encrypt('k')
  expect(write).not.toHaveBeenCalled()
  expect(start(keychainWith(other)).decrypt(sealed)).toBe('k')
})

test('a keychain that refuses makes encryption unavailable instead of weaker', () => {
  const locked: SecretStore = {
    read() {
      throw new Error('locked')
    },
    write() {},
  }
  // A keychain that throws still counts as present, so there is no fallback to the key file.
  expect(start(locked).isAvailable()).toBe(false)
  expect(warn).toHaveBeenCalledWith(expect.stringContaining('locked'))
  expect(() => start(locked).encrypt('k')).toThrow('locked')
})

test('a damaged key is never replaced, and a link in its place is not followed', () => {
  // Eight base64 characters cannot hold 32 bytes, so `readKey` throws before anything is written.
  const damaged = keychainWith('c2hvcnQ=')
  expect(() => start(damaged).encrypt('k')).toThrow('damaged')
  expect(damaged.text).toBe('c2hvcnQ=')

  mkdirSync(folder)
  const elsewhere = join(folder, 'elsewhere')
  // The target holds a key of valid length, so only refusing the link itself can make this fail.
  writeFileSync(elsewhere, Buffer.alloc(32).toString('base64'))
  symlinkSync(elsewhere, join(folder, 'encryption-key'))
  expect(() => start(null).encrypt('k')).toThrow('ELOOP')
})

test('a keychain that asks the user is read once and without holding anything up, whatever the answer', async () => {
  const stored = keychainWith()
  const sealed = start(stored).encrypt('k')
  const read = vi.fn(() => stored.read())
  const readAsync = vi.fn(async () => stored.read())
  const allowed = start(askingOnce({ read, write: () => {} }, readAsync))
  // Both calls await the same promise, hence a single question.
  await Promise.all([allowed.unlock(), allowed.unlock()])
  expect(allowed.decrypt(sealed)).toBe('k')

  const refuse = vi.fn(() => Promise.reject(new Error('denied')))
  const refused = start(askingOnce({ read, write: () => {} }, refuse))
  // `unlock` resolves even after a refusal; the kept error surfaces in `decrypt`, and the second
  // round does not ask again.
  for (let time = 0; time < 2; time++) {
    await refused.unlock()
    expect(() => refused.decrypt(sealed)).toThrow('denied')
    expect(refused.isAvailable()).toBe(false)
  }
  // The blocking `read` stays at 0 because the answer read ahead serves every later read.
  expect([read, readAsync, refuse].map(({ mock }) => mock.calls.length)).toEqual([0, 1, 1])
})
