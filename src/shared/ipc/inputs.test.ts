/*
 * Holds the request schemas to tables of inputs. `accepted` has one passing input for each channel
 * and is used three ways: as it stands, with a surplus key, and with single fields replaced.
 * `refused` lists inputs that must throw, and the table of messages also fixes the wording and
 * path of an issue. A new channel needs a row in `accepted`, or the type check fails.
 */
import { describe, expect, test } from 'vitest'
import { IPC_INVOKE_CHANNELS, type IpcInvokeChannel } from './channels'
import { ipcInvokeSchemas, parseInput } from './inputs'

/**
 * Lower case matters: a row of `refused` puts this id in upper case and expects
 * `chat.folderDelete` to turn it down.
 */
const ID = '0123abcd-0123-4abc-8abc-0123456789ab'
const QUESTION = 'Q'.repeat(128)
const MATERIAL = { path: '/a.pdf' }
/**
 * Leaves out the optional `effort`, so that a row can spread the seat and add one field, good or
 * bad. The model has no blanks around it, so trimming leaves it equal.
 */
const seat = (vendor: string) => ({ vendor, access: 'api', engine: 'direct', model: 'm' })
const pair = (a: string, b: string) => ({ A: seat(a), B: seat(b) })

// Comparing the sorted names works both ways: a channel without a schema fails, and so does a
// schema under a name that is no channel.
test('every request channel has a schema that refuses a key it does not name', () => {
  const channels = Object.values(IPC_INVOKE_CHANNELS)
  expect(Object.keys(ipcInvokeSchemas).sort()).toEqual([...channels].sort())
  for (const channel of channels) {
    // The same input without `surprise` passes in the next test, so the surplus key is the only
    // cause of the refusal. `accepted` is declared further down, which works because it is read
    // only when the test runs.
    const result = ipcInvokeSchemas[channel].safeParse({ ...accepted[channel], surprise: 1 })
    expect(result.success, channel).toBe(false)
  }
})

/** An input of each channel that passes, at the edge of what is allowed where there is one. */
const accepted: Record<IpcInvokeChannel, Record<string, unknown>> = {
  'attachments.pick': { kind: 'image', previewSizes: true },
  'settings.get': { key: 'appearance' },
  'settings.set': { key: 'defaultInterjectionMode', value: 42 },
  'settings.patch': { key: 'appearance', patch: { fontSize: 12.5 } },
  'credentials.status': {},
  'credentials.set': { provider: 'minimax', value: '12345678' },
  'credentials.clear': { provider: 'openai' },
  'system.identity': {},
  'app.relaunch': {},
  'shell.open': { url: 'https://example.org/a?b=c#d' },
  'modelCatalog.state': {},
  'modelCatalog.check': {},
  'modelCatalog.acknowledge': {},
  'chat.list': {},
  'chat.listPage': { limit: 500, before: { updatedAt: 1.5, id: QUESTION } },
  'chat.get': { questionId: QUESTION },
  'chat.ask': { text: 'x'.repeat(20_000), tier: 'single', materials: Array(15).fill(MATERIAL) },
  'chat.interject': { questionId: QUESTION, text: 'more', mode: 'hard', materials: [] },
  'chat.interruptNow': { questionId: QUESTION },
  'chat.switchSeat': { questionId: QUESTION, slot: 'B', seat: { ...seat('minimax'), effort: ' high ' } },
  'chat.stop': { questionId: QUESTION },
  'chat.continueCheck': { questionId: QUESTION },
  'chat.wrapUp': { questionId: QUESTION },
  'chat.folderList': {},
  'chat.folderCreate': { name: '😀'.repeat(80) },
  'chat.folderRename': { folderId: ID, name: 'Tax' },
  'chat.folderDelete': { folderId: ID },
  'chat.folderMove': { questionIds: Array(1_000).fill('-'.repeat(36)), folderId: null },
  'chat.folderSetCollapsed': { folderId: ID, collapsed: false },
  'chat.delete': { questionId: QUESTION },
  'chat.seats': {},
  'chat.prepareMaterials': { materials: [{ path: 'p'.repeat(4_000) }] },
  'chat.answerImages': { questionId: QUESTION, questionVersion: 10_000 },
  'perf.mark': { name: 'renderer.dom_ready', at: 0.5 },
  'consent.accept': { provider: 'moonshot', copyVersion: '3', epoch: 0 },
  'consent.revoke': { provider: 'moonshot' },
  'consent.status': { takePending: true },
  'data.clearAll': {},
  'data.exportAll': {},
  'sync.acceptAccount': {},
  'sync.setEnabled': { enabled: true },
  'sync.status': {},
  'sync.syncNow': {},
}

// Unchanged also means not trimmed where blanks are kept: the `effort` of `chat.switchSeat` goes
// in as ' high ' and must come out with both blanks.
test.each(Object.values(IPC_INVOKE_CHANNELS))('%s takes its input unchanged', (channel) => {
  expect(parseInput(channel, accepted[channel])).toEqual(accepted[channel])
})

test('text that is sent or stored arrives trimmed, and its bounds count after that', () => {
  // The raw text has 20,002 characters and would be too long if it were measured before the blank
  // and the line break are cut off.
  const text = ` ${'x'.repeat(20_000)}\n`
  expect(parseInput('chat.ask', { text, tier: 'quick', userFacts: [' a '] })).toEqual({
    text: text.trim(),
    tier: 'quick',
    userFacts: ['a'],
  })
  // Eight characters are left after trimming. The row ' 1234567 ' in `refused` is nine characters
  // long as sent but seven when trimmed, and so too short.
  expect(parseInput('credentials.set', { provider: 'openai', value: ' 12345678 ' }).value).toBe('12345678')
  expect(parseInput('chat.folderCreate', { name: ' Tax ' }).name).toBe('Tax')
  // Trimming reaches into the value of a setting too: the model ' m ' is stored as 'm'.
  const single = { key: 'chatSingleSeat', value: { ...seat('openai'), model: ' m ' } }
  expect(parseInput('settings.set', single).value).toEqual(seat('openai'))
})

/**
 * Many rows lie one step beyond a row of `accepted`: a limit of 501 against 500, 16 materials
 * against 15, a font size of 12.25 against 12.5. A folder name of 80 emoji passes and one of 81
 * does not, so an emoji counts as one there, although it takes two UTF-16 units. `chat.folderMove`
 * must name its `folderId` even when it is null; leaving it out is refused. `constructor` stands
 * for names that every plain object inherits, which a careless lookup would find.
 */
const refused: [IpcInvokeChannel, unknown][] = [
  ['chat.get', { questionId: '' }],
  ['chat.listPage', { limit: 501 }],
  ['chat.ask', { text: ' \n ', tier: 'quick' }],
  ['chat.ask', { text: 'x'.repeat(20_001), tier: 'quick' }],
  ['chat.ask', { text: 'x', tier: 'quick', materials: Array(16).fill(MATERIAL) }],
  ['chat.prepareMaterials', {}],
  ['chat.prepareMaterials', { materials: [{ path: 'p'.repeat(4_001) }] }],
  ['chat.switchSeat', { questionId: 'q', slot: 'A', seat: { ...seat('openai'), credentialRef: 'openai' } }],
  ['chat.answerImages', { questionId: 'q', questionVersion: 0 }],
  ['chat.answerImages', { questionId: 'q', questionVersion: 1.5 }],
  ['chat.folderCreate', { name: '😀'.repeat(81) }],
  ['chat.folderMove', { questionIds: [ID] }],
  ['chat.folderMove', { questionIds: Array(1_001).fill(ID), folderId: null }],
  ['chat.folderMove', { questionIds: ['question-1'], folderId: null }],
  ['chat.folderDelete', { folderId: ID.toUpperCase() }],
  ['credentials.set', { provider: 'openai', value: ' 1234567 ' }],
  ['credentials.clear', { provider: 'constructor' }],
  ['settings.set', { key: 'defaultInterjectionMode' }],
  ['settings.patch', { key: 'appearance', patch: { fontSize: 12.25 } }],
  ['settings.patch', { key: 'appearance', patch: { fontSize: 17 } }],
  ['settings.patch', { key: 'appearance', patch: { needsYou: true } }],
]

// Any error will do here; the wording is checked in the next block.
test.each(refused)('%s refuses %j', (channel, input) => {
  expect(() => parseInput(channel, input)).toThrow()
})

const READ_ONLY = 'this settings key is not writable in this edition'

describe('a refusal is a JSON list of issues that says what is wrong and where', () => {
  // Each row gives the channel, the input, the message and the path of the issue, counted from the
  // root of the input. In the `chatSeats` row the quick pair is fine and the deep pair has openai
  // twice, so the path leads to the vendor of seat B in `deep`. A patch whose one key is undefined
  // counts as empty.
  const cases: [IpcInvokeChannel, unknown, string, string[]][] = [
    ['chat.folderCreate', { name: ' ' }, 'folder name: 1..80 characters', ['name']],
    ['settings.get', { key: 'syncEnabled' }, 'this settings key is not readable in this edition', ['key']],
    ['settings.get', { key: 'constructor' }, 'this settings key is not readable in this edition', ['key']],
    ['settings.set', { key: 'experimentalVendors', value: true }, READ_ONLY, ['key']],
    ['settings.set', { key: 'constructor', value: true }, READ_ONLY, ['key']],
    ['settings.set', { key: 'profile', value: { fullName: 1 } }, READ_ONLY, ['key']],
    ['settings.set', { key: 'chatWebSources', value: 'yes' }, 'chatWebSources must be boolean', ['value']],
    [
      'settings.set',
      { key: 'apiSpendCapUsd', value: 1_000.5 },
      'apiSpendCapUsd must be a number between 0 and 1000',
      ['value'],
    ],
    [
      'settings.set',
      { key: 'apiSpendCapUsdByVendor', value: { openai: 5, constructor: 5 } },
      'apiSpendCapUsdByVendor must map seat vendors to numbers between 0 and 1000',
      ['value'],
    ],
    [
      'settings.set',
      { key: 'chatSeats', value: { quick: pair('openai', 'anthropic'), deep: pair('openai', 'openai') } },
      'SEAT_VENDOR_DUPLICATE: both Chat seats use openai',
      ['value', 'deep', 'B', 'vendor'],
    ],
    ['settings.patch', { key: 'appearance', patch: {} }, 'settings patch must not be empty', ['patch']],
    [
      'settings.patch',
      { key: 'appearance', patch: { theme: undefined } },
      'settings patch must not be empty',
      ['patch'],
    ],
    ['shell.open', { url: 'file:///etc/passwd' }, 'Only http(s) URLs may be opened externally', ['url']],
    ['shell.open', { url: 'example.org' }, 'Only http(s) URLs may be opened externally', ['url']],
  ]

  test.each(cases)('%s %j', (channel, input, message, path) => {
    // An input that is wrongly let through leaves no list of issues here, so the parsing below
    // fails the test.
    let failure = ''
    try {
      parseInput(channel, input)
    } catch (error) {
      if (error instanceof Error) failure = error.message
    }
    // Looks for one matching issue, so others may stand beside it and it may carry more fields
    // than these two.
    expect(JSON.parse(failure)).toContainEqual(expect.objectContaining({ message, path }))
  })
})

// The emoji takes two units, so 10,000 of them fill the 20,000 of a message exactly and one more
// makes 20,002. Four of them make the eight units that a key needs at least.
test('texts are measured in UTF-16 units', () => {
  // Replaces single fields of the accepted input, so that only the replaced text can decide the
  // result.
  const passes = (channel: IpcInvokeChannel, more: object) =>
    ipcInvokeSchemas[channel].safeParse({ ...accepted[channel], ...more }).success
  expect(passes('chat.ask', { text: ` ${'😀'.repeat(10_000)} ` })).toBe(true)
  expect(passes('chat.ask', { text: '😀'.repeat(10_001) })).toBe(false)
  expect(passes('credentials.set', { value: '😀'.repeat(4) })).toBe(true)
})
