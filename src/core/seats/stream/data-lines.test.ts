import { expect, test } from 'vitest'
import { DataLines } from './data-lines'
import { STREAM_LIMITS } from './stream-turn'

test('however a stream is cut, its data comes out line by line', () => {
  const stream = 'event: a\ndata: {"n":1}\r\n\r\n: data: no\nid: 1\ndata:two\n\n data: no\ndata:  three '
  for (let size = 1; size <= stream.length; size += 1) {
    const payloads: string[] = []
    const lines = new DataLines((payload) => payloads.push(payload))
    for (let start = 0; start < stream.length; start += size) lines.push(stream.slice(start, start + size))
    lines.end()
    expect(payloads).toEqual(['{"n":1}', 'two', 'three'])
  }
})

test('a line without an end is given up at its limit', () => {
  const lines = new DataLines(() => {})
  lines.push('a'.repeat(STREAM_LIMITS.lineChars))
  expect(() => lines.push('a')).toThrow('(stream_line_too_long) cause=failed')
})
