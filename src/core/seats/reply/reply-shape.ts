/** Tells by a reply's own keys which of several forms it has. */
import { isRecord } from '../../../shared/basics/is-record'

/** Whether a deep synthesis came as a structure, not as paragraphs. */
export function isStructuredReply(reply: unknown): boolean {
  return isRecord(reply) && isRecord(reply['structure'])
}

/** Whether a revision changes single items of a structure. */
export function isStructurePatch(reply: unknown): boolean {
  return isRecord(reply) && 'removeIds' in reply && !('structure' in reply) && !('changedParagraphs' in reply)
}
