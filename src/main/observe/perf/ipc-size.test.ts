/*
 * Compares estimates with sizes worked out by hand, then checks that the sampling stays bounded on
 * structures without an end.
 */
import { expect, test } from 'vitest'
import { estimateIpcBytes } from './ipc-size'

class Thing {
  readonly text = 'not a plain record'
}

const row = { id: 'x'.repeat(90), title: 'y'.repeat(90), n: 1, ok: true }
/**
 * Key lengths count too: `id` gives 2 + 90, `title` 5 + 90, `n` 1 + 8 and `ok` 2 + 1, together
 * 199.
 */
const ROW_BYTES = 2 + 90 + 5 + 90 + 1 + 8 + 2 + 1

// In the long list four samples suggest 1,990,000 bytes, above the quick limit, so 32 are taken;
// like rows keep the result exact.
test.each([
  ['nothing', undefined, 0],
  ['a number', 5, 0],
  ['a short text by its characters', 'é'.repeat(1_024), 1_024],
  ['a long text by its bytes', 'é'.repeat(1_025), 2_050],
  ['an empty list', [], 2],
  ['an empty record', {}, 2],
  ['an instance of a class', new Thing(), 0],
  ['bytes', new Uint8Array(3 * 1_048_576), 3 * 1_048_576],
  ['a record', row, ROW_BYTES],
  ['a list within the quick sample', [null, 1, 'abc', row], 1 + 8 + 3 + ROW_BYTES],
  ['a long list of like records', Array(10_000).fill(row), 10_000 * ROW_BYTES],
  [
    'a record with many keys',
    Object.fromEntries(Array.from({ length: 320 }, (_, i) => [`k${i + 100}`, 1])),
    320 * 12,
  ],
])('%s', (_what, value, bytes) => {
  expect(estimateIpcBytes(value)).toBe(bytes)
})

test('the look at a deep, wide or circular result stays short', () => {
  let reads = 0
  const keys = Array.from({ length: 40 }, (_, i) => `k${i}`)
  // Every record holds 40 records, without end.
  const endless = (): object =>
    new Proxy(Object.fromEntries(keys.map((key) => [key, null])), {
      get: () => {
        reads += 1
        return endless()
      },
    })
  estimateIpcBytes(endless())
  // Each of at most 512 visits reads at most 32 keys.
  expect(reads).toBeLessThan(512 * 32)
  const circular: unknown[] = []
  circular.push(circular)
  // The walk ends at the depth limit with 0, and no level above adds anything.
  expect(estimateIpcBytes(circular)).toBe(0)
})
