/*
 * Runs the settings store against real files in a temporary folder, so both the answers from
 * memory and the bytes on disk are checked. Every test starts with a path that has no file behind
 * it. A test that needs an earlier state writes the file before it constructs the store, because
 * the constructor is what loads it. The last group replays a program start, where the presence of
 * the file is looked up before the first write can create it.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, statSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, describe, expect, test } from 'vitest'
import { applyFirstRunLanguage, SettingsService } from './settings'

let path: string

beforeEach(() => {
  path = join(mkdtempSync(join(tmpdir(), 'settings-')), 'settings.json')
})

function stored(): unknown {
  return JSON.parse(readFileSync(path, 'utf8'))
}

test('a stored value beats the default, also when it is null', () => {
  // `constructor` and `toString` are names that plain objects inherit. Only the one that is in the
  // file may be found.
  writeFileSync(path, '{"apiSpendCapUsd": null, "constructor": 1}')
  const settings = new SettingsService(path)
  expect(settings.get('apiSpendCapUsd')).toBeNull()
  expect(settings.get('worktreeCleanupDays')).toBe(15)
  expect(settings.get('chatWebSources')).toBeUndefined()
  expect(settings.get('constructor')).toBe(1)
  expect(settings.get('toString')).toBeUndefined()
  expect(settings.get()).toMatchObject({ apiSpendCapUsd: null, worktreeCleanupDays: 15 })
})

test('a write keeps unknown keys and every key in its place', () => {
  writeFileSync(path, '{"later":{"x":1},"theme":"old","chatWebSources":true}')
  const settings = new SettingsService(path)
  settings.set('theme', 'new')
  // A computed `__proto__` key in an object literal makes an own property instead of changing the
  // prototype, so it is written out and read back like any other key.
  settings.set('__proto__', { polluted: true })
  expect(readFileSync(path, 'utf8')).toBe(`{
  "later": {
    "x": 1
  },
  "theme": "new",
  "chatWebSources": true,
  "__proto__": {
    "polluted": true
  }
}
`)
  // The mask drops the file type bits and leaves the permissions: read and write for the owner
  // alone.
  expect(statSync(path).mode & 0o777).toBe(0o600)
  expect(new SettingsService(path).get('__proto__')).toEqual({ polluted: true })
})

test.each([
  ['[]', 'SettingsInvalid: expected a JSON object'],
  ['null', 'SettingsInvalid: expected a JSON object'],
  ['{"appearance": {', 'SettingsInvalid: expected valid JSON'],
  ['', 'SettingsInvalid: expected valid JSON'],
])('the damaged file %j stops the start and stays', (content, message) => {
  writeFileSync(path, content)
  // An empty file counts as damaged, while an absent one gives an empty store.
  expect(() => new SettingsService(path)).toThrow(message)
  expect(readFileSync(path, 'utf8')).toBe(content)
})

test('everybody is told after the write, then the first error is thrown', () => {
  const settings = new SettingsService(path)
  const seen: unknown[] = []
  settings.subscribe(() => {
    throw new Error('first')
  })
  // Records the file and the memory from inside the call, which shows that both were new before
  // the first subscriber ran.
  settings.subscribe((...change) => {
    seen.push(change, stored(), settings.get('syncEnabled'))
    throw new Error('second')
  })
  const end = settings.subscribe(() => seen.push('ended'))
  end()
  expect(() => settings.set('syncEnabled', true)).toThrow('first')
  expect(seen).toEqual([['syncEnabled', true, undefined], { syncEnabled: true }, true])
})

test('a failed write changes nothing and tells nobody', () => {
  const settings = new SettingsService(path)
  settings.set('syncEnabled', false)
  let told = false
  settings.subscribe(() => {
    told = true
  })
  // A folder that is not empty cannot be replaced by the new file.
  rmSync(path)
  mkdirSync(join(path, 'inside'), { recursive: true })
  // The rename fails before `set` replaces the values in memory, so `false` stays.
  expect(() => settings.set('syncEnabled', true)).toThrow(expect.objectContaining({ syscall: 'rename' }))
  expect([settings.get('syncEnabled'), told]).toEqual([false, false])
})

test('a patch goes one level deep and cannot remove a field', () => {
  const settings = new SettingsService(path)
  settings.set('appearance', { language: 'zh', fontSize: 13, panes: { left: 1, right: 2 }, kept: { a: 1 } })
  // `kept` has no present field and is skipped, `panes` takes only `right`, and null counts as a
  // value.
  const merged = settings.patch('appearance', {
    theme: 'dark',
    language: undefined,
    fontSize: null,
    panes: { right: 3, left: undefined },
    kept: { a: undefined },
    emptied: {},
  })
  expect(merged).toEqual({
    language: 'zh',
    fontSize: null,
    panes: { left: 1, right: 3 },
    kept: { a: 1 },
    theme: 'dark',
    emptied: {},
  })
  expect(stored()).toEqual({ appearance: merged })
  settings.set('appearance', 'dark')
  // A stored string is no record, so the merge starts from an empty one.
  expect(settings.patch('appearance', { theme: 'light' })).toEqual({ theme: 'light' })
})

describe('the language of a first run', () => {
  const start = (locale: string): unknown => {
    const settingsFileExisted = existsSync(path)
    const settings = new SettingsService(path)
    applyFirstRunLanguage({ settingsFileExisted, settings, locale })
    return settings.get('appearance')
  }

  test('is stored once', () => {
    expect(start('zh_CN')).toEqual({ language: 'zh' })
    expect(stored()).toEqual({ appearance: { language: 'zh' } })
    // The first start created the file, so the second locale is ignored.
    expect(start('en-GB')).toEqual({ language: 'zh' })
  })

  test('is not added to settings that exist', () => {
    writeFileSync(path, '{}')
    expect(start('zh_CN')).toBeUndefined()
    expect(readFileSync(path, 'utf8')).toBe('{}')
  })
})
