/*
 * These tests run merge on small local states and pulled pages, and check the resulting state, the
 * accepted actions and the diagnostic codes. Nearly all of the work goes through one helper, which
 * builds both sides, merges them with a new clock and hands back what the assertions need. The
 * cases go from folder fields and tombstones through conversation fields to the effects of a
 * deletion on bodies and filed questions, and end with the rules for bodies. The sample records
 * are constants shared between cases, so no case may change them.
 */
import { expect, test } from 'vitest'
import { at, batch, body, conversation, folder, MAC, stateOf } from '../../../test/support/cloud/sync-records'
import { HybridClock } from '../../shared/stamps'
import { merge } from './merge'
import { type RecordBatch, tombstoneConversation, tombstoneFolder } from './state'

/**
 * The value of `owned` is the answer for every question in the run.
 */
function merged(local: Partial<RecordBatch>, page: Partial<RecordBatch>, owned = false) {
  const before = stateOf(local)
  const clock = new HybridClock(MAC)
  const { state, report } = merge(before, batch(page), { clock, nowMs: 1, isOwnedLocally: () => owned })
  // The state is built a second time from the same input, so a merge that altered the state it was
  // given would fail in every case.
  expect(before).toEqual(stateOf(local))
  const actions = report.accepted.map(({ kind, id, action }) => `${kind} ${id} ${action}`)
  return { state, actions, codes: report.diagnostics.map(({ code }) => code), clock }
}

const live = folder('f')
const dead = (ms: number) => tombstoneFolder(live, at(ms))
const renamed = (ms: number) => folder('f', { name: 'Bills', nameStamp: at(ms) })

// The columns are title, local copy, pulled copy, expected folder and actions. The stamp of 10
// loses and 11 wins, which pins the comparison as strict. A later deletion of a folder already
// deleted counts as 'updated', not 'tombstoned'. In the last row 2e9 is clamped to 1e9, and the
// pulled creation time of 6 does not replace the earlier one.
test.each([
  ['an equal stamp never wins', live, renamed(10), live, []],
  ['a later stamp wins', live, renamed(11), renamed(11), ['updated']],
  ['an old deletion beats a newer name', renamed(99), dead(1), dead(1), ['tombstoned']],
  ['nothing revives a tombstone', dead(1), renamed(99), dead(1), []],
  ['the later of two deletions stands', dead(1), dead(2), dead(2), ['updated']],
  ['the earlier of two deletions does not', dead(2), dead(1), dead(2), []],
  [
    'the order is clamped and the earlier creation kept',
    live,
    folder('f', { sortOrder: 2e9, sortOrderStamp: at(11), createdAtMs: 6 }),
    folder('f', { sortOrder: 1e9, sortOrderStamp: at(11) }),
    ['updated'],
  ],
])('folders: %s', (_, local, remote, expected, actions) => {
  const result = merged({ folders: [local] }, { folders: [remote] })
  expect(result.state.folders.get('f')).toEqual(expected)
  expect(result.actions).toEqual(actions.map((action) => `folder f ${action}`))
})

test('each field of a conversation goes to its own later stamp, from either side alike', () => {
  // Filing is stamped later on one side and naming on the other, so neither copy wins whole.
  // createdAtMs has no stamp of its own: the smaller time is taken.
  const filing = { folderId: 'f', folderIdStamp: at(30, MAC), updatedAt: 9, updatedAtStamp: at(30, MAC) }
  const naming = { title: 'How?', titleStamp: at(20), shortTitle: 'Mine', shortTitleStamp: at(20) }
  const flag = { shortTitleUserSet: true, shortTitleUserSetStamp: at(20), createdAtMs: 2 }
  const ours = { conversations: [conversation('q', filing)] }
  const theirs = { conversations: [conversation('q', { ...naming, ...flag })] }
  const both = conversation('q', { ...filing, ...naming, ...flag })
  expect(merged(ours, theirs).state.conversations.get('q')).toEqual(both)
  // With the sides swapped the result must be the same, or two devices that pull each other's
  // copies would never agree.
  expect(merged(theirs, ours).state.conversations.get('q')).toEqual(both)
})

test('a deletion takes the body with it and refuses one of the same page', () => {
  // The code 'conversationDeleted' can appear only if the page's conversations are merged before
  // its bodies, since decideBody looks for the tombstone in the state.
  const { state, actions, codes } = merged(
    { conversations: [conversation('q')], bodies: [body('q')] },
    { conversations: [conversation('q', { deleted: true, deletedStamp: at(1) })], bodies: [body('q', 2)] },
  )
  expect(state).toEqual(stateOf({ conversations: [tombstoneConversation(conversation('q'), at(1))] }))
  expect([actions, codes]).toEqual([['conversation q tombstoned'], ['conversationDeleted']])
})

test('a deleted folder releases its questions with one stamp, later than all that was seen', () => {
  const filed = (id: string, folderId: string, ms: number) =>
    conversation(id, { folderId, folderIdStamp: at(ms) })
  // 'old' is filed only here and 'new' only in the page, so the release has to cover both. The
  // stamp of 900 is far above the deletion's 20: a release stamped near 20 would lose to the old
  // filing on another device.
  const { state, clock } = merged(
    { folders: [live], conversations: [filed('old', 'f', 900), filed('other', 'unknown', 1)] },
    { folders: [dead(20)], conversations: [filed('new', 'f', 50)] },
  )
  expect(clock.last.isAfter(at(900))).toBe(true)
  // A folder that is merely unknown is not a deleted one, so the question keeps its folderId.
  expect(state.conversations.get('other')?.folderId).toBe('unknown')
  for (const id of ['old', 'new']) {
    expect(state.conversations.get(id)).toMatchObject({ folderId: null, folderIdStamp: clock.last })
  }
})

const stored = body('q', 4)
const divergent = body('q', 4, { title: 'other' })
/**
 * The spread comes last, so `run: 0` only moves that member to the front and the stored value
 * replaces the 0. The text differs, but its projection must not.
 */
const reordered = {
  ...stored,
  viewJSON: JSON.stringify({ run: 0, spend: 1, ...JSON.parse(stored.viewJSON) }),
}

// The columns are pulled bodies, ownership, the body expected afterwards and the codes. Two equal
// copies of revision 5 count as one, while revisions 5 and 6 together are both refused, each with
// its own code. The last row has a higher revision, yet is refused, because the gate comes before
// the comparison of revisions.
test.each([
  [[body('q', 3)], false, stored, ['staleRevision']],
  [[body('q', 5), body('q', 5)], false, body('q', 5), []],
  [[body('q', 5)], true, body('q', 5), ['remoteHigherRevisionOnOwned']],
  [[body('q', 5), body('q', 6)], false, stored, ['multipleBodies', 'multipleBodies']],
  [[reordered], false, stored, []],
  [[divergent], true, stored, ['sameRevisionDivergentKeptLocal']],
  [[divergent], false, divergent, ['sameRevisionDivergentOverwritten']],
  [[{ ...body('q', 5), viewJSON: '[' }], false, stored, ['unparseable']],
])('bodies merge whole, by revision and owner (%#)', (bodies, owned, expected, codes) => {
  const result = merged({ bodies: [stored] }, { bodies }, owned)
  expect([result.state.bodies.get('q'), result.codes]).toEqual([expected, codes])
})
