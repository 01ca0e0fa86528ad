import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { StandInSources, sourceRecord } from '../../../../../test/support/questions/stand-in-sources'
import { acceptedDecision } from '../../../../../test/support/questions/statements'
import { sourceTextForSeat } from '../../../materials/fence/source-fence'
import type { SourcePort } from '../../../web/source-record'
import { sourceLayers } from './source-layers'
import { SourceRegistry } from './source-registry'

const QUESTION = { questionId: 'q1', directory: '/q1' }
const NONCE = '0123456789ab'

function registryOver(port: SourcePort, web: 'on' | 'off' = 'on') {
  return new SourceRegistry(port, QUESTION, web, sourceTextForSeat, NONCE)
}

/** A port whose fetches wait until the test lets them go. */
class SlowSources extends StandInSources {
  readonly #waiting: (() => void)[] = []

  override async fetchSource(address: string, question: { questionId: string; version: number }) {
    const record = super.fetchSource(address, question)
    await new Promise<void>((resolve) => this.#waiting.push(resolve))
    return record
  }

  async letGo(): Promise<void> {
    this.#waiting.shift()?.()
    await setImmediate()
  }
}

test('each address is asked for once, and what is not fetched says why', async () => {
  const port = new StandInSources({ 'https://a.example/': 'A', 'https://mirror.example/': 'A' })
  const registry = registryOver(port)
  const seen: string[] = []
  const candidates = [
    'https://a.example',
    'https://a.example/#top',
    'ftp://a.example',
    'https://down.example',
    'https://mirror.example',
  ]
  const { registered, skipped } = await registry.register(candidates, 1, ({ requestUrl }) =>
    seen.push(requestUrl),
  )
  expect(registered.map(({ sourceId }) => sourceId)).toEqual(['S1'])
  expect(skipped.map(({ url, reason }) => [url, reason])).toEqual([
    ['https://a.example/#top', 'duplicate'],
    ['ftp://a.example', 'not_http'],
    ['https://down.example', 'port_failed'],
    ['https://mirror.example', 'duplicate'],
  ])
  expect(port.asked).toEqual(['https://a.example/', 'https://down.example/', 'https://mirror.example/'])
  expect(registry.isFetchedUrl('https://A.example/#x')).toBe(true)
  expect(registry.unfetchedLinks(['https://a.example. https://b.example!', 'https://b.example'])).toEqual([
    'https://b.example',
  ])
})

test('a page that failed is not asked for again in a later version, one that only lacked a network or room is', async () => {
  const pages = {
    'https://slow.example/': { status: 'timeout' },
    'https://away.example/': { status: 'offline' },
    'https://late.example/': { status: 'source_limit' },
  } as const
  const port = new StandInSources(pages)
  const registry = registryOver(port)
  await registry.register(Object.keys(pages), 1)
  await registry.register(Object.keys(pages), 2)

  const revived = registryOver(port)
  revived.restore(registry.registered())
  await revived.register(Object.keys(pages), 3)
  const again = ['https://away.example/', 'https://late.example/']
  expect(port.asked).toEqual([...Object.keys(pages), ...again, ...again])
})

test('four pages are fetched at once, the others in the order in which they were named', async () => {
  const addresses = [1, 2, 3, 4, 5, 6].map((number) => `https://p${number}.example/`)
  const port = new SlowSources(Object.fromEntries(addresses.map((address) => [address, address])))
  const registry = registryOver(port)
  const work = Promise.all(addresses.map((address) => registry.register([address], 1)))
  expect(port.asked).toEqual(addresses.slice(0, 4))
  await port.letGo()
  expect(port.asked).toEqual(addresses.slice(0, 5))
  for (const _ of addresses) await port.letGo()
  await work
  expect(registry.registeredIds().size).toBe(6)
})

test('a page that comes back too late is kept only where the caller still wants it', async () => {
  const port = new SlowSources({ 'https://a.example/': 'A', 'https://b.example/': 'B' })
  const registry = registryOver(port)
  const seen: string[] = []
  const onRecord = ({ sourceId }: { sourceId: string }) => seen.push(sourceId)
  let active = true
  const dropped = registry.register(['https://a.example'], 1, onRecord, () => active)
  const retained = registry.register(
    ['https://b.example'],
    1,
    onRecord,
    () => active,
    () => true,
  )
  active = false
  await port.letGo()
  await port.letGo()
  expect(await dropped).toEqual({ registered: [], skipped: [] })
  expect((await retained).registered).toHaveLength(1)
  expect(registry.registered().map(({ requestUrl }) => requestUrl)).toEqual(['https://b.example/'])
  expect(seen).toEqual([])
})

test('a page that is on its way is not fetched again, and keeps no other page waiting', async () => {
  const port = new SlowSources({ 'https://a.example/': 'A', 'https://b.example/': 'B' })
  const registry = registryOver(port)
  void registry.register(['https://a.example'], 1)
  const second = registry.register(['https://a.example', 'https://b.example'], 1)
  await setImmediate()
  expect(port.asked).toEqual(['https://a.example/', 'https://b.example/'])
  await port.letGo()
  await port.letGo()
  expect((await second).skipped).toEqual([{ url: 'https://a.example', reason: 'duplicate' }])
})

test('a request that nobody waits for any more is in nobody’s way', async () => {
  const port = new SlowSources({ 'https://a.example/': 'A' })
  const registry = registryOver(port)
  const first = registry.register(['https://a.example'], 1)
  const second = registry.register(['https://a.example'], 2)
  await port.letGo()
  await port.letGo()
  expect(await first).toEqual({ registered: [], skipped: [] })
  expect((await second).registered).toHaveLength(1)
})

test.each([
  { pages: 1, share: 60_000, marked: false },
  { pages: 3, share: 53_333, marked: true },
  { pages: 5, share: 32_000, marked: true },
  { pages: 50, share: 4_000, marked: true },
])('$pages long pages show $share characters each', async ({ pages, share, marked }) => {
  const long = Array.from({ length: pages }, (_, index) => [
    `https://p${index}.example/`,
    `${index}`.padEnd(70_000, 'x'),
  ])
  const registry = registryOver(new StandInSources(Object.fromEntries(long)))
  await registry.register(
    long.map(([address]) => address ?? ''),
    1,
  )
  const [entry] = await registry.seatSources(1)
  expect(entry?.seatText).toContain(`shown: the first ${share} of 70000 characters`)
  expect(entry?.trimmed).toEqual(marked ? { shown: share, total: 70_000 } : undefined)
  expect(registry.trimmed(1)).toBe(marked)
  expect(registry.trimmed(2)).toBe(false)
})

test('a request shows the pages that were there before its version, and those of the user', async () => {
  const port = new StandInSources({
    'https://a.example/': 'A',
    'https://b.example/': 'B',
    'https://c.example/': 'C',
  })
  const registry = registryOver(port)
  await registry.register(['https://a.example'], 1)
  await registry.register(['https://b.example', 'https://c.example'], 2)
  const shown = async (options: Parameters<SourceRegistry['seatSources']>[1]) =>
    (await registry.seatSources(2, options)).map(({ sourceId, fromUser }) => sourceId + (fromUser ? '*' : ''))
  expect(await shown({ userSources: 'only' })).toEqual([])
  registry.setUserAddresses(['https://c.example/#part', 'no address'])
  expect(await shown({})).toEqual(['S1', 'S2', 'S3*'])
  expect(await shown({ userSources: 'only' })).toEqual(['S3*'])
  expect(await shown({ registeredBefore: 2 })).toEqual(['S1'])
  expect(await shown({ registeredBefore: 2, userSources: 'always' })).toEqual(['S1', 'S3*'])
  expect(await shown({ sourceIds: new Set(['S2']) })).toEqual(['S2'])
})

test('of earlier pages the latest keep their text, and those that are named; a revived question shows the same', async () => {
  const addresses = [1, 2, 3, 4, 5, 6].map((number) => `https://p${number}.example/`)
  const port = new StandInSources(Object.fromEntries(addresses.map((address) => [address, address])))
  const create = () => new SourceRegistry(port, QUESTION, 'on', sourceTextForSeat, NONCE, 2)
  const running = create()
  await running.register(addresses.slice(0, 5), 1)
  await running.register(addresses.slice(5), 2)
  const revived = create()
  revived.restore(running.registered().reverse())

  for (const registry of [running, revived]) {
    const read = async (options: Parameters<SourceRegistry['seatSources']>[1]) => {
      const shown = await registry.seatSources(2, options)
      const left = shown.filter(({ seatText }) => seatText === null)
      expect(left.map(({ address }) => address).sort()).toEqual(
        left.map(({ sourceId }) => `https://p${sourceId.slice(1)}.example/`).sort(),
      )
      const withText = shown.filter(({ seatText }) => seatText !== null)
      return withText.map(({ sourceId }) => sourceId).sort()
    }
    expect(await read({})).toEqual(['S4', 'S5', 'S6'])
    expect(await read({ named: new Set(['S1', 'https://p2.example/']) })).toEqual([
      'S1',
      'S2',
      'S4',
      'S5',
      'S6',
    ])
    expect(await read({ sourceIds: new Set(['S1', 'S3']) })).toEqual(['S1', 'S3'])
    expect(await read({ withoutText: true })).toEqual([])
  }
})

test.each([
  ['as it was written', 'https://doi.example/1'],
  ['after a redirect', 'https://press.example/1'],
])("what was read in the place of the user's page, %s, is the user's", async (_, reached) => {
  const written = 'https://doi.example/1'
  const unread = sourceRecord({ sourceId: 'S1', requestUrl: written, finalUrl: reached, status: 'paywalled' })
  const alternate = sourceRecord({ sourceId: 'S2', via: 'official_api', originalUrl: reached })
  const port = Object.assign(new StandInSources({}), { fetchSource: async () => alternate })
  const [running, revived] = [registryOver(port), registryOver(port)]
  await running.register([written], 1)
  revived.restore([unread, alternate])

  for (const registry of [running, revived]) {
    registry.setUserAddresses(['https://other.example/'])
    expect(await registry.seatSources(1, { userSources: 'only' })).toEqual([])
    registry.setUserAddresses([written])
    const shown = await registry.seatSources(1, { userSources: 'only' })
    expect(shown.at(-1)).toMatchObject({ sourceId: 'S2', fromUser: true })
  }
})

const quote = { sourceId: 'S1', text: 'Rent rose', kind: 'verbatim' } as const
const claim = {
  claimId: 'A.c1.v1',
  text: 't',
  kind: 'fact',
  scope: '',
  evidenceIds: ['S1'],
  quotes: [quote, { ...quote, sourceId: 'S2' }],
  uncertainty: '',
  essential: true,
} as const
const support = { sourceId: 'S1', claimId: 'A.c1.v1', judgement: 'supports', judge: 'B' } as const

test('with web access turned off a revived question shows and quotes its pages, and fetches nothing', async () => {
  const port = new StandInSources({
    'https://a.example/': 'Rent rose.',
    'https://b.example/': 'Rent rose again.',
  })
  const before = registryOver(port)
  await before.register(['https://a.example', 'https://b.example'], 1)

  const revived = registryOver(port, 'off')
  revived.restore(before.registered(), ['S2'])
  expect(revived.citable([{ id: 'M1' }])).toEqual(new Set(['M1', 'S1']))
  expect(
    (await revived.seatSources(2)).map(({ seatText }) => seatText?.includes('Rent rose.') ?? null),
  ).toEqual([true, null])
  expect(await revived.quoteChecks([claim], 2)).toEqual([
    { claimId: 'A.c1.v1', sourceId: 'S1', status: 'verbatim' },
    { claimId: 'A.c1.v1', sourceId: 'S2', status: 'source_unavailable' },
  ])
  expect((await revived.register(['https://c.example'], 2)).skipped).toMatchObject([{ reason: 'web_off' }])
  expect((await revived.locateStatementQuote(quote, 2)).status).toBe('source_unavailable')
  await expect(revived.recordStatementSupport('S1', 'A.s1.v2', 'B:openai', '', 2)).rejects.toThrow(
    'source support not recorded: S1/A.s1.v2',
  )
  await revived.recordSupport([support], (judge) => `${judge}:openai`, 2)
  expect(revived.get('S1')?.support).toMatchObject([
    { claimId: 'A.c1.v1', verdict: 'supports', judgedBy: 'B:openai' },
  ])
})

test('a retired registry records nothing more, not even the rest of a list', async () => {
  const port = new StandInSources({ 'https://a.example/': 'A' })
  const registry = registryOver(port)
  await registry.register(['https://a.example'], 1)
  const label = () => {
    registry.retire()
    return 'B:openai'
  }
  await registry.recordSupport([support, support], label, 1)
  expect(registry.get('S1')?.support).toHaveLength(1)
  expect(registry.fetchesPages).toBe(false)
  await expect(registry.recordStatementSupport('S1', 'A.s1.v1', 'B', '', 1)).rejects.toThrow('not recorded')
})

test('a version lists the pages that somebody cites or judged', () => {
  const registry = new SourceRegistry(null, null, 'off', null)
  registry.restore([
    sourceRecord({ sourceId: 'S1' }),
    sourceRecord({ sourceId: 'S2', status: 'http_error', httpStatus: 404 }),
    sourceRecord({ sourceId: 'S3' }),
  ])
  const checked = {
    claim,
    owner: 'B',
    mark: 'one_sided',
    finding: null,
    findings: [],
    evidence: 'cited',
  } as const
  const quotes = [{ claimId: 'A.c1.v1', sourceId: 'S1', status: 'verbatim' }] as const
  const statements = { checked: [], quotes: [{ ...quotes[0], claimId: 'A.s1.v1' }], support: [support] }
  const layers = sourceLayers(
    [checked, checked],
    [],
    quotes,
    registry,
    [{ slot: 'A', sourceIds: ['S2', 'S1', 'M1'] }],
    statements,
  )
  expect(layers).toEqual([
    {
      sourceId: 'S1',
      fetch: 'fetched',
      quotes: [
        { claimId: 'A.c1.v1', status: 'verbatim' },
        { claimId: 'A.s1.v1', status: 'verbatim' },
      ],
      support: [support],
      citedBy: ['B', 'A'],
    },
    { sourceId: 'S2', fetch: 'http_error', httpStatus: 404, quotes: [], support: [], citedBy: ['A'] },
  ])
})

test('a confirmer sees each quoted passage of a page once, in the place of the page', async () => {
  const port = new StandInSources({ 'https://a.example/': 'Prices fell. Rent rose by 4%. Nobody moved out.' })
  const registry = registryOver(port)
  await registry.register(['https://a.example'], 1)
  const decision = acceptedDecision('A.s1.v1')
  const quotes = [
    await port.locateQuote(null, 'S1', 'Rent rose'),
    await port.locateQuote(null, 'S1', 'Salaries rose'),
    await port.locateQuote(null, 'S1', 'NOBODY'),
    await port.locateQuote(null, 'S1', 'Rent rose'),
  ]
  const [entry, ...others] = registry.statementExcerptSources([{ ...decision, quotes }], 1)
  expect(entry?.seatText?.split('\n').slice(7, -1)).toEqual([
    '---',
    '…ces fell. Rent rose by 4%. No…',
    '---',
    '…se by 4%. Nobody moved out…',
  ])
  expect(others).toEqual([])
})

test('a listener that throws costs no page', async () => {
  const pages = { 'https://a.example/': 'A', 'https://b.example/': 'B' }
  const { registered } = await registryOver(new StandInSources(pages)).register(Object.keys(pages), 1, () => {
    throw new Error('not listening')
  })
  expect(registered).toHaveLength(2)
})
