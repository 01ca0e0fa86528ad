/*
 * Checks both directions of the folder exchange as pure plans, without a host or an engine: what
 * the folder file sends out, what the cloud's records become on the way in, and how a folder name
 * is cleaned. The cases share one cloud folder and one conversation and vary single fields. What
 * decides most of them is a stamp's device, HERE for the folder file and THERE for another, and
 * its time.
 */
import { describe, expect, test } from 'vitest'
import type { FolderRecord, FolderSyncSnapshot } from '../../../shared/folder-sync'
import { Stamp } from '../../../shared/stamps'
import { type Conversation, type Folder, tombstoneConversation, tombstoneFolder } from '../../records/state'
import { conversationFromWire } from '../../records/wire'
import { normalizeFolderName } from './folder-fields'
import { planFolders } from './inbound-batch'
import { planFolderOutbound } from './outbound-plan'

/**
 * Takes a single digit: 3 gives 33333333-0000-4000-8000-000000000000. The shape matters, since the
 * inbound plan drops folders whose id is not a lower-case UUID.
 */
const uuid = (digit: number) => `${String(digit).repeat(8)}-0000-4000-8000-000000000000`
const [HERE, THERE, FOLDER, QUESTION] = [uuid(1), uuid(2), uuid(3), uuid(4)]
const NOW = 1000
const HOUR = 3_600_000
const own = (ms: number) => new Stamp(ms, 0, HERE)
const theirs = (ms: number) => new Stamp(ms, 0, THERE)

/**
 * Its stamps at 10 lie between the 5 that a row has by default and the 20 of a rename, so an
 * untouched row loses to it and a renamed one wins.
 */
const IN_CLOUD: Folder = {
  id: FOLDER,
  name: 'Old',
  nameStamp: theirs(10),
  sortOrder: 5,
  sortOrderStamp: theirs(10),
  deleted: false,
  deletedStamp: Stamp.zero,
  createdAtMs: 1,
}

/**
 * Read through the wire format, which here names no folder, so the filing stays unwritten unless a
 * case sets it.
 */
function conversation(change: Partial<Conversation> = {}): Conversation {
  const wire = { id: QUESTION, title: 'Q', shortTitle: 'Q', shortTitleUserSet: false, updatedAtMs: 1 }
  const read = conversationFromWire(wire)
  if (read === null) throw new Error('the fixture does not read')
  return { ...read, ...change }
}

describe('what goes out', () => {
  function plan(
    change: Partial<FolderRecord>,
    known: Folder[],
    assignments: FolderSyncSnapshot['assignments'] = {},
  ) {
    // All four stamps are the file's own, so against an empty cloud the unchanged row counts as a
    // new folder and goes out.
    const old = own(5).encode()
    const stamps = { nameStamp: old, sortOrderStamp: old, summaryStamp: old, deletedStamp: old }
    const row = {
      id: FOLDER,
      name: 'New',
      sortOrder: 0,
      summary: '',
      createdAtMs: 1,
      deleted: false,
      ...stamps,
    }
    const cloud = {
      folders: new Map(known.map((folder) => [folder.id, folder])),
      conversations: new Map([[QUESTION, conversation()]]),
      bodies: new Map(),
    }
    return planFolderOutbound({ deviceId: HERE, folders: [{ ...row, ...change }], assignments }, cloud, NOW)
  }
  const renamedAt = (stamp: Stamp) => ({ nameStamp: stamp.encode() })
  // The stamp 6 is older than the cloud's 10 on purpose: a deletion is not compared with the
  // cloud's stamps.
  const DELETED = { deleted: true, deletedStamp: own(6).encode() }

  // Each row holds the title, the change to the file's row, the cloud's folders, the folders
  // expected to go out and the expected held counts. For the name two days ahead, the limit is
  // 1,000 + 47 hours = 169,201,000 ms and the stamp is 172,801,000.
  test.for<[string, Partial<FolderRecord>, Folder[], Folder[], object?]>([
    ['a later own name', renamedAt(own(20)), [IN_CLOUD], [{ ...IN_CLOUD, name: 'New', nameStamp: own(20) }]],
    ['a name from the cloud', renamedAt(theirs(20)), [IN_CLOUD], []],
    ['a name of a folder deleted there', renamedAt(own(20)), [tombstoneFolder(IN_CLOUD, theirs(11))], []],
    ['a deletion, however old', DELETED, [IN_CLOUD], [tombstoneFolder(IN_CLOUD, own(6))]],
    ['a deletion of what the cloud never saw', DELETED, [], []],
    ['a name two days ahead', renamedAt(own(NOW + 48 * HOUR)), [IN_CLOUD], [], { future: 1 }],
    ['a name with a NUL', { name: 'a\0b' }, [], [], { badName: 1 }],
    ['a broken stamp', { nameStamp: 'broken' }, [], [], { badStamp: 1 }],
  ])('%s', ([, change, known, folders, held = {}]) => {
    // Only the counts that a case lists are compared, but the folders must match in number too, so
    // an empty list means that nothing goes out.
    expect(plan(change, known)).toMatchObject({ folders, held })
  })

  test('a filing goes with a new folder, and waits without a live folder or a conversation', () => {
    const filing = { folderId: FOLDER, folderIdStamp: own(20).encode() }
    const assignments = { [QUESTION]: filing, [uuid(5)]: filing }
    // The new folder becomes a valid target within the same plan, so its filing need not wait for
    // another run.
    expect(plan({}, [], assignments)).toMatchObject({
      conversations: [{ id: QUESTION, folderId: FOLDER, folderIdStamp: own(20) }],
      held: { noConversation: 1, target: 0 },
    })
    // The deletion takes the folder off the live ones. The count is 1 and not 2 because the filing
    // without a conversation is turned away before its target is looked at.
    expect(plan(DELETED, [IN_CLOUD], assignments)).toMatchObject({ conversations: [], held: { target: 1 } })
  })
})

describe('what comes in', () => {
  test('tombstones come first; what is left out still raises the latest stamp', () => {
    const folders = [
      IN_CLOUD,
      { ...IN_CLOUD, id: uuid(5), sortOrder: 1 },
      { ...IN_CLOUD, id: uuid(6), name: ' \n' },
      { ...IN_CLOUD, id: 'no uuid' },
      tombstoneFolder({ ...IN_CLOUD, id: uuid(7) }, theirs(11)),
    ]
    const filed = { folderId: FOLDER, folderIdStamp: theirs(12) }
    const conversations = [
      conversation(filed),
      conversation({ id: uuid(5) }),
      conversation({ ...filed, id: uuid(6) }),
      tombstoneConversation(conversation({ id: uuid(7) }), theirs(99)),
    ]
    // The blank name and the malformed id are dropped, and sort order 1 precedes 5. Of the
    // filings, one was never written, one belongs to a question not stored here and one to a
    // deleted conversation, whose stamp at 99 is nevertheless the latest.
    expect(planFolders(folders, conversations, (id) => id !== uuid(6))).toMatchObject({
      folders: [{ id: uuid(7) }, { id: uuid(5) }, { id: FOLDER, deletedStamp: null }],
      filings: [{ questionId: QUESTION, folderId: FOLDER }],
      maxStamp: theirs(99).encode(),
    })
  })

  // The 85 emoji are 170 UTF-16 units, cut to 80 whole characters without splitting a pair. In the
  // third case the cut falls just after the space, which is then trimmed, leaving 79.
  test.for([
    ['\u3000a\nb\u0085\ufeff', 'a b'],
    ['😀'.repeat(85), '😀'.repeat(80)],
    [`${'a'.repeat(79)} bc`, 'a'.repeat(79)],
    ['\ud800', '\ufffd'],
    [' \t\u2028', null],
  ] as const)('the folder name %j', ([text, name]) => {
    expect(normalizeFolderName(text)).toBe(name)
  })
})
