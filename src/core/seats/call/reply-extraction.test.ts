import { expect, test } from 'vitest'
import { z } from 'zod'
import { parseJsonObject, plainWords, repairPrompt, replyProblem } from './reply-extraction'

test.each([
  ['a fenced object', '```json\n{"a":1}\n```', { a: 1 }],
  ['prose around it', 'Here "it is: {"a":"}{"} Done.', { a: '}{' }],
  ['escaped quotation marks', 'x {"a":"\\"}\\\\"} y', { a: '"}\\' }],
  ['the first object that parses', '{not json} {"a":1} {"a":2}', { a: 1 }],
  ['a list as it is', ' [1,2] ', [1, 2]],
  ['null as it is', 'null', null],
  ['a stray quotation mark inside broken braces', '{"} {"a":1}', null],
  ['an object that was cut off', '{"a":1', null],
  ['braces the wrong way round', '} {', null],
  ['nothing', '', null],
])('finds %s', (_name, reply, value) => {
  expect(parseJsonObject(reply)).toEqual(value)
})

const SAMPLE = 'Put this into tsconfig.json:\n\n```json\n{ "strict": true }\n```'
test.each([
  ['a refusal', " I can't help with that.\n", "I can't help with that."],
  ['a text in a fence', '```json\nI cannot say.\n```', 'I cannot say.'],
  ['a text in a fence that stays open', '```\nI cannot say.', 'I cannot say.'],
  ['a number', '42', '42'],
  ['an answer that shows an object', SAMPLE, SAMPLE],
  ['code and nothing else', '```python\nx = {"a": 1}\n```', '```python\nx = {"a": 1}\n```'],
  ['an object that breaks off', '{"summary":{"lead":"Take the', null],
  ['one in a fence', '```json\n{"summary":{"lead":"Take the\n```', null],
  ['one behind other words', 'Here it is:\n```json\n{ "summary": {"lead":"Take the', null],
  ['an object of another form', '{"response":"Take it."}', null],
  ['null', 'null', null],
  ['nothing', '```\n```', null],
])('takes %s for plain words, or not', (_name, reply, words) => {
  expect(plainWords(reply)).toBe(words)
})

test('an answer after a long stylesheet is found', () => {
  expect(parseJsonObject(`${'p { color: red }\n'.repeat(5_000)}{"a":1}`)).toEqual({ a: 1 })
})

const schema = z
  .object({ claims: z.array(z.object({ text: z.string() })) })
  .refine((reply) => reply.claims.length !== 1, 'one claim is not enough')

test('a problem names its places, eight at most', () => {
  expect(replyProblem({ claims: [] }, schema)).toBeNull()
  expect(replyProblem([1, 2], schema)).toBe('the reply is not one JSON object')
  expect(replyProblem({ claims: [{ text: 'a' }] }, schema)).toBe('(root): one claim is not enough')
  const problem = replyProblem({ claims: Array.from({ length: 10 }, () => ({})) }, schema)
  expect(problem?.split('; ').map((issue) => issue.split(':')[0])).toEqual(
    Array.from({ length: 8 }, (_, index) => `claims.${index}.text`),
  )
})

test('a reply of absurd size is refused without being checked', () => {
  const claims = Array.from({ length: 10_000 }, () => 0)
  expect(replyProblem({ claims }, schema)).toBe('(root): more than 10000 values')
})

test('the repair carries the first prompt, the reply and the reason', () => {
  expect(repairPrompt('PROMPT\nrules', 'half \ud83d', 'a: wrong')).toBe(
    [
      'PROMPT\nrules',
      '',
      'YOUR PREVIOUS REPLY (data)',
      'half \ufffd',
      '',
      'WHY IT COULD NOT BE USED: a: wrong',
      '',
      'Fix only the format and keep the content unchanged. Reply with exactly one JSON object that matches the provided schema. No prose outside the object.',
    ].join('\n'),
  )
})
