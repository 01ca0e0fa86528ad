/** A conversation of many messages: each is answered with searches, pages and files as the first one was. */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { pictureTokens } from '../../src/core/materials/intake/picture-tokens'
import { planOutgoing } from '../../src/core/materials/pictures/picture-plan'
import { stripImageMetadata } from '../../src/core/materials/pictures/strip-metadata'
import { createWebSources } from '../../src/core/web/source-service'
import { eventually } from '../support/eventually'
import { library, seatsAt } from '../support/questions/chat-service'
import { articlePage, pngPicture, startSites } from '../support/servers/sites'
import { startVendors } from '../support/servers/vendors'

/** In each message: in all of them together more than one message may have. */
const USED = { quick: { searches: 1, pages: 3 }, deep: { searches: 3, pages: 9 } }

const vendors = await startVendors()
const sites = await startSites()
afterAll(() => Promise.all([vendors.close(), sites.close()]))

/** Serves a page of its own, and answers its address. */
function page(name: string): string {
  const address = `https://${name}.example.com/`
  const text = `What ${name} says of heat pumps in old houses. `
  sites.serve(address, articlePage({ title: name, paragraphs: [text.repeat(10)] }))
  return address
}

test.each(['quick', 'deep'] as const)('%s: the last message is answered like the first', async (tier) => {
  const { userData, script, open } = library()
  const { chat, ask, finished } = open({
    seatFactory: seatsAt(vendors, { pictures: { planOutgoing, stripImageMetadata, pictureTokens } }),
    sourcePort: createWebSources(sites.deps),
    // The bytes are ignored, which is why a bare PDF header will do for the bill. Whatever is not
    // a PDF comes back as a picture without text.
    extract: async (_bytes, format) =>
      format === 'pdf'
        ? { text: 'The bill of the heat pump.', tool: 'own' }
        : { text: '', tool: 'own', image: pngPicture(56, 56).body },
  })
  /** What the searches for the newest message find, and its answers name. */
  let found: readonly string[] = []
  script.playAt({
    ...vendors,
    on: (vendor, responder) =>
      vendors.on(vendor, async (request) => {
        const reply = await responder(request)
        // A reply without searches, such as one from a phase that does not search, passes
        // unchanged.
        if (!('searches' in reply)) return reply
        // Read at the time of the request, so the handler installed once names the pages of
        // whichever message is being answered.
        const results = found.map((url) => ({ url }))
        // Multiplies each scripted search: one stays one for quick and becomes three for deep. The
        // place is added to the id to keep the ids distinct, and each of the searches names all
        // the found pages.
        const searches = reply.searches?.flatMap(({ id }) =>
          Array.from({ length: USED[tier].searches }, (_, place) => ({ id: `${id}-${place}`, results })),
        )
        return { ...reply, searches }
      }),
  })

  const file = (name: string, bytes: string | Buffer) => {
    const path = join(userData, name)
    writeFileSync(path, bytes)
    return [{ path }]
  }
  // Building this list already serves the two pages that the first and the last text name, before
  // any message is sent.
  const messages = [
    { text: `Does ${page(`${tier}-first`)} fit an old house?`, materials: [] },
    { text: 'And this bill?', materials: file('bill.pdf', '%PDF-1.4') },
    { text: 'And here?', materials: file('photo.png', pngPicture(56, 56).body) },
    { text: 'And in winter?', materials: [] },
    { text: `And ${page(`${tier}-last`)} ?`, materials: [] },
  ]

  let questionId = ''
  for (const [index, { text, materials }] of messages.entries()) {
    const number = index + 1
    // Has to be set before the message goes out, since its answers draw on it. For message 2 of
    // quick these are quick-2-0, quick-2-1 and quick-2-2; new names for each message keep its
    // pages apart from those of earlier ones.
    found = Array.from({ length: USED[tier].pages }, (_, place) => page(`${tier}-${number}-${place}`))
    script.staging = { searching: true, pages: found }
    if (index === 0) questionId = await ask({ tier, text, materials })
    else await eventually(() => chat.interject(questionId, text, 'soft', materials))
    const { run, versions, timing, sources } = await finished(questionId)

    // Messages count from 1 just as question versions do. Cross-checks are left out, so both slots
    // must have searched for their own answers to give A and B below.
    const searches = timing.phases
      .filter(({ questionVersion, phase }) => questionVersion === number && phase !== 'cross_check')
      .flatMap(({ slot, webSearches = [] }) => webSearches.map(() => slot))
    const pages = sources.filter(({ record }) => record.registeredAtVersion === number)
    // The number is compared with itself so that a failure shows which message it was. An address
    // in the text adds one page to the found ones: the first deep message expects 9 + 1 = 10, the
    // second 9.
    expect({
      number,
      status: run.status,
      tier: versions.at(-1)?.answer?.tier,
      searched: [...new Set(searches)].sort(),
      pages: pages.map(({ record }) => record.status),
    }).toEqual({
      number,
      status: 'committed',
      tier,
      searched: ['A', 'B'],
      pages: Array(found.length + (text.includes('https:') ? 1 : 0)).fill('fetched'),
    })
  }
  // Whoever only puts claims in order pays for no page.
  const plans = script.calls.filter((call) => call.phase === 'organize' && call.tier === 'quick')
  // The length is checked too, because an empty list of plans would also have no pages. For deep
  // the filter lets nothing through, hence false and an empty list.
  expect([plans.length > 0, plans.flatMap(({ pages }) => pages)]).toEqual([tier === 'quick', []])
})
