/*
 * Tests the path of a record to its wire form and back: the canonical JSON, the order of the
 * fields, the reasons for refusing a record, and the gate and size limits of a body. Three sound
 * records are built once by the writers themselves, and most failing cases are copies with a field
 * or two replaced, so a refusal points to that change. The screen for inbound records is run with
 * the time 0, so the milliseconds in a stamp are also its distance into the future.
 */
import { expect, test } from 'vitest'
import { body, conversation, folder, PHONE } from '../../../test/support/cloud/sync-records'
import { Stamp } from '../../shared/stamps'
import type { CloudRecord } from '../protocol/cloud-record'
import { acceptBody } from './body-gates'
import { bodyCostOf, bodyToRecord } from './body-size'
import { canonicalStringify } from './canonical-json'
import { validateInboundRecord } from './inbound-rules'
import { conversationToRecord, folderFromWire, folderToRecord, recordFromCloud } from './wire'

const TEN = `0000000000010-00000-${PHONE}`
const ZERO = '0000000000000-00000-'

const FOLDER = folderToRecord(folder('f'))
const CONVERSATION = conversationToRecord(conversation('q'))
const BODY = bodyToRecord(body('q'))

/**
 * Copies both the record and its fields, so the shared constants stay intact for the next case. A
 * field set to undefined keeps its key but reads like a missing one.
 */
const changed = (record: CloudRecord, fields: object) => ({
  ...record,
  fields: { ...record.fields, ...fields },
})

test('canonical JSON sorts by code units, also keys that look like numbers', () => {
  // JSON.parse makes `__proto__` an ordinary own key, which the spread then copies. Written
  // directly in the literal it would address the prototype, and the key would not be there to
  // sort.
  const value = {
    ...JSON.parse('{"__proto__":1}'),
    b: [undefined, -0, 1e21, Number.NaN, { z: 1, y: undefined }],
    a: '"\\\n\u001f\u007f\ud800é',
    B: null,
    9: 1,
    10: 1,
    '\ufb33': 1,
    '😀': 1,
  }
  // JSON.stringify alone would put 9 before 10, because it lists integer keys by value. The emoji
  // starts with the code unit d83d and so precedes fb33, although its code point is the higher
  // one.
  expect(canonicalStringify(value)).toBe(
    '{"10":1,"9":1,"B":null,"__proto__":1,"a":"\\"\\\\\\n\\u001f\u007f\\ud800é",' +
      '"b":[null,0,1e+21,null,{"z":1}],"😀":1,"\ufb33":1}',
  )
})

test('the wire forms have their fields in the fixed order, and read back', () => {
  const filed = conversation('q', { folderId: 'f' })
  // Compared as text, because an equality of objects would ignore the order of the keys.
  expect(JSON.stringify(FOLDER)).toBe(
    '{"recordType":"Folder","recordName":"f","fields":{"schemaVersion":1,"id":"f","name":"Taxes",' +
      `"nameStamp":"${TEN}","sortOrder":1,"sortOrderStamp":"${TEN}","deleted":false,"deletedStamp":"${ZERO}",` +
      '"createdAtMs":5}}',
  )
  expect(Object.keys(conversationToRecord(filed).fields).join(' ')).toBe(
    'schemaVersion id createdAtMs title titleStamp shortTitle shortTitleStamp shortTitleUserSet ' +
      'shortTitleUserSetStamp folderId folderIdStamp updatedAtMs updatedAtStamp deleted deletedStamp',
  )
  expect(Object.keys(BODY.fields).join(' ')).toBe('schemaVersion conversationId questionId revision viewJSON')
  expect(BODY.recordName).toBe('q#q')

  // With an id of null the record name stands in for it, so the folder reads back whole.
  expect(recordFromCloud(changed(FOLDER, { id: null }))).toMatchObject({ folder: folder('f') })
  expect(recordFromCloud(conversationToRecord(filed))).toMatchObject({ conversation: filed })
  expect(recordFromCloud(BODY)).toMatchObject({ body: body('q') })
  // A missing revision does not make the record malformed. It reads as NaN, which the body gate
  // refuses further down as invalidRevision.
  const { revision: _, ...unnumbered } = BODY.fields
  expect(recordFromCloud({ ...BODY, fields: unnumbered })).toMatchObject({ body: { revision: Number.NaN } })
})

test('what is absent is neither written nor missed', () => {
  const { createdAtMs: _, ...undated } = conversation('q')
  const record = conversationToRecord(undated)
  expect(Object.keys(record.fields)).not.toContain('createdAtMs')
  expect(Object.keys(record.fields)).not.toContain('folderId')
  // The strict comparison also fails on a key that is present with the value undefined, so it
  // proves that createdAtMs is left out.
  expect(recordFromCloud(record)).toStrictEqual({ ok: true, kind: 'Conversation', conversation: undated })
  // Without a creation date the later of the two stamps counts: the name stamp is zero and the
  // sort order stamp has 10 ms, which gives 10.
  expect(folderFromWire({ id: 'f', name: 'Taxes', sortOrder: 1, sortOrderStamp: TEN })).toEqual(
    folder('f', { nameStamp: Stamp.zero, createdAtMs: 10 }),
  )
})

// The name "constructor" is inherited by every object, so a lookup that did not ask for own keys
// would accept it as a record type. 2 ** 53 is the first whole number beyond the safe integers.
test.each([
  [{ ...FOLDER, recordType: 'constructor' }, 'unknownRecordType'],
  [changed(FOLDER, { schemaVersion: 2 }), 'unsupportedSchemaVersion'],
  [changed(FOLDER, { schemaVersion: '1' }), 'malformedRecord'],
  [changed(FOLDER, { id: 'other' }), 'malformedRecord'],
  [changed(FOLDER, { sortOrder: 2 ** 53 }), 'malformedRecord'],
  [changed(FOLDER, { nameStamp: 'soon' }), 'malformedRecord'],
  [changed(CONVERSATION, { shortTitleUserSet: undefined }), 'malformedRecord'],
  [changed(BODY, { questionId: 'other' }), 'malformedRecord'],
  [{ ...BODY, recordName: 'q#other' }, 'malformedRecord'],
])('an unreadable record is refused with its reason (%#)', (record, reason) => {
  expect(recordFromCloud(record)).toEqual({ ok: false, reason })
})

// Two days are 172,800,000 ms, so the stamp at 172800001 is one too far ahead. The record with
// both a NUL title and a bad stamp shows that stamps are judged first. The view nested 50,000 deep
// hides an escaped NUL in a key, which a recursive walk might not reach before the call stack ran
// out.
test.each([
  [changed(FOLDER, { nameStamp: `123-00000-${PHONE}` }), 'stampMsDigits', 'nameStamp'],
  [changed(FOLDER, { deletedStamp: `0000000000010-0-${PHONE}` }), 'stampUnparseable', 'deletedStamp'],
  [changed(FOLDER, { nameStamp: TEN.toUpperCase() }), 'stampDevice', 'nameStamp'],
  [changed(FOLDER, { nameStamp: `0000172800001-00000-${PHONE}` }), 'stampFuture', 'nameStamp'],
  [changed(CONVERSATION, { title: '\0', updatedAtStamp: 7 }), 'stampUnparseable', 'updatedAtStamp'],
  [changed(CONVERSATION, { title: '\0' }), 'nulCharacter', 'title'],
  [
    changed(BODY, { viewJSON: `${'['.repeat(50_000)}{"\\u0000":1}${']'.repeat(50_000)}` }),
    'nulCharacter',
    'viewJSON',
  ],
  [{ ...BODY, recordName: 'q' }, 'recordNameMismatch', 'conversationId'],
  [changed(CONVERSATION, { updatedAtMs: -1 }), 'timeNegative', 'updatedAtMs'],
])('a hostile record fails the screen (%#)', (record, reason, field) => {
  expect(validateInboundRecord(record, 0)).toEqual({
    ok: false,
    reason,
    detail: expect.stringMatching(`^${field}: `),
  })
})

test('a stamp just two days ahead, and a text that only mentions the NUL escape, pass the screen', () => {
  expect(validateInboundRecord(changed(FOLDER, { nameStamp: `0000172800000-00000-${PHONE}` }), 0).ok).toBe(
    true,
  )
  // The title is a backslash followed by u0000. JSON doubles the backslash, so a plain search for
  // the escape finds a match, and only parsing the view shows that no NUL is there.
  expect(validateInboundRecord(bodyToRecord(body('q', 1, { title: '\\u0000' })), 0).ok).toBe(true)
})

// The first view is also running, yet the reason is its format: the format is checked before the
// status of the run.
test.each([
  [{ persistFormat: 2, run: { status: 'running' } }, 1, 'missingPersistFormat'],
  [{ eventSeq: -1 }, 1, 'invalidEventSeq'],
  [{ eventSeqEpoch: 'ABCDEF012345' }, 1, 'invalidEventSeqEpoch'],
  [{}, Number.NaN, 'invalidRevision'],
  [{ run: null }, 1, 'missingRunStatus'],
  [{ run: { status: 'running' } }, 1, 'runningNotAccepted'],
])('the body gate refuses %j at revision %d', (view, revision, reason) => {
  expect(acceptBody(body('q', 1, view).viewJSON, revision)).toEqual({ ok: false, reason })
})

test('a body is projected on its way out, and held to both limits', () => {
  const leaky = body('q', 1, { title: 'On Plan.docx', materials: [{ fileName: 'Plan.docx' }] })
  expect(bodyToRecord(leaky).fields.viewJSON).not.toContain('Plan.docx')

  const titled = (title: string) => body('q', 1, { title })
  // Each added x costs one byte, so a title of this length fills the view to exactly 716,800
  // bytes, and one more gives 716,801.
  const room = 716_800 - titled('').viewJSON.length
  expect(bodyToRecord(titled('x'.repeat(room))).recordName).toBe('q#q')
  expect(() => bodyToRecord(titled('x'.repeat(room + 1)))).toThrow(
    '716801 bytes is above the limit of 716800',
  )
  // A quote takes two bytes in the view, 600,000 in all, which is within the first limit. Escaped
  // again inside the record it takes four, 1,200,000 in all, which breaks the second.
  expect(() => bodyToRecord(titled('"'.repeat(300_000)))).toThrow('above the limit of 1048398')

  // With 101 nested arrays the projection fails. The writer throws then, while the cost is null.
  const deep = body('q', 1, { seats: JSON.parse(`${'['.repeat(101)}${']'.repeat(101)}`) })
  expect(() => bodyToRecord(deep)).toThrow('the view could not be projected')
  expect(bodyCostOf(deep)).toBeNull()
})
