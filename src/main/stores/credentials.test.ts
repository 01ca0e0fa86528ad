import { mkdtempSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { basename, dirname, join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { tableOf } from '../../shared/basics/tables'
import { KEY_NAMES } from '../../shared/ipc/limits'
import { CredentialStore } from './credentials'

/**
 * The store's file name, then the fixed time with its colons and dot turned into dashes:
 * 18:23:00.000Z becomes 18-23-00-000Z.
 */
const ASIDE = 'credentials.enc.json.corrupt-2026-12-21T18-23-00-000Z'

let path: string
let available: boolean
let store: CredentialStore

beforeEach(() => {
  path = join(mkdtempSync(join(tmpdir(), 'credentials-')), 'credentials.enc.json')
  available = true
  const encryption = {
    unlock: async () => {},
    // Read at each call, so a test can switch encryption off after the store was made.
    isAvailable: () => available,
    keyPlace: () => 'keychain' as const,
    encrypt: (text: string) => Buffer.from(`locked ${text}`),
    decrypt: (bytes: Uint8Array) => {
      const text = Buffer.from(bytes).toString()
      if (!text.startsWith('locked ')) throw new Error('not encrypted here')
      return text.slice('locked '.length)
    },
  }
  store = new CredentialStore(path, encryption, () => new Date('2026-12-21T18:23:00Z'))
})

test('a key is stored encrypted and comes back', () => {
  store.set('openai', 'sk-é')
  expect(JSON.parse(readFileSync(path, 'utf8'))).toEqual({
    openai: Buffer.from('locked sk-é').toString('base64'),
  })
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(store.get('openai')).toBe('sk-é')
  expect(store.status()).toEqual({ ...tableOf(KEY_NAMES, () => false), openai: true })
  store.clear('openai')
  // Clearing the last key leaves an empty object, not a missing file.
  expect(readFileSync(path, 'utf8')).toBe('{}\n')
})

test('a key that does not decrypt is reported as stored, an empty entry as absent', () => {
  writeFileSync(path, JSON.stringify({ openai: 'AAAA', minimax: '' }))
  expect(store.status()).toMatchObject({ openai: true, minimax: false })
  expect(() => store.get('openai')).toThrow('not encrypted here')
  // `constructor` is inherited by plain objects, so only a lookup of own properties gives null.
  expect([store.get('minimax'), store.get('constructor')]).toEqual([null, null])
})

test('without encryption nothing is stored and a damaged file is left alone', () => {
  writeFileSync(path, '{"openai": 5}')
  // The content counts as damaged, so reading it would move it aside; `set` has to refuse before
  // it reads.
  available = false
  expect(() => store.set('openai', 'sk-1')).toThrow('OS credential encryption is unavailable')
  expect(readFileSync(path, 'utf8')).toBe('{"openai": 5}')
})

test('damaged files are set aside, each under a name of its own', () => {
  // A value that is no string, a list instead of an object, and JSON that breaks off.
  const damaged = ['{"openai": 5}', '[]', '{"openai": "AA']
  for (const content of damaged) {
    writeFileSync(path, content)
    store.set('openai', 'sk-1')
    expect(store.get('openai')).toBe('sk-1')
  }
  const folder = dirname(path)
  const aside = readdirSync(folder).filter((name) => name !== basename(path))
  expect(aside).toContain(ASIDE)
  // The clock stands still, so all three share the same time and must differ in what follows it.
  expect(aside.every((name) => name.startsWith(ASIDE))).toBe(true)
  expect(aside.map((name) => readFileSync(join(folder, name), 'utf8')).sort()).toEqual([...damaged].sort())
})
