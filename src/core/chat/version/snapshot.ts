/** Makes the frozen question of each version, and tells where a record stands in relation to it. */
import type { QuestionSnapshot, SnapshotMaterial, UserMessage } from '../../../shared/question/snapshot'
import type { ResponseRecord } from '../../../shared/question/version-state'
import {
  type Language,
  type QuestionKind,
  type QuestionTier,
  SEAT_SLOTS,
  type SeatSlot,
  type WebAccess,
} from '../../../shared/question/vocabulary'

/**
 * Only `question`, `language`, `tier` and `web` must be given. An optional field may be left out
 * or passed as undefined, and `createSnapshot` treats both alike.
 */
export type SnapshotInput = {
  readonly question: string
  readonly userFacts?: readonly string[] | undefined
  readonly preferences?: readonly string[] | undefined
  readonly materials?: readonly SnapshotMaterial[] | undefined
  readonly language: Language
  readonly kind?: QuestionKind | undefined
  readonly tier: QuestionTier
  readonly web: WebAccess
}

export function createSnapshot(input: SnapshotInput): QuestionSnapshot {
  const { question, userFacts = [], preferences = [], materials = [], language, kind = 'answer' } = input
  // The lists and each material are copied because `freeze` works in place: without the copies,
  // the caller's own arrays would be frozen. The `satisfies` clause makes a key of
  // `QuestionSnapshot` that is not set here a compile error, even an optional one.
  return freeze({
    questionVersion: 1,
    question,
    additions: [],
    userFacts: [...userFacts],
    preferences: [...preferences],
    materials: materials.map((material) => ({ ...material })),
    outputScope: { language, kind },
    tier: input.tier,
    web: input.web,
  } satisfies Record<keyof QuestionSnapshot, unknown>)
}

/** The version that a user message opens, with the materials that came with the message. */
export function nextSnapshot(
  previous: QuestionSnapshot,
  message: UserMessage,
  materials: readonly SnapshotMaterial[] = [],
): QuestionSnapshot {
  // The old lists are frozen, so a push would throw; new arrays are built instead. The parts that
  // do not change are shared with `previous`, which is harmless as neither can alter them.
  return freeze({
    ...previous,
    questionVersion: previous.questionVersion + 1,
    additions: [...previous.additions, { ...message }],
    materials: [...previous.materials, ...materials.map((material) => ({ ...material }))],
  })
}

/** Freezes in place: versions, requests and the saved view all share one snapshot. */
export function freeze(snapshot: QuestionSnapshot): QuestionSnapshot {
  // Goes one level down: the lists and `outputScope` are frozen, the objects inside the lists are
  // not. Numbers and strings pass through `Object.freeze` unchanged.
  for (const part of Object.values(snapshot)) Object.freeze(part)
  return Object.freeze(snapshot)
}

export function latestUserMessage(snapshot: QuestionSnapshot): UserMessage | null {
  return snapshot.additions.at(-1) ?? null
}

export function isCurrentVersion(
  record: { readonly questionVersion: number },
  snapshot: QuestionSnapshot,
): boolean {
  return record.questionVersion === snapshot.questionVersion
}

/** Which seats have not yet responded to the latest user message. */
export function responseCoverage(
  snapshot: QuestionSnapshot,
  responses: readonly Pick<ResponseRecord, 'slot' | 'questionVersion' | 'respondedToUserMessageId'>[],
  slots: readonly SeatSlot[] = SEAT_SLOTS,
): { complete: boolean; missing: SeatSlot[] } {
  const message = latestUserMessage(snapshot)
  // A first version has no additions, so there is no message to wait for, and it is complete even
  // without responses.
  if (message === null) return { complete: true, missing: [] }
  const toMessage = responses.filter(
    (response) => isCurrentVersion(response, snapshot) && response.respondedToUserMessageId === message.id,
  )
  // One matching response covers a slot and duplicates change nothing. The missing slots keep the
  // order of `slots`.
  const missing = slots.filter((slot) => !toMessage.some((response) => response.slot === slot))
  return { complete: missing.length === 0, missing }
}
