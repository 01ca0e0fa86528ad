/// <reference lib="es2024.string" />
/** The lines that pass between the application and the cloud helper: one JSON object each. */

import { z } from 'zod'
import { isRecord } from '../../shared/basics/is-record'
import { parseJson } from '../../shared/basics/parse-json'
import { CloudError, HELPER_ERROR_KINDS } from './cloud-error'
import { MAX_ID_BYTES, MAX_LINE_BYTES, MAX_MESSAGE_BYTES, PROTOCOL_VERSION } from './limits'

export type HelperOp =
  'accountStatus' | 'listZones' | 'createZone' | 'deleteZone' | 'pull' | 'push' | 'commit' | 'fetchRecords'

export type JsonObject = Readonly<Record<string, unknown>>

export type HelperRequest = {
  readonly id: string
  readonly clearGeneration: number
  readonly op: HelperOp
  readonly args: JsonObject
}

/**
 * The limit counts UTF-8 bytes and not characters. With 64, a text of 32 "é" at two bytes each
 * passes, and a 33rd makes it fail.
 */
const textOfAtMost = (bytes: number) => z.string().refine((text) => Buffer.byteLength(text) <= bytes)

/**
 * `type` is missing here because `parseLine` has checked it already. Parsing drops it, along with
 * members that are not listed, from the hello that is handed on.
 */
const helloSchema = z.object({
  v: z.literal(PROTOCOL_VERSION),
  helper: z.string(),
  helperVersion: z.string(),
  pid: z.int(),
  maxLineBytes: z.int().positive(),
  bundleId: z.string().nullable(),
  container: z.string().nullable(),
  environment: z.string().nullable(),
  entitlementsReadable: z.boolean(),
})

/**
 * A kind outside the list fails the whole error. `retryAfterMs` may be absent, but null, a
 * fraction or a negative number is refused.
 */
const replyErrorSchema = z.object({
  kind: z.enum(HELPER_ERROR_KINDS),
  message: textOfAtMost(MAX_MESSAGE_BYTES),
  retryAfterMs: z.int().nonnegative().optional(),
})

type HelperHello = z.output<typeof helloSchema>
export type HelperReplyError = z.output<typeof replyErrorSchema>

export type HelperReply = { readonly id: string; readonly clearGeneration: number } & (
  | { readonly ok: true; readonly result: JsonObject }
  | { readonly ok: false; readonly error: HelperReplyError }
)

type Malformation =
  | 'notJson'
  | 'notObject'
  | 'badHello'
  | 'badVersion'
  | 'badId'
  | 'badClearGeneration'
  | 'badResult'
  | 'badError'
  | 'badOk'

export type ParsedLine =
  | { readonly type: 'hello'; readonly hello: HelperHello }
  | { readonly type: 'reply'; readonly reply: HelperReply }
  | { readonly type: 'malformed'; readonly reason: Malformation }

/**
 * Zero counts, while 2 ** 53 does not: beyond the safe integers two neighbours could compare as
 * equal.
 */
export function isClearGeneration(value: unknown): value is number {
  return typeof value === 'number' && Number.isSafeInteger(value) && value >= 0
}

/** The line with its line feed. The helper never gets an unpaired surrogate, which it could not decode. */
export function encodeRequest({ id, clearGeneration, op, args }: HelperRequest): string {
  // `JSON.stringify` escapes a line feed inside a text, so the one added at the end is the only
  // raw one and the request stays one line.
  const line = `${JSON.stringify({ v: PROTOCOL_VERSION, id, clearGeneration, op, args }, wellFormed)}\n`
  // Measured after encoding, with escapes and the line feed included. A line of exactly the limit
  // still passes.
  if (Buffer.byteLength(line) > MAX_LINE_BYTES) throw new CloudError('serverError', 'frameTooLarge')
  return line
}

function wellFormed(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed() : value
}

/** Never throws. */
export function parseLine(line: string): ParsedLine {
  const message = parseJson(line)
  if (message === undefined) return malformed('notJson')
  if (!isRecord(message)) return malformed('notObject')
  // Anything that does not call itself a hello is read as a reply, whatever its `type` says. A
  // complete reply with the type "hello" therefore ends as "badHello".
  if (message.type !== 'hello') return readReply(message)
  const hello = helloSchema.safeParse(message)
  return hello.success ? { type: 'hello', hello: hello.data } : malformed('badHello')
}

/**
 * The first check that fails names the reason, so version 2 with an empty id gives "badVersion"
 * and not "badId".
 */
function readReply({ v, id, clearGeneration, ok, result, error }: JsonObject): ParsedLine {
  if (v !== PROTOCOL_VERSION) return malformed('badVersion')
  if (typeof id !== 'string' || id === '' || Buffer.byteLength(id) > MAX_ID_BYTES) return malformed('badId')
  if (!isClearGeneration(clearGeneration)) return malformed('badClearGeneration')
  // Compared with true and false themselves, so that `ok: 1` becomes "badOk" and does not pass as
  // a success. Of the result, no more is checked here than that it is a record.
  if (ok === true) {
    return isRecord(result)
      ? { type: 'reply', reply: { id, clearGeneration, ok, result } }
      : malformed('badResult')
  }
  if (ok !== false) return malformed('badOk')
  const read = replyErrorSchema.safeParse(error)
  return read.success
    ? { type: 'reply', reply: { id, clearGeneration, ok, error: read.data } }
    : malformed('badError')
}

function malformed(reason: Malformation): ParsedLine {
  return { type: 'malformed', reason }
}
