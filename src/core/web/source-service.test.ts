/*
 * Exercises the web source service from end to end through its public port, against sites that the
 * test serves and a real temporary folder. A test serves pages, asks for them through
 * `fetchSource`, and then compares the answers with the register on disk and with the requests the
 * sites saw. The sites, the service and the folder are renewed before each test. Some tests
 * replace the service halfway, because a second one over the same folder knows only what was
 * written there. Records are numbered in the order in which they are registered, so the order of
 * the fetches decides the ids.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import os, { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { Gate } from '../../../test/support/gate'
import { sourceRecord } from '../../../test/support/questions/stand-in-sources'
import { articlePage, redirectTo, type StandInSites, startSites } from '../../../test/support/servers/sites'
import { waybackLookupUrl } from './alternates/archive'
import { systemFetchDeps } from './network/system-deps'
import { pdfSourceReader } from './pdf-source-reader'
import type { SourcePort, SourceQuestionRef } from './source-record'
import { createWebSources } from './source-service'

const SITE = 'https://news.example.com'
const textOf = (name: string) =>
  `Rents in ${name} rose by a tenth last year, and the council expects them to rise further still.`
/**
 * The part that the offline and the online case share; `connectTo` adds the address, in which
 * alone they differ.
 */
const LINK = { family: 'IPv4', netmask: '', mac: '', internal: false, cidr: null } as const
/**
 * The spaces around the claim id are there to be trimmed: the register is later expected to hold
 * `A1`.
 */
const JUDGEMENT = { claimId: ' A1 ', verdict: 'supports', judgedBy: 'B' } as const

let sites: StandInSites
let sources: SourcePort
let question: SourceQuestionRef
beforeEach(async () => {
  sites = await startSites()
  sources = createWebSources(sites.deps)
  const directory = mkdtempSync(join(tmpdir(), 'sources-'))
  // Without `perQuestion` the default limit of the service applies. Tests that count attempts pass
  // their own limit through `more`.
  question = { questionId: 'q1', version: 1, directory, webSourcesEnabled: true }
})
afterEach(async () => {
  await sites.close()
  // `force` accepts a folder that is already gone, as after the test that removes its question
  // itself.
  rmSync(question.directory, { recursive: true, force: true })
})

/** Serves a page of that name, and answers its address. */
function page(name: string, text = textOf(name)): string {
  sites.serve(`${SITE}/${name}`, articlePage({ title: name, paragraphs: [text] }))
  return `${SITE}/${name}`
}
const fetchSource = (address: string, more: Partial<SourceQuestionRef> = {}) =>
  sources.fetchSource(address, { ...question, ...more })
const file = (name = '') => join(question.directory, 'sources', name)
/**
 * Read anew at each call, so that an assertion sees what was written and not what the service
 * remembers.
 */
const onDisk = () => JSON.parse(readFileSync(file('registry.json'), 'utf8'))
/**
 * The service also asks for robots.txt, which would blur a count of the pages.
 */
const pageRequests = () => sites.requests.filter((address) => !address.endsWith('/robots.txt'))

/**
 * Has to run before the first fetch: without `recursive`, `mkdirSync` throws when the folder is
 * already there.
 */
function storeRegister(text: string): void {
  mkdirSync(file())
  writeFileSync(file('registry.json'), text)
}

test('what a page says of itself cannot turn round or break the line that shows it', async () => {
  // One direction mark stands in the title as a character and one as an entity, so a cleaning that
  // ran before entities are decoded would miss the second. The bell character becomes a space,
  // hence `Ab c`, and a date that consists of a mark alone counts as no date.
  const facts =
    '<title>A\u2067&#8238;b\u0007c</title><meta name=author content="\u202egro.aidepikiw.ne\u202c">'
  sites.serve(`${SITE}/forged`, { body: `${facts}<meta name=date content="\u200f"><p>${textOf('Oslo')}` })
  expect(await fetchSource(`${SITE}/forged`)).toMatchObject({
    title: 'Ab c',
    publisher: 'gro.aidepikiw.ne',
    publishedAt: null,
  })
})

test('pages are kept on disk, and a later run quotes from them without the network', async () => {
  const read = await fetchSource(page('Oslo'))
  const missing = await fetchSource(`${SITE}/missing`, { version: 2 })
  expect(read).toMatchObject({ sourceId: 'S1', snapshotPath: 'sources/S1.txt', registeredAtVersion: 1 })
  expect(onDisk()).toEqual({ version: 1, records: [read, missing] })
  expect(readdirSync(file())).toEqual(['S1.txt', 'registry.json'])
  expect(statSync(file('S1.txt')).mode & 0o777).toBe(0o600)

  sources = createWebSources(sites.deps)
  expect(await sources.sourceText(question, 'S1')).toBe(textOf('Oslo'))
  // The tracking parameter and the fragment are not part of the canonical address, so this is the
  // known page S1.
  expect(await fetchSource(`${SITE}/Oslo?utm_source=x#a`)).toEqual(read)
  expect(await fetchSource(`${SITE}/missing`)).toEqual(missing)
  expect(await sources.listSources(question)).toEqual([read])
  // One request for Oslo and one for the missing page, both made by the first service.
  expect(pageRequests()).toHaveLength(2)

  // A paraphrase is accepted for a fetched page without a look at its text, but S2 was not fetched
  // and so cannot back one. `../S1` does not have the form of an id and is turned down before the
  // register is asked.
  const statuses = await Promise.all([
    sources.locateQuote(question, 'S1', 'rose by a tenth'),
    sources.locateQuote(question, 'S1', 'ROSE by a tenth'),
    sources.locateQuote(question, 'S1', 'fell by a tenth'),
    sources.locateQuote(question, 'S1', 'went up', 'paraphrase'),
    sources.locateQuote(question, 'S2', 'went up', 'paraphrase'),
    sources.locateQuote(question, '../S1', 'rose by a tenth'),
  ])
  // `Rents in Oslo ` is 14 characters long, so the quote begins at index 14.
  expect(statuses[0]).toMatchObject({ sourceId: 'S1', snapshotSha256: read.snapshotSha256, start: 14 })
  expect(statuses.map(({ status }) => status)).toEqual([
    'verbatim',
    'verbatim_case_insensitive',
    'not_found',
    'paraphrase_declared',
    'source_unavailable',
    'source_unavailable',
  ])
})

/**
 * The text behind the link stays the same, so comparing its digest could not reveal the change:
 * the link itself has to be noticed.
 */
function linkInPlaceOf(path: string): void {
  const moved = join(question.directory, 'moved')
  renameSync(path, moved)
  symlinkSync(moved, path)
}

test('a quote is looked for in its own page only', async () => {
  for (const name of ['Oslo', 'Rome']) await fetchSource(page(name))
  const inRome = (quote: string) => sources.locateQuote(question, 'S2', quote)
  expect((await sources.locateQuote(question, 'S1', 'Rents in Oslo')).status).toBe('verbatim')
  expect((await inRome('Rents in Rome')).status).toBe('verbatim')
  expect((await inRome('Rents in Oslo')).status).toBe('not_found')
})

// Oslo and Rome are equally long, so the edited snapshot keeps its length and only its content
// gives it away.
test.each([
  ['edited', () => writeFileSync(file('S1.txt'), textOf('Rome'))],
  ['removed', () => rmSync(file('S1.txt'))],
  ['a link', () => linkInPlaceOf(file('S1.txt'))],
  ['in a linked folder', () => linkInPlaceOf(file())],
])('a snapshot that is %s is not quoted from', async (_, tamper) => {
  await fetchSource(page('Oslo'))
  tamper()
  expect(await sources.sourceText(question, 'S1')).toBeNull()
  expect((await sources.locateQuote(question, 'S1', 'rose by a tenth')).status).toBe('source_unavailable')
})

test('other addresses of a page become its aliases, eight at most, and each costs an attempt', async () => {
  sites.serve(`${SITE}/0`, redirectTo(page('Oslo')))
  const ids = [(await fetchSource(`${SITE}/0`)).sourceId]
  // With ten attempts, `/0` takes the first and copies 1 to 9 the others. Copies 1 to 8 fill the
  // alias list of S1, so copy 9 becomes S2 in spite of its equal text, and copy 10 is refused as
  // S3.
  for (let copy = 1; copy <= 10; copy += 1) {
    ids.push((await fetchSource(page(String(copy), textOf('Oslo')), { perQuestion: 10 })).sourceId)
  }
  expect(ids).toEqual([...Array(9).fill('S1'), 'S2', 'S3'])
  expect(onDisk().records).toMatchObject([
    { aliasUrls: { length: 8 } },
    { status: 'fetched' },
    { status: 'source_limit' },
  ])
})

test('a copy on another site does not pass for the page, and one in an archive does', async () => {
  const [copy, gone] = ['https://news.example.net/Oslo', `${SITE}/gone`]
  const served = articlePage({ title: 'Oslo', paragraphs: [textOf('Oslo')] })
  const archived = `web.archive.org/web/20240306080000id_/${gone}`
  const closest = { available: true, timestamp: '20240306080000' }
  sites.serve(copy, served)
  sites.serve(gone, { status: 502 })
  sites.serve(waybackLookupUrl(gone), { body: JSON.stringify({ archived_snapshots: { closest } }) })
  sites.serve(`https://${archived}`, served)

  const ids: string[] = []
  // The copy becomes S1 and the page S2, although their texts are equal. `gone` fails and is
  // registered as S3, but its archived text matches S2 on the same site, so S2 is the answer.
  for (const address of [copy, page('Oslo'), gone, copy]) ids.push((await fetchSource(address)).sourceId)
  expect(ids).toEqual(['S1', 'S2', 'S2', 'S1'])
  expect(onDisk().records).toMatchObject([
    { aliasUrls: [] },
    { finalUrl: `${SITE}/Oslo` },
    { status: 'http_error' },
  ])
})

test('fetches at the same time share a request for one page, and keep within the limit together', async () => {
  const addresses = [page('a'), `${SITE}/a#x`, page('b'), page('c'), page('d')]
  // The first page reserves two of the three attempts, one of them for an alternate, and `b` takes
  // the last. `c` and `d` wait until the first page hands its spare attempt back; `c` gets it, and
  // `d` is refused because nothing is held any more.
  const records = await Promise.all(addresses.map((address) => fetchSource(address, { perQuestion: 3 })))
  expect(records.map(({ status }) => status)).toEqual([
    'fetched',
    'fetched',
    'fetched',
    'fetched',
    'source_limit',
  ])
  expect(records[1]).toEqual(records[0])
  expect(pageRequests()).toHaveLength(3)
})

test('each version has its own pages, also for what an earlier one had no room for', async () => {
  const addresses = ['a', 'b', 'c', 'd'].map((name) => page(name))
  const ask = async (version: number) => {
    const records: string[] = []
    for (const address of addresses) {
      const { sourceId, status } = await fetchSource(address, { version, perQuestion: 2 })
      records.push(`${sourceId} ${status}`)
    }
    return records
  }
  expect(await ask(1)).toEqual(['S1 fetched', 'S2 fetched', 'S3 source_limit', 'S4 source_limit'])
  sources = createWebSources(sites.deps)
  expect(await ask(1)).toEqual(['S1 fetched', 'S2 fetched', 'S3 source_limit', 'S4 source_limit'])
  // Known pages cost version 2 nothing, so both of its attempts go to `c` and `d`. Their refusals
  // belong to version 1 and are not reused: the new records get S5 and S6, and nothing is left for
  // `e`.
  expect(await ask(2)).toEqual(['S1 fetched', 'S2 fetched', 'S5 fetched', 'S6 fetched'])
  expect((await fetchSource(page('e'), { version: 2, perQuestion: 2 })).status).toBe('source_limit')
})

test.each([
  ['is not needed goes to a page that waited', ['a', 'b', 'c', 'd'], 'fetched'],
  ['is used leaves the limit standing', ['shell', 'b', 'c', 'd'], 'source_limit'],
])('an attempt that was held for an alternate and %s', async (_, names, last) => {
  const addresses = names.map((name) => page(name))
  // The page has no text of its own and only points to a feed, whose item links back to it.
  // Reading it therefore takes two attempts.
  sites.serve(`${SITE}/shell`, { body: '<link rel=alternate type=application/rss+xml href=/feed>' })
  sites.serve(`${SITE}/feed`, {
    body: `<item><link>${SITE}/shell</link><description>${textOf('shell')}</description></item>`,
  })
  // The first two pages reserve two attempts each, which uses up all four, so the others wait.
  // Four plain pages cost one each and all fit; with `shell` the sum is 2 + 1 + 1, and the last
  // page is refused.
  const records = await Promise.all(addresses.map((address) => fetchSource(address, { perQuestion: 4 })))
  expect(records.map(({ status }) => status)).toEqual(['fetched', 'fetched', 'fetched', last])
})

test('with the web off only known pages are answered, and the others are fetched once it is on', async () => {
  const known = await fetchSource(page('a'))
  expect(await fetchSource(page('a'), { webSourcesEnabled: false })).toEqual(known)
  expect((await fetchSource(page('b'), { webSourcesEnabled: false })).status).toBe('network_disabled')
  expect(pageRequests()).toHaveLength(1)
  // The answer given with the web off was registered as S2. It does not stand in the way of a new
  // try, which gets a record of its own.
  expect(await fetchSource(page('b'))).toMatchObject({ sourceId: 'S3', status: 'fetched' })
})

test('a link that was sent without a network is read with the next message', async () => {
  const links = vi.spyOn(os, 'networkInterfaces')
  onTestFinished(() => {
    // Restoring the spy changes only the default export of `node:os`; without the second call,
    // named imports would keep the mocked function.
    links.mockRestore()
    syncBuiltinESMExports()
  })
  const connectTo = (...addresses: string[]) => {
    links.mockReturnValue({ en0: addresses.map((address) => ({ ...LINK, address })) })
    syncBuiltinESMExports()
  }
  sources = createWebSources({ ...sites.deps, hasNetwork: systemFetchDeps.hasNetwork })
  // Both addresses are link-local, which a machine can give itself without any router, so they do
  // not count as a network.
  connectTo('fe80::1c2d:3eff:fe4f:5a6b', '169.254.7.8')
  expect((await fetchSource(page('a'))).status).toBe('offline')
  connectTo('fe80::1c2d:3eff:fe4f:5a6b', '192.168.1.20')
  expect((await fetchSource(page('a'), { version: 2 })).status).toBe('fetched')
})

test.each([
  ['en', 'en, *;q=0.5'],
  ['zh', 'zh-CN, zh;q=0.9, en;q=0.8'],
] as const)(
  'with the window in "%s" whatever is asked of a site is asked for as "%s"',
  async (language, asked) => {
    sources = createWebSources({ ...sites.deps, language: () => language })
    await fetchSource(`${SITE}/missing`)
    // A server error makes the service look for an archived copy, so the check of languages also
    // covers a request to the archive.
    sites.serve(`${SITE}/down`, { status: 500 })
    await fetchSource(`${SITE}/down`)
    expect(sites.requests).toContain(waybackLookupUrl(`${SITE}/down`))
    expect([...sites.languages]).toEqual([asked])
  },
)

test('two articles from one feed stay two sources, and answer for their pages from then on', async () => {
  const item = (id: string) =>
    `<item><link>${SITE}/?p=${id}</link><description>${textOf(id)}</description></item>`
  sites.serve(`${SITE}/feed`, { body: item('1') + item('2') })
  for (const id of ['1', '2']) {
    sites.serve(`${SITE}/short/${id}`, redirectTo(`/?p=${id}`))
    sites.serve(`${SITE}/?p=${id}`, { body: '<link rel=alternate type=application/rss+xml href=/feed>' })
    const record = await fetchSource(`${SITE}/short/${id}`)
    expect(await sources.sourceText(question, record.sourceId)).toBe(textOf(id))
    // The short address was registered with the page at which its redirect ended, and the feed
    // article is found under that page. Otherwise the repeated fetch would answer with the record
    // of the empty page.
    expect(await fetchSource(`${SITE}/short/${id}`)).toEqual(record)
  }
})

test('refusals cost no attempt, and after 32 of them one marker answers for all', async () => {
  for (let host = 1; host <= 35; host += 1) await fetchSource(`http://10.0.0.${host}/`)
  // Hosts 1 to 32 fill the first 32 places and host 33 leaves the marker. The match also compares
  // lengths, so hosts 34 and 35 have added nothing.
  expect(onDisk().records.slice(31)).toMatchObject([
    { status: 'blocked' },
    { sourceId: 'S33', status: 'source_limit', detail: 'register full', requestUrl: 'http://10.0.0.33/' },
  ])
  expect((await fetchSource(page('a'))).status).toBe('fetched')
})

// The three texts fail at different depths: not JSON, JSON but no object, and an object whose
// records are no list.
test.each(['{', 'null', '{"records":{}}'])('a register file that holds %s is moved aside', async (text) => {
  storeRegister(text)
  expect((await fetchSource(page('a'))).sourceId).toBe('S1')
  const aside = readdirSync(file()).filter((name) => /^registry\.json\.corrupt-\d+$/.test(name))
  expect(aside.map((name) => readFileSync(file(name), 'utf8'))).toEqual([text])
})

test('malformed and repeated records are skipped, and ids go on from the highest', async () => {
  const [first, third] = [sourceRecord({ sourceId: 'S1' }), sourceRecord({ sourceId: 'S3' })]
  // The second repeats the id S1, and the third claims the snapshot of another record. As S7 is
  // dropped, it does not count as the highest id, and the next page gets S4.
  const skipped = [
    null,
    { ...first, title: 'again' },
    { ...first, sourceId: 'S7', snapshotPath: 'sources/S1.txt' },
  ]
  storeRegister(JSON.stringify({ records: [first, ...skipped, third] }))
  expect(await sources.listSources(question)).toEqual([first, third])
  expect((await fetchSource(page('a'))).sourceId).toBe('S4')
})

test('a snapshot that cannot be written makes no record; a register that cannot be written catches up', async () => {
  // A folder in the place of the snapshot makes writing it fail, whatever rights the test runs
  // with.
  mkdirSync(file('S1.txt'), { recursive: true })
  await expect(fetchSource(page('a'))).rejects.toThrow()
  expect([await sources.listSources(question), readdirSync(file())]).toEqual([[], ['S1.txt']])

  // Now the folder blocks the register file instead. The snapshot of `a` is written and its record
  // stays in memory, so the write for `b` brings both to disk. This needs the same service
  // throughout.
  renameSync(file('S1.txt'), file('registry.json'))
  await expect(fetchSource(page('a'))).rejects.toThrow()
  rmSync(file('registry.json'), { recursive: true })
  await fetchSource(page('b'))
  expect(onDisk().records).toMatchObject([{ title: 'a' }, { title: 'b' }])
})

test('judgements are checked before they are kept, and what is handed out is a copy', async () => {
  await fetchSource(page('a'))
  await fetchSource(`${SITE}/missing`)
  // `more` has the type of an empty object, so a verdict outside the allowed ones gets past the
  // compiler and reaches the check at run time.
  const judge = (sourceId: string, more = {}) =>
    sources.recordSupport(question, sourceId, { ...JUDGEMENT, ...more })
  await expect(judge('S1', { verdict: 'maybe' })).rejects.toThrow('support_verdict_invalid: maybe')
  await expect(judge('S1', { judgedBy: ' ' })).rejects.toThrow('support_judgement_incomplete')
  await expect(judge('S2')).rejects.toThrow('support_source_not_fetched: S2 is http_error')
  await expect(judge('S9')).rejects.toThrow('source_unknown: S9')

  // Empties the list of judgements in the answer. Were it the register's own list, the first
  // judgement would be missing below.
  Object.assign((await judge('S1')).support, { length: 0 })
  await judge('S1', { note: 'again' })
  expect(onDisk().records[0].support).toMatchObject([{ claimId: 'A1' }, { note: 'again' }])
})

test('a page that arrives after its question was removed does not bring the folder back', async () => {
  const gate = new Gate()
  sites.serve(`${SITE}/slow`, (response) => gate.pass().then(() => response.end(textOf('a'))))
  const late = fetchSource(`${SITE}/slow`)
  // The request has to be under way before the question is removed; otherwise the fetch could fail
  // on admission, and the late arrival would go untested.
  await gate.reached
  await sources.invalidateQuestion(question.directory)
  rmSync(question.directory, { recursive: true })
  gate.open()
  await expect(late).rejects.toThrow('source_question_removed')
  await expect(sources.sourceText(question, 'S1')).rejects.toThrow('source_question_removed')
  expect(existsSync(question.directory)).toBe(false)
})

test('a PDF is read from a file that is gone afterwards', async () => {
  let folder = ''
  // Notes where the file lay and returns its content as the first page, which shows that it was
  // complete while the reader ran.
  const readPdf = pdfSourceReader(async (path) => {
    folder = dirname(path)
    return { pages: [readFileSync(path, 'utf8'), 'Page two'] }
  })
  sources = createWebSources({ ...sites.deps, readPdf })
  sites.serve(`${SITE}/a.pdf`, { headers: { 'content-type': 'application/pdf' }, body: textOf('a') })
  await fetchSource(`${SITE}/a.pdf`)
  expect(await sources.sourceText(question, 'S1')).toBe(`${textOf('a')}\n\nPage two`)
  expect(existsSync(folder)).toBe(false)
})
