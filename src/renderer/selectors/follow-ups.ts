/** How a version took in the user's added messages, and which claims changed because of them. */
import { foldSpace } from '../../shared/basics/fold-space'
import type { UserMessage } from '../../shared/question/snapshot'
import type { ClaimChange, VersionState } from '../../shared/question/version-state'
import type { QuestionView } from '../../shared/question/view'
import type { SeatSlot } from '../../shared/question/vocabulary'
import { claimById } from '../../shared/rules/claim-ids'
import { currentVersion, isRunningVersion, landedSlots, phasesOf, slotsOf } from './version'

export type InterjectionOutcome = {
  readonly kind: 'received' | 'merged' | 'incomplete' | 'changed' | 'unchanged'
  /** How many claims changed. */
  readonly changed: number
  /** The seats that did not answer the new messages. */
  readonly missing: readonly SeatSlot[]
}

export type ChangeRow = {
  readonly claimId: string
  readonly before: string | null
  readonly after: string | null
  readonly removed: boolean
  readonly reason: string | null
}

export function newMessagesOf(view: QuestionView, index: number): UserMessage[] {
  const [previous, version] = [view.versions[index - 1], view.versions[index]]
  if (previous === undefined || version === undefined) return []
  const known = new Set(previous.snapshot.additions.map((message) => message.id))
  return version.snapshot.additions.filter((message) => !known.has(message.id))
}

/** The messages that no version has taken in yet. */
export function waitingMessagesOf(view: QuestionView): UserMessage[] {
  const takenIn = new Set(currentVersion(view)?.snapshot.additions.map(({ id }) => id))
  return view.snapshot.additions.filter(({ id }) => !takenIn.has(id))
}

export function interjectionState(view: QuestionView, index: number): InterjectionOutcome {
  const version = view.versions[index]
  if (version === undefined) return { kind: 'received', changed: 0, missing: [] }

  const newIds = new Set(newMessagesOf(view, index).map((message) => message.id))
  const responses = version.responses.filter((response) => newIds.has(response.respondedToUserMessageId))
  const missing = slotsOf(view).filter((slot) => !responses.some((response) => response.slot === slot))

  if (version.notices.includes('interjection_response_incomplete')) {
    return { kind: 'incomplete', changed: version.affectedClaimIds.length, missing }
  }
  if (missing.length > 0 || landedSlots(version).length < slotsOf(view).length) {
    const merged = index < view.versions.length - 1 && version.closedAs === 'superseded'
    const kind = merged ? 'merged' : isRunningVersion(view, version) ? 'received' : 'incomplete'
    return { kind, changed: 0, missing }
  }
  const changed = changeRows(view, index).rows.length
  return { kind: changed > 0 ? 'changed' : 'unchanged', changed, missing }
}

/** `detailed` when the seats said what became of each claim; otherwise only the touched claims are known. */
export function changeRows(
  view: QuestionView,
  index: number,
): { readonly detailed: boolean; readonly rows: ChangeRow[] } {
  const [previous, version] = [view.versions[index - 1], view.versions[index]]
  if (previous === undefined || version === undefined) return { detailed: false, rows: [] }

  // A version that was superseded early holds no claims, so a claim may lie further back.
  const holderOf = (claimId: string) =>
    view.versions.slice(0, index).findLast((each) => claimById(each, claimId) !== undefined) ?? previous
  const textBefore = (claimId: string) => claimById(holderOf(claimId), claimId)?.text ?? null

  if (version.changes === undefined) {
    const rows = version.affectedClaimIds.map((claimId) => ({
      claimId,
      before: textBefore(claimId),
      after: null,
      removed: false,
      reason: null,
    }))
    return { detailed: false, rows }
  }
  const changes = version.changes.filter(
    ({ claimId, newClaimId }) => !unchangedClaim(holderOf(claimId), version, claimId, newClaimId),
  )
  const isRepeated = (change: ClaimChange, place: number) =>
    changes
      .slice(0, place)
      .some((earlier) => isSameChange(holderOf(change.claimId), version, earlier, change))
  const rows = changes
    .filter((change, place) => !isRepeated(change, place))
    .map(({ claimId, newClaimId, reason }) => ({
      claimId,
      before: textBefore(claimId),
      after: newClaimId === null ? null : (claimById(version, newClaimId)?.text ?? null),
      removed: newClaimId === null,
      reason,
    }))
  return { detailed: true, rows }
}

/** Both seats said the same before, and say the same now: for the reader that is one claim. */
function isSameChange(previous: VersionState, current: VersionState, one: ClaimChange, other: ClaimChange) {
  return (
    areEquivalent(previous, one.claimId, other.claimId) &&
    (one.newClaimId === other.newClaimId || areEquivalent(current, one.newClaimId, other.newClaimId))
  )
}

function areEquivalent({ answer }: VersionState, one: string | null, other: string | null): boolean {
  const pairs = answer === null || answer.tier === 'single' ? [] : (answer.equivalentClaims ?? [])
  return pairs.some((pair) => pair.some((id) => id === one) && pair.some((id) => id === other))
}

/** The new claim says the same as the old one. What else is new about it shows in the answer itself. */
export function unchangedClaim(
  previous: VersionState,
  current: VersionState,
  oldId: string,
  newId: string | null,
): boolean {
  const textIn = (version: VersionState, claimId: string) =>
    foldSpace(claimById(version, claimId)?.text ?? '')
  const before = textIn(previous, oldId)
  return before !== '' && newId !== null && before === textIn(current, newId)
}

/** The version before this one was superseded while one of its checks was still running. */
export function checksFinishingInHistory(view: QuestionView, index: number): boolean {
  const previous = view.versions[index - 1]
  return (
    previous?.closedAs === 'superseded' &&
    phasesOf(view, previous).some(({ phase, outcome }) => phase === 'cross_check' && outcome === 'running')
  )
}
