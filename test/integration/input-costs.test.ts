/** What the input of whole conversations costs, as a share of what it would cost if nothing were ever read for less. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { costUsd, listedPrice } from '../../src/core/pricing/listed-price'
import { createSeat } from '../../src/core/seats/seat-factory'
import { createDirectApiFetch } from '../../src/core/seats/transport/vendor-network'
import { sumOf } from '../../src/shared/basics/sum-of'
import type { QuestionTier } from '../../src/shared/question/vocabulary'
import { eventually } from '../support/eventually'
import { library } from '../support/questions/chat-service'
import { scratchFolder } from '../support/scratch-folder'
import { InputBill } from '../support/servers/input-bill'
import { startVendors } from '../support/servers/vendors'

const vendors = await startVendors()
afterAll(() => vendors.close())

/** By one search. */
const FOUND_TOKENS = 5_000
/**
 * The sentence has 83 characters, so 360 of them make 29,880, about 3,000 a page.
 */
const TEN_PAGES =
  'The committee met again in the spring and went through the figures for heat pumps. '.repeat(360)
/**
 * No two rows are alike: row 0 ends in -0.95 and falls in month 1, row 13 ends in -13.95 and falls
 * in month 2.
 */
const STATEMENT = Array.from(
  { length: 2_600 },
  (_, row) => `2026-${1 + (row % 12)}-17;${1e9 + row * 7919};DE${1e15 + row * 104729};-${row}.95`,
).join('\n')

type Conversation = {
  readonly tier: QuestionTier
  readonly file?: string
  readonly web?: boolean
  /** Of each answer. */
  readonly searches?: number
  readonly followUps?: number
}

/**
 * Plays one conversation through the seat code against the test vendors, then divides what its
 * calls are billed by what the same input costs at the plain rate. A result above 1 means that
 * writing to the cache cost more than reading from it saved.
 */
async function shareOf({ tier, file, web = true, searches = 0, followUps = 0 }: Conversation) {
  const { script, settings, open } = library()
  settings.set('chatWebSources', web)
  const bills = { anthropic: new InputBill('anthropic'), openai: new InputBill('openai') }
  script.playAt({
    ...vendors,
    on: (vendor, responder) =>
      vendors.on(vendor, async (request) => {
        const reply = await responder(request)
        if (vendor !== 'anthropic' && vendor !== 'openai') return reply
        const isAnswer = request.phase === 'initial' || request.phase === 'respond'
        // Searches are made up for answers whose request offers tools; a request of another phase
        // gets none.
        const made = isAnswer && 'tools' in request.body ? searches : 0
        // Apart from its searches and usage the scripted reply stays as it is. The bill reckons
        // from the body that the seat built, and output is 0 so that nothing but input enters the
        // share.
        return {
          ...reply,
          searches: Array.from({ length: made }, (_, index) => ({ id: `search-${index}` })),
          usage: { ...bills[vendor].open(request.body)(made, FOUND_TOKENS), output: 0 },
        }
      }),
  })
  const deps = { keyFor: () => 'a-key-of-the-user', fetch: createDirectApiFetch(vendors) }
  const run = open({
    seatFactory: (slot, provider, workspace, ...more) => createSeat(slot, provider, workspace, deps, ...more),
  })
  const path = join(scratchFolder(), 'file.txt')
  // Written in either case, but attached only if the conversation names a file.
  writeFileSync(path, file ?? '')
  const id = await run.ask({ tier, materials: file === undefined ? [] : [{ path }] })
  for (let sent = 0; sent < followUps; sent += 1) {
    await run.finished(id)
    // Who has read a whole answer comes back late.
    bills.anthropic.forget()
    bills.openai.forget()
    await eventually(() => run.chat.interject(id, 'And in winter?', 'soft', []))
  }
  const { timing, run: end } = await run.finished(id)
  // A run that broke off would still give a ratio, from the calls it had made.
  expect(end.status).toBe('committed')

  const calls = timing.phases.flatMap(({ identity, usage }) => {
    const price = listedPrice(identity?.vendor ?? '', identity?.requestedModelId ?? '')
    if (price === null) throw new Error('The seat has no price')
    // Cached tokens are set to 0 without being added to the input, so they count as part of it,
    // while cacheWrite lies outside. With input 10,000, cached 8,000 and cacheWrite 2,000,
    // readAnew prices 12,000 plain tokens.
    return usage.map(({ input = 0, cached = 0, cacheWrite = 0 }) => ({
      billed: costUsd(price, { input, cached, cacheWrite, output: 0 }),
      readAnew: costUsd(price, { input: input + cacheWrite, cached: 0, cacheWrite: 0, output: 0 }),
    }))
  })
  // A ratio of totals, so a large call weighs more than a small one.
  return sumOf(calls, ({ billed }) => billed) / sumOf(calls, ({ readAnew }) => readAnew)
}

test.each<[name: string, most: number, conversation: Conversation]>([
  [
    'deep, a statement, a follow-up, the web off',
    0.5,
    { tier: 'deep', file: STATEMENT, web: false, followUps: 1 },
  ],
  ['the same, searching', 0.56, { tier: 'deep', file: STATEMENT, searches: 3, followUps: 1 }],
  ['quick, ten pages, two follow-ups', 0.83, { tier: 'quick', file: TEN_PAGES, searches: 1, followUps: 2 }],
  ['deep, no file, four searches an answer', 0.6, { tier: 'deep', searches: 4 }],
  // As much as without any mark.
  ['quick, no file', 1.04, { tier: 'quick', searches: 1 }],
])('%s: %d at most', async (_name, most, conversation) => {
  expect(await shareOf(conversation)).toBeLessThan(most)
})
