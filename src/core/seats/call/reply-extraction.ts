/// <reference lib="es2024.string" />
/**
 * Finds the one JSON object that a seat was asked for in what it wrote, and asks for it again, once, when it
 * does not fit.
 */

import type { z } from 'zod'
import { isRecord } from '../../../shared/basics/is-record'
import { parseJson } from '../../../shared/basics/parse-json'
import { quickCrossCheckSeatSchema } from '../reply/check-reply'
import { initialReplySchema, responseReplySchema } from '../reply/initial'
import { summaryReplySchema } from '../reply/pieces'
import { readReply } from '../reply/read-reply'

/** The most problems that a seat is told of. */
const PROBLEMS_MAX = 8

/**
 * Braces also stand in prose and code, and a parser that fails takes its time to say where: a reply with more
 * broken objects than this has none worth finding.
 */
const BROKEN_OBJECTS_MAX = 1_000

/** The object that was asked for, or one inside it, has begun, whatever became of it. */
const BEGUN_REPLY = new RegExp(
  `\\{\\s*"(?:${[initialReplySchema, responseReplySchema, summaryReplySchema, quickCrossCheckSeatSchema]
    .flatMap(({ shape }) => Object.keys(shape))
    .join('|')})"`,
)

/** The positions of an object's opening and closing brace. */
type ObjectSpan = readonly [start: number, end: number]

/**
 * The JSON value that a reply holds: the whole text, else its first complete object that parses, else what
 * stands between its first and its last brace. Null when there is none.
 */
export function parseJsonObject(reply: string): unknown {
  const text = reply.trim()
  const whole = parseJson(text)
  if (whole !== undefined) return whole
  let broken = 0
  for (const [start, end] of topLevelObjects(text)) {
    const object = text.slice(start, end + 1)
    // No JSON object begins otherwise, and to see that is much cheaper than a failed parse.
    if (!/^\{\s*["}]/.test(object)) continue
    const value = parseJson(object)
    if (value !== undefined) return value
    broken += 1
    if (broken === BROKEN_OBJECTS_MAX) break
  }
  const start = text.indexOf('{')
  const end = text.lastIndexOf('}')
  return start === -1 || end < start ? null : (parseJson(text.slice(start, end + 1)) ?? null)
}

/** The complete objects that stand in a text outside of other objects. */
export function topLevelObjects(text: string): readonly ObjectSpan[] {
  const spans: ObjectSpan[] = []
  let depth = 0
  let start = 0
  let quoted = false
  for (let index = 0; index < text.length; index += 1) {
    const character = text[index]
    if (quoted) {
      if (character === '\\') index += 1
      else if (character === '"') quoted = false
    } else if (character === '{') {
      if (depth === 0) start = index
      depth += 1
    } else if (depth > 0) {
      // Outside of objects there is prose, whose quotation marks open no string.
      if (character === '"') quoted = true
      else if (character === '}') {
        depth -= 1
        if (depth === 0) spans.push([start, index])
      }
    }
  }
  return spans
}

/** What keeps a reply from being used, in one line; null when nothing does. */
export function replyProblem(reply: unknown, schema: z.ZodType): string | null {
  if (!isRecord(reply)) return 'the reply is not one JSON object'
  const read = readReply(schema, reply)
  if (read.success) return null
  return read.issues
    .slice(0, PROBLEMS_MAX)
    .map(({ path, message }) => `${path.map(String).join('.') || '(root)'}: ${message}`)
    .join('; ')
}

/**
 * A reply that was written as in a chat, as models do when they decline; null for anything else. It may show code with
 * objects of its own, but a broken object of the form that was asked for is nothing to read.
 */
export function plainWords(reply: string): string | null {
  const text = withoutFence(reply.trim())
  const isObject = text.startsWith('{') || typeof parseJson(text) === 'object'
  return text === '' || isObject || BEGUN_REPLY.test(text) ? null : text
}

/** A model that was asked for JSON may open a fence for it, and then write something else. Code names its language. */
function withoutFence(text: string): string {
  const opened = text.replace(/^```(?:json|markdown|md|text)?\s*\n/i, '')
  const [inside = '', ...rest] = opened.split('```')
  return opened !== text && rest.join() === '' ? inside.trim() : text
}

/** Asks for the same reply in a form that can be used. `prompt` is the text of the first turn's prompt. */
export function repairPrompt(prompt: string, reply: string, problem: string): string {
  return [
    prompt,
    '',
    'YOUR PREVIOUS REPLY (data)',
    reply,
    '',
    `WHY IT COULD NOT BE USED: ${problem}`,
    '',
    'Fix only the format and keep the content unchanged. Reply with exactly one JSON object that matches the provided schema. No prose outside the object.',
  ]
    .join('\n')
    .toWellFormed()
}
