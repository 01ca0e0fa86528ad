/** Which queued keys become records to send, which can never be sent, and which a merged page queues again. */
import type { Steps } from '../../core/tasks/steps'
import type { CloudRecord, CloudRecordRef } from '../protocol/cloud-record'
import { outgoingBodyProblem } from '../records/body-gates'
import {
  type BodyCost,
  BodyTooLargeError,
  bodyCostOf,
  bodyToRecord,
  costIsTooLarge,
  type MappingOptions,
  ProjectionFailedError,
} from '../records/body-size'
import { diagnostic, type SyncDiagnostic } from '../records/diagnostics'
import type { MergeReport, MergeResult } from '../records/merge'
import type { OutdatedBody } from '../records/merge-body'
import { sameRecord } from '../records/merge-fields'
import { bodyHasNul, conversationHasNul, folderHasNul } from '../records/nul'
import { copyState, type QuestionBody, type RecordBatch, type SyncState } from '../records/state'
import { bodyRef, conversationToRecord, folderToRecord } from '../records/wire'
import { bodyKey, conversationKey, folderKey, parseKey, type QueuedKey } from './queue'
import type { UnreportedKeys } from './unreported'

export type PushEntry = {
  readonly key: string
  /** The key's version in the queue when the entry was built. */
  readonly version: number
  readonly record: CloudRecord
  /** Only of a conversation's tombstone: the body that goes with it. */
  readonly bodyRef?: CloudRecordRef
}

type Sendable = Pick<PushEntry, 'record' | 'bodyRef'>
type Unsendable = { readonly code: string; readonly detail: string; readonly staysQueued?: true }

export function* buildPushEntries(
  queued: readonly QueuedKey[],
  local: SyncState,
  mapping: MappingOptions,
  diagnostics: SyncDiagnostic[],
  drop: (key: string, version: number) => void,
): Steps<PushEntry[]> {
  const entries: PushEntry[] = []
  for (const [key, version] of queued) {
    const plan = planKey(local, mapping, key)
    if (plan === null) drop(key, version)
    else if ('record' in plan) entries.push({ key, version, ...plan })
    else {
      diagnostics.push(diagnostic(plan.code, parseKey(key).id, plan.detail))
      if (!plan.staysQueued) drop(key, version)
    }
    yield
  }
  return entries
}

/** Whether the key's record exists and a push would refuse it for good. */
export function neverSent(local: SyncState, mapping: MappingOptions, key: string): boolean {
  const plan = planKey(local, mapping, key)
  return plan !== null && 'code' in plan && !plan.staysQueued
}

/** Null when there is no such record. */
function planKey(local: SyncState, mapping: MappingOptions, key: string): Sendable | Unsendable | null {
  const { kind, id } = parseKey(key)
  const nul = { code: 'nulCharacter', detail: `${kind} is not uploaded: it contains a NUL character` }
  try {
    switch (kind) {
      case 'folder': {
        const folder = local.folders.get(id)
        if (!folder) return null
        return folderHasNul(folder) ? nul : { record: folderToRecord(folder) }
      }
      case 'conversation': {
        const conversation = local.conversations.get(id)
        if (!conversation) return null
        if (conversationHasNul(conversation)) return nul
        const record = conversationToRecord(conversation)
        return conversation.deleted ? { record, bodyRef: bodyRef(id) } : { record }
      }
      case 'body': {
        const body = local.bodies.get(id)
        if (!body) return null
        if (bodyHasNul(body)) return nul
        const code = outgoingBodyProblem(body)
        if (code === null) return { record: bodyToRecord(body, mapping) }
        return { code, detail: 'body is not uploaded: the view fails the outgoing shape check' }
      }
    }
  } catch (error) {
    return explain(error, kind)
  }
}

function explain(error: unknown, kind: string): Unsendable {
  if (error instanceof BodyTooLargeError) {
    return {
      code: 'bodyTooLarge',
      detail: `projected view is ${error.bytes} bytes, the limit is ${error.limit}`,
    }
  }
  if (error instanceof ProjectionFailedError) {
    const detail = `${kind} could not be projected (${error.causeKind}): it is not uploaded and leaves the queue`
    return { code: 'projectionFailed', detail }
  }
  if (error instanceof RangeError) {
    const detail = `${kind} cannot be written in the wire form: it stays queued and is not sent`
    return { code: 'unserializableRecord', detail, staysQueued: true }
  }
  throw error
}

/** This device's live questions whose body is too large to be sent. It is asked at every read of the status. */
export function countTooLargeBodies(
  local: SyncState,
  isOwnedLocally: (questionId: string) => boolean,
  mapping: MappingOptions = {},
): number {
  return [...local.bodies.values()].filter((body) => {
    const id = body.conversationId
    return local.conversations.get(id)?.deleted === false && isOwnedLocally(id) && isTooLarge(body, mapping)
  }).length
}

/** More than a body's record holds beside its view text. */
const ENVELOPE_BYTES = 1024

/**
 * Measuring projects a body anew, which for a whole library would stall the application. An own body is held in
 * its projected form already, so two cheap upper bounds spare nearly every one.
 */
function isTooLarge(body: QuestionBody, mapping: MappingOptions): boolean {
  const { length } = body.viewJSON
  // In the record a code unit grows by one backslash at most.
  const fitsWith = (bytes: number) =>
    !costIsTooLarge({ bytes, wireBytes: bytes + length + ENVELOPE_BYTES }, mapping)
  if (fitsWith(3 * length) || fitsWith(Buffer.byteLength(body.viewJSON))) return false
  const cost = costOf(body)
  return cost !== null && costIsTooLarge(cost, mapping)
}

const costs = new WeakMap<QuestionBody, BodyCost | null>()

function costOf(body: QuestionBody): BodyCost | null {
  if (!costs.has(body)) costs.set(body, bodyCostOf(body))
  return costs.get(body) ?? null
}

/** What replaces an outdated body in the cloud. A tombstone takes the body of its question away. */
const ANSWER_TO = {
  staleRevision: bodyKey,
  sameRevisionDivergentKeptLocal: bodyKey,
  conversationDeleted: conversationKey,
} satisfies Record<OutdatedBody, (questionId: string) => string>

const DIVERGENT: OutdatedBody = 'sameRevisionDivergentKeptLocal'

function isOutdated(code: string): code is OutdatedBody {
  return Object.hasOwn(ANSWER_TO, code)
}

/** Of a deleted question nothing stays in the cloud, however late it was written. */
function outdatedBodies({ diagnostics, laterInCloud }: MergeReport) {
  return diagnostics.flatMap(({ code, conversationId: id }) =>
    isOutdated(code) && (code === 'conversationDeleted' || !laterInCloud.has(id)) ? [{ code, id }] : [],
  )
}

/** Questions whose own body must not replace a later one of the same revision, even if it waits to be sent. */
export function leftInCloud({ diagnostics, laterInCloud }: MergeReport): string[] {
  return diagnostics.flatMap(({ code, conversationId: id }) =>
    code === DIVERGENT && laterInCloud.has(id) ? id : [],
  )
}

/**
 * Where the cloud has another text under the revision of an own body, ours gets the next one: the other devices
 * hold that text already, and only a higher revision is sure to replace it.
 */
export function raiseDivergent({ state, report }: MergeResult): MergeResult {
  const ids = outdatedBodies(report).flatMap(({ code, id }) => (code === DIVERGENT ? id : []))
  if (ids.length === 0) return { state, report }
  const raised = copyState(state)
  for (const id of ids) {
    const body = raised.bodies.get(id)
    if (body)
      raised.bodies.set(id, { ...body, revision: Math.min(body.revision + 1, Number.MAX_SAFE_INTEGER) })
  }
  const actions = ids.map((id) => ({ kind: 'body', id, action: 'raised' }) as const)
  return { state: raised, report: { ...report, accepted: [...report.accepted, ...actions] } }
}

/**
 * The keys whose merged record is not what the cloud holds, so that it must go back for both sides to agree. A
 * question that the account has never reported does not go there because its folder was deleted.
 */
export function differences(
  pulled: Pick<RecordBatch, 'folders' | 'conversations'>,
  merged: SyncState,
  report: MergeReport,
  unreported: UnreportedKeys,
): string[] {
  const folders = pulled.folders.filter(
    (folder) => !sameRecord(merged.folders.get(folder.id) ?? folder, folder),
  )
  const conversations = pulled.conversations.filter((conversation) => {
    const held = merged.conversations.get(conversation.id) ?? conversation
    return !sameRecord(held, { ...conversation, createdAtMs: conversation.createdAtMs ?? held.createdAtMs })
  })
  const released = report.accepted.filter(
    ({ id, action }) => action === 'released' && !unreported.has(conversationKey(id)),
  )
  const answers = outdatedBodies(report).map(({ code, id }) => ANSWER_TO[code](id))
  return [
    ...folders.map(({ id }) => folderKey(id)),
    ...[...conversations, ...released].map(({ id }) => conversationKey(id)),
    ...answers,
  ]
}
