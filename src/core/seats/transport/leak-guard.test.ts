import { expect, test } from 'vitest'
import { createLeakGuard, scrubDeep } from './leak-guard'

const KEY = 'sk-Ab.c$1'
const guard = createLeakGuard(KEY)

test('every occurrence goes, in any letter case, and only the key itself counts', () => {
  expect(guard.scrub(`a ${KEY}${KEY.toUpperCase()} sk-AbXc$1`)).toBe('a [REDACTED][REDACTED] sk-AbXc$1')
  expect(createLeakGuard('1234567').scrub('1234567')).toBe('1234567')
  expect(createLeakGuard('12345678').scrub('12345678')).toBe('[REDACTED]')
})

test.each([
  ['the answer is sk-', 'the answer is '],
  ['SK-AB.C$', ''],
  ['task-s', 'task-'],
  ['skss', 'sks'],
  ['done.', 'done.'],
])('an open text %j is shown as %j', (text, shown) => {
  expect(guard.scrubOpen(text)).toBe(shown)
})

test('however a text is cut, the key never comes out, and all else does', () => {
  const text = `before ${KEY} between ${KEY.toLowerCase()}${KEY} after sk-Ab`
  for (let size = 1; size <= text.length; size += 1) {
    const splitter = guard.stream()
    let output = ''
    for (let start = 0; start < text.length; start += size) {
      output += splitter.push(text.slice(start, start + size))
      const read = Math.min(start + size, text.length)
      // What is held back can never grow into the key unseen.
      expect(guard.scrub(text.slice(0, read)).startsWith(output)).toBe(true)
    }
    expect(output + splitter.flush()).toBe('before [REDACTED] between [REDACTED][REDACTED] after sk-Ab')
    expect(splitter.flush()).toBe('')
  }
})

test('names and values of a record are scrubbed at any depth', () => {
  const value = { [`x${KEY}`]: [{ b: KEY, n: 1, t: true, z: null }] }
  expect(scrubDeep(guard, value)).toEqual({ 'x[REDACTED]': [{ b: '[REDACTED]', n: 1, t: true, z: null }] })
})

test('marks that are taken away later hide no key', () => {
  expect(scrubDeep(guard, ['sk-\u200EAb.\u0000c$1'])).toEqual(['[REDACTED]'])
})

test('a reply that is nested without end is cut instead of failing the call', () => {
  const nested = JSON.parse(`${'{"a":'.repeat(50_000)}"secret-key-1"${'}'.repeat(50_000)}`)
  const kept = JSON.stringify(scrubDeep(createLeakGuard('secret-key-1'), nested))
  expect(kept.startsWith('{"a":{"a":')).toBe(true)
  expect(kept).not.toContain('secret')
})
