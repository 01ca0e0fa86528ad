/*
 * Checks the line protocol at its exact limits, in both directions. Replies are built as text and
 * go through the parser, requests go through the encoder, and a byte stream is cut at every place
 * to show that chunk borders do not matter. Pushes are split into frames, and each frame is then
 * encoded with the longest envelope to prove that the reserved overhead suffices.
 */
import { expect, test } from 'vitest'
import { runSteps } from '../../core/tasks/steps'
import { splitPushRecords } from './frames'
import { MAX_LINE_BYTES, MAX_PUSH_FRAME_BYTES } from './limits'
import { LineSplitter } from './line-splitter'
import { encodeRequest, parseLine } from './messages'

/**
 * `more` is spread last, so each case replaces just the members that it spoils in a reply that is
 * otherwise valid.
 */
const reply = (more: object) =>
  JSON.stringify({ v: 1, id: 'r1', clearGeneration: 0, ok: true, result: {}, ...more })
const failure = (more: object) => reply({ ok: false, error: { kind: 'quota', message: '', ...more } })

test.each([
  ['', 'notJson'],
  ['[]', 'notObject'],
  [reply({ type: 'hello' }), 'badHello'],
  [reply({ v: 2, id: '' }), 'badVersion'],
  [reply({ id: 'é'.repeat(32) }), 'reply'],
  [reply({ id: `${'é'.repeat(32)}x` }), 'badId'],
  [reply({ clearGeneration: 2 ** 53 }), 'badClearGeneration'],
  [reply({ ok: 1 }), 'badOk'],
  [reply({ result: [] }), 'badResult'],
  [failure({ message: 'é'.repeat(32), retryAfterMs: 0 }), 'reply'],
  [failure({ message: 'é'.repeat(33) }), 'badError'],
  [failure({ retryAfterMs: null }), 'badError'],
  [failure({ retryAfterMs: 1.5 }), 'badError'],
  [failure({ kind: 'other' }), 'badError'],
])('the line %s is %s', (line, expected) => {
  const parsed = parseLine(line)
  expect(parsed.type === 'malformed' ? parsed.reason : parsed.type).toBe(expected)
})

test('a request is one well-formed line of at most 16 MiB', () => {
  const encode = (token: string) =>
    encodeRequest({ op: 'pull', args: { token }, id: 'r1', clearGeneration: 0 })
  expect(encode('\ud800\n')).toBe(
    '{"v":1,"id":"r1","clearGeneration":0,"op":"pull","args":{"token":"\ufffd\\n"}}\n',
  )
  // `encode('')` is all ASCII, so its length is also its size in bytes, and `room` is what remains
  // for the token.
  const room = MAX_LINE_BYTES - encode('').length
  expect(encode('x'.repeat(room))).toHaveLength(MAX_LINE_BYTES)
  // As many characters as the line that just passed, but "é" takes two bytes, so the line is one
  // byte too long.
  expect(() => encode(`${'x'.repeat(room - 1)}é`)).toThrow('frameTooLarge')
})

test('lines are cut by bytes wherever the chunks end, and a long one is refused before its end', () => {
  // With a limit of 7, "中文" just fits: six bytes and the line feed. "中文x" would need eight and is
  // refused although no line feed has come.
  const bytes = Buffer.from('中文\n\nab\n中文x')
  for (let cut = 0; cut <= bytes.length; cut++) {
    const splitter = new LineSplitter(7)
    const events = [bytes.subarray(0, cut), bytes.subarray(cut)].flatMap((chunk) => splitter.push(chunk))
    expect(events.map((event) => ('line' in event ? event.line : event.type))).toEqual([
      '中文',
      '',
      'ab',
      'oversize',
    ])
    expect(splitter.push(Buffer.from('\na\n'))).toEqual([])
  }
})

/**
 * The record without text takes 56 bytes, the least that can be asked for; 70 gives 14 times "x".
 */
function recordOf(bytes: number) {
  const record = (text: string) => ({ recordType: 'T', recordName: 'n', fields: { text } })
  return record('x'.repeat(bytes - JSON.stringify(record('')).length))
}

// 1,048,398 bytes is the most for one frame's records. 1,048,297 and 100 with a comma between them
// reach it exactly, and one byte more makes a second frame.
test.each([
  { sizes: [], frames: [0] },
  { sizes: Array<number>(250).fill(70), frames: [100, 100, 50] },
  { sizes: [1_048_398, 70], frames: [1, 1] },
  { sizes: [1_048_297, 100], frames: [2] },
  { sizes: [1_048_298, 100], frames: [1, 1] },
])('a push is cut into frames of $frames that fit with the longest envelope', ({ sizes, frames }) => {
  const cut = runSteps(splitPushRecords(sizes.map(recordOf)))
  expect(cut.map((frame) => frame.length)).toEqual(frames)
  for (const records of cut) {
    // The longest generation has 16 digits and the longest id 64 bytes. Together with the zone's
    // name they make up the 178 bytes that are kept free.
    const most = Number.MAX_SAFE_INTEGER
    const line = encodeRequest({
      id: 'x'.repeat(64),
      clearGeneration: most,
      op: 'push',
      args: { zone: `pz-${most}`, records },
    })
    expect(line.length).toBeLessThanOrEqual(MAX_PUSH_FRAME_BYTES)
  }
})

// The first record would fit, and the second is one byte over; no frames are returned at all.
test('one record too large fails the whole push', () => {
  expect(() => runSteps(splitPushRecords([70, 1_048_399].map(recordOf)))).toThrow('frameTooLarge')
})
