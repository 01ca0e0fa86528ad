/** Finds the NUL character, which no record may carry in either direction. */
import { isRecord } from '../../shared/basics/is-record'
import { parseJson } from '../../shared/basics/parse-json'
import type { CloudRecord } from '../protocol/cloud-record'
import type { Conversation, Folder, QuestionBody } from './state'

const NUL = '\0'
/** The only other way in which JSON can spell it. */
const ESCAPED_NUL = '\\u0000'

/** In any text or key. The walk keeps its own stack, so that no nesting can exhaust the call stack. */
export function containsNul(value: unknown): boolean {
  const pending = [value]
  while (pending.length > 0) {
    const next = pending.pop()
    if (textHasNul(next)) return true
    if (Array.isArray(next)) for (const item of next) pending.push(item)
    else if (isRecord(next)) for (const [key, member] of Object.entries(next)) pending.push(key, member)
  }
  return false
}

export function viewTextHasNul(text: string): boolean {
  return text.includes(NUL) || (text.includes(ESCAPED_NUL) && containsNul(parseJson(text)))
}

export function folderHasNul(folder: Folder): boolean {
  return containsNul(folder)
}

export function conversationHasNul(conversation: Conversation): boolean {
  return containsNul(conversation)
}

export function bodyHasNul(body: QuestionBody): boolean {
  return textHasNul(body.conversationId) || viewTextHasNul(body.viewJSON)
}

/** The first place of a pulled record that holds NUL. */
export function nulField({ recordType, recordName, fields }: CloudRecord): string | null {
  if (textHasNul(recordName)) return 'recordName'
  const field = Object.keys(fields).find((name) => textHasNul(fields[name]))
  if (field !== undefined) return field
  const { viewJSON } = fields
  return recordType === 'QuestionBody' && typeof viewJSON === 'string' && viewTextHasNul(viewJSON)
    ? 'viewJSON'
    : null
}

function textHasNul(value: unknown): boolean {
  return typeof value === 'string' && value.includes(NUL)
}
