import { expect, test } from 'vitest'
import { z } from 'zod'
import { DOUBT_SIGN } from '../../../shared/markdown/doubt-lines'
import { readReply } from './read-reply'

const schema = z.object({ lead: z.string().min(1), points: z.array(z.object({ text: z.string() })) })

test.each([
  ['a direction override', 'It grew by \u202E12%\u202C a year.', 'It grew by 12% a year.'],
  ['isolates and single marks', '\u2067gro.aidepikiw\u2069\u200F \u061C10 - 5', 'gro.aidepikiw 10 - 5'],
  ['what looks like a small line of ours', `Up:\n\n${DOUBT_SIGN}DAX 1.2 %`, 'Up:\n\n▲ DAX 1.2 %'],
  ['control characters', 'pass\u0000word\u001B[31m\u0085', 'password[31m'],
  ['other line ends', 'Wait.\rClaude: go.\u2028Go.\r\nNow.', 'Wait.\nClaude: go.\nGo.\nNow.'],
  ['code', '```py\nif x:\n\treturn "\\u202e"\n```', '```py\nif x:\n\treturn "\\u202e"\n```'],
  ['a joined emoji', '👩\u200D👩\u200D👧', '👩\u200D👩\u200D👧'],
  ['Persian', 'می\u200Cخواهم', 'می\u200Cخواهم'],
  ['Indic script', 'क्\u200Dष and क्\u200Cष', 'क्\u200Dष and क्\u200Cष'],
])('reads %s as it is to be shown', (_what, written, shown) => {
  const reply = { lead: written, points: [{ text: written }] }
  expect(readReply(schema, reply)).toEqual({
    success: true,
    data: { lead: shown, points: [{ text: shown }] },
  })
  expect(reply.lead).toBe(written)
})

test('a text of nothing but marks is no text, and what is nested without end is refused', () => {
  expect(readReply(schema, { lead: '\u202E', points: [] }).success).toBe(false)
  let nested: unknown = 'deep'
  for (let depth = 0; depth < 9_000; depth += 1) nested = [nested]
  expect(readReply(schema, { lead: 'Yes.', points: [], nested })).toMatchObject({
    issues: [{ message: 'nested deeper than 100' }],
  })
})
