/** The source model on what the engine really saves. */
import { describe, expect, it } from 'vitest'
import { QuestionRun, type RunSetup, sampleView } from '../../../../test/support/questions/question-run'
import { sourceRecord } from '../../../../test/support/questions/stand-in-sources'
import { storyIn } from '../../../../test/support/scripted/story'
import type { QuoteMatchStatus, SourceLayer, SupportVerdict } from '../../../shared/question/sources'
import type { QuestionView } from '../../../shared/question/view'
import { currentVersion } from '../version'
import { citeWarn } from './cite-warning'
import { notOpenedPages, unreadUserUrls, unregisteredLinks, webStatus } from './reading'
import { answerSourceIds, sourceItems } from './source-items'

const story = storyIn('en')
const [trial, prices] = story.pages
/**
 * The trial page's address inside the question makes that page one the user wrote. The tests below
 * rely on it being S1 and the first item.
 */
const WITH_ADDRESS: RunSetup = { question: `${story.question} ${trial.url}`, staging: { pages: true } }

/**
 * Gives the pair as a tuple, so that a test can spread it straight into a selector that takes view
 * and version. Throwing here spares each test its own check for a missing version.
 */
function shown(view: QuestionView) {
  const version = currentVersion(view)
  if (version === undefined) throw new Error('The question has no version')
  return [view, version] as const
}

type Reply = Record<string, unknown>

/** A quick question in which seat A's first answer is changed. */
async function withAnswerOfA(setup: RunSetup, change: (reply: Reply) => Reply) {
  const run = new QuestionRun(setup)
  // The changed fields are laid over the scripted reply, so `change` returns just what it
  // replaces. The rewrite has to be in place before the engine runs, since the answer is saved
  // during the run.
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({ ...reply, ...change(reply) }))
  await run.engine.run()
  return shown(run.view())
}

describe('the items of a version', () => {
  it('tell who named a page, which quote stands in it and who judged it', async () => {
    const [view, version] = shown(await sampleView(WITH_ADDRESS))
    const [written, proposed] = sourceItems(view, version)
    expect(written).toMatchObject({
      number: '1',
      userWritten: true,
      used: true,
      citedBy: ['A', 'B'],
      quote: { status: 'verbatim', text: trial.quote },
    })
    expect(written?.support).toContainEqual(
      expect.objectContaining({
        claimText: version.initial.A?.claims[0]?.text,
        judge: 'B',
        owner: 'A',
        verdict: 'supports',
      }),
    )
    // S2 is cited by the answer, as the next check shows, yet no claim, correction or change
    // quotes it. Each step of the quote fallback therefore gives null.
    expect(proposed).toMatchObject({ number: '2', userWritten: false, quote: null })
    expect(answerSourceIds(version)).toEqual(new Set(['S1', 'S2']))
  })

  it('tell what a judge remarked in words that the reader knows', async () => {
    const [view, read] = shown(await sampleView(WITH_ADDRESS))
    const materials = [{ id: 'M1', title: 'plan.pdf' }] as typeof read.snapshot.materials
    const version = { ...read, snapshot: { ...read.snapshot, materials } }
    const note = 'S1 says so, unlike [M1].'
    // The remark is put on the record and not on the layer: `supportEntry` takes the verdict from
    // the layer's row but looks up the note in `record.support`, by claim and judge.
    const sources = view.sources.map((source) => {
      const support = source.record.support.map((each) => ({ ...each, note }))
      return { ...source, record: { ...source.record, support } }
    })
    const [item] = sourceItems({ ...view, sources }, version)
    expect(item?.support[0]?.note).toBe('[1] says so, unlike (plan.pdf).')
  })

  it('fall back on the latest layer where the version has none, which no cite is warned by', async () => {
    const [view, version] = shown(await sampleView(WITH_ADDRESS))
    // Without sources of its own the version has no layer for S1, so the item takes the one on the
    // source. Without initial answers it has no claims either, so quote and claim texts must come
    // from the saved version in `view.versions` that made a layer for the page. The null answer is
    // why `used` is null and not false.
    const fresh = { ...version, sources: [], answer: null, initial: {}, checked: null }
    const [item] = sourceItems(view, fresh)
    expect(item).toMatchObject({ citedBy: ['A', 'B'], used: null, quote: { text: trial.quote } })
    expect(item?.support).toEqual(sourceItems(view, version)[0]?.support)
    const doubted = view.sources.map((source) => ({ ...source, layers: layer(['not_found'], []) }))
    expect(citeWarn({ ...view, sources: doubted }, fresh, 'S1')).toBe(false)
  })

  // Gives the first claim two quotes of S1, an invented one and then a real one. The order
  // matters: the located quote is the second, so code that took the claim's first text would show
  // the invented one. Both call themselves verbatim, which is what the seat says and not what the
  // check found.
  const misquoting = ({ claims }: Reply) => ({
    claims: (claims as Reply[]).map((claim, place) => {
      const texts = ['Heat pumps never break down in any weather.', trial.quote]
      const quotes = texts.map((text) => ({ sourceId: 'S1', text, kind: 'verbatim' }))
      return place === 0 ? { ...claim, quotes } : claim
    }),
  })

  it.each(['single', 'quick', 'deep'] as const)(
    'say first which claim of a %s reply quotes what the page lacks, though every check let it pass',
    async (tier) => {
      const [view, version] = await withAnswerOfA({ ...WITH_ADDRESS, tier }, misquoting)
      const misquotedIn = [version.initial.A?.claims[0]?.text]
      // `missingQuote` comes first in the fallback, so the lacking quote wins over the located one
      // of the same claim. The tiers are tried apart because `replyClaims` finds the claims
      // differently: a single reply holds its own, the others go by the organised text or the
      // leading replies.
      expect(sourceItems(view, version)[0]?.quote).toEqual({ status: 'not_found', text: null, misquotedIn })
    },
  )

  it('show the located quote of a claim whose other one was put right', async () => {
    const run = new QuestionRun(WITH_ADDRESS)
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({ ...reply, ...misquoting(reply) }))
    run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply, { peerAnswer }) => {
      // An edit has to name a passage that stands in the other seat's answer, so the first word of
      // its lead is taken, whatever the story says.
      const [passage = ''] = peerAnswer?.summary?.lead.split(' ') ?? []
      const edit = { passage, text: 'Indeed', reason: 'Measured.', claimIds: ['A.c1.v1'], ownClaimIds: [] }
      // The edit names A's first claim, which is then no longer settled as kept, so
      // `misquotingClaims` passes over it. With a null quote the edit offers no text of its own,
      // and what is shown can come only from the claim's rows.
      return { ...reply, edits: [{ ...edit, quote: null }] }
    })
    await run.engine.run()
    const [view, version] = shown(run.view())
    expect(version.sources[0]?.quotes.slice(0, 2).map((row) => row.status)).toEqual(['not_found', 'verbatim'])
    // The verbatim row is at place 1 among the claim's rows, so `leadingQuote` takes text 1 of the
    // claim's quotes of S1, the real one. Place 0 would give the sentence about the weather.
    expect(sourceItems(view, version)[0]?.quote).toEqual({ status: 'verbatim', text: trial.quote })
  })

  it.each([
    ['passage', trial.quote, 'verbatim'],
    ['text', trial.quote, 'verbatim'],
    ['text', 'Nobody wrote this.', 'not_found'],
  ] as const)(
    'show, also after a further message, what only a change quotes; right is the %s',
    async (right, text, status) => {
      const run = new QuestionRun({ ...WITH_ADDRESS, staging: { author: [right] } })
      // Takes evidence and quotes from all claims, so that no layer row can supply a quote and the
      // edit's own is the only one left to find.
      const withoutQuotes = ({ claims, ...reply }: Reply) => ({
        ...reply,
        claims: (claims as Reply[]).map((claim) => ({ ...claim, evidenceIds: [], quotes: [] })),
      })
      run.script.rewrite({ phase: 'initial' }, withoutQuotes)
      run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply, { peerAnswer, questionVersion }) => {
        const [passage = ''] = peerAnswer?.summary?.lead.split(' ') ?? []
        const edit = { passage, text: 'Indeed', reason: 'Measured.', claimIds: [], ownClaimIds: [] }
        // Only the first version gets the edit. After the further message its quote must still be
        // found, though the second round of checks proposes nothing.
        const edits = questionVersion === 1 ? [{ ...edit, quote: { sourceId: 'S1', text } }] : []
        return { ...reply, sourceSupport: [], edits }
      })
      await run.engine.run()
      // A function and not a value, because the view has to be taken anew after each run.
      const quotes = () => sourceItems(...shown(run.view()))[0]?.quote
      const told = { status, text: status === 'verbatim' ? text : null }
      expect(quotes()).toEqual(told)
      // In this phase the claims lie one level deeper, under `answer`. Left alone, their quotes
      // could stand in for the one from the change.
      run.script.rewrite({ phase: 'respond' }, ({ answer, ...reply }) => ({
        ...reply,
        answer: withoutQuotes(answer as Reply),
      }))
      run.engine.interject('We move in two years.')
      await run.engine.run()
      expect(quotes()).toEqual(told)
    },
  )

  it('tell a doubt that its seat has given up since from one that is held', async () => {
    // A doubts B's claim, while B's edit sets that same claim against A's. If the edit's text is
    // right, B's claim is settled as kept and A's doubt counts as taken back. If the old passage
    // is right, it is not, and the verdict stays contradicts.
    const verdictsWhere = async (right: 'text' | 'passage') => {
      const run = new QuestionRun({ ...WITH_ADDRESS, staging: { author: [right] } })
      run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
        ...reply,
        sourceSupport: [{ sourceId: 'S1', claimId: 'B.c1.v1', judgement: 'contradicts' }],
      }))
      run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply, { peerAnswer }) => {
        const [passage = ''] = peerAnswer?.summary?.lead.split(' ') ?? []
        const grounds = { claimIds: ['A.c1.v1'], ownClaimIds: ['B.c1.v1'], quote: null }
        return { ...reply, edits: [{ passage, text: 'Indeed', reason: 'Measured.', ...grounds }] }
      })
      await run.engine.run()
      const [item] = sourceItems(...shown(run.view()))
      // B judges claims too, so only the rows of A, whose doubt is in question, are compared.
      return item?.support.flatMap(({ judge, verdict }) => (judge === 'A' ? verdict : []))
    }
    expect([await verdictsWhere('text'), await verdictsWhere('passage')]).toEqual([
      ['taken_back'],
      ['contradicts'],
    ])
  })
})

describe('the pages that a seat proposes', () => {
  it.each([
    ['a bare host', 'https://pumps.example', 'https://pumps.example/'],
    ['capitals and a fragment', 'https://Pumps.example/a#costs', 'https://pumps.example/a'],
    ['a Chinese path', 'https://pumps.example/热泵', 'https://pumps.example/%E7%83%AD%E6%B3%B5'],
  ])('are found again when written with %s', async (_name, written, fetched) => {
    const [view, version] = await withAnswerOfA({ pages: { [fetched]: 'On heat pumps.' } }, () => ({
      candidateUrls: [written],
    }))
    expect(version.initial.A?.candidateUrls).toEqual([written])
    expect(webStatus(view, version)).toEqual([{ slot: 'A', proposed: 1, fetched: 1, failed: 0, pending: 0 }])
    expect(sourceItems(view, version)[0]?.proposedBy).toEqual(['A'])
  })

  it('count as failed when the fetch failed, and not at all when they are no web address', async () => {
    const [view, version] = await withAnswerOfA({ pages: { [prices.url]: { status: 'timeout' } } }, () => ({
      candidateUrls: [trial.url, prices.url, 'the field trial'],
    }))
    // Three candidates give two proposals, as 'the field trial' has no normal form. One of the two
    // was fetched and none is without a record, so failed is 2 - 1 - 0 = 1.
    expect(webStatus(view, version)).toEqual([{ slot: 'A', proposed: 2, fetched: 1, failed: 1, pending: 0 }])
    expect(citeWarn(view, version, 'S2')).toBe(true)
    // An id that belongs to no source is warned about just like the failed page.
    expect(citeWarn(view, version, 'S9')).toBe(true)
  })

  it('are pending while they are being fetched', async () => {
    const run = new QuestionRun({ staging: { pages: [trial.url] } })
    // The hold must come before the start, or the fetch could end before the view is taken. An
    // address without a record counts as pending, not as failed.
    run.sources.hold()
    await run.start()
    expect(webStatus(...shown(run.view()))[0]).toMatchObject({ proposed: 1, pending: 1 })
  })
})

it("tells why an address of the user's was not read", async () => {
  const [failed, lost, skipped] = ['https://a.example/', 'https://b.example/', 'https://c.example/'] as const
  // The order decides the reasons. With a limit of 4 the first four addresses are read and the
  // fifth is over it. The trial and prices pages were fetched and so are not reported.
  const question = [trial.url, failed, prices.url, lost, skipped].join(' ')
  const [view, version] = shown(await sampleView({ question, pages: { [failed]: { status: 'paywalled' } } }))
  const reasons = (of: QuestionView) =>
    unreadUserUrls(of, version).map(({ url, why, limit }) => [url, why, limit])
  expect(reasons(view)).toEqual([
    [failed, 'status', 4],
    [lost, 'no_record', 4],
    [skipped, 'over_limit', 4],
  ])
  // While the question runs, the address without a record is left out, since it may still be read.
  // The other two reasons hold already.
  expect(reasons({ ...view, run: { ...view.run, status: 'running' } }).map(([url]) => url)).toEqual([
    failed,
    skipped,
  ])
  expect(unreadUserUrls(...shown(await sampleView({ question, web: 'off' })))).toEqual([])
})

describe('a page that was read through an alternate', () => {
  const url = 'https://doi.example/1'
  const unread = sourceRecord({ sourceId: 'S1', requestUrl: url, status: 'paywalled' })

  it.each([
    ['as it was written', [], { originalUrl: url }],
    ['after a redirect', [], { originalUrl: 'https://press.example/1', redirectedFrom: url }],
    ['beside its own failed record', [unread], { originalUrl: url }],
  ])('counts as read, %s', async (_name, before, standsFor) => {
    const [saved, version] = await withAnswerOfA({ question: `${story.question} ${url}` }, () => ({
      candidateUrls: [url],
    }))
    // The page's address stands only in `originalUrl` or `redirectedFrom` of S2, so the match
    // depends on `addressesOf` including both. In the last case the failed S1 comes first, and
    // `sourceAt` has to prefer the fetched record.
    const records = [...before, sourceRecord({ sourceId: 'S2', via: 'official_api', ...standsFor })]
    const view = { ...saved, sources: records.map((record) => ({ record, layers: null })) }
    expect(webStatus(view, version)).toEqual([{ slot: 'A', proposed: 1, fetched: 1, failed: 0, pending: 0 }])
    expect(unreadUserUrls(view, version)).toEqual([])
    // The last item is S2 in each case, with or without the failed record before it.
    expect(sourceItems(view, version).at(-1)).toMatchObject({ userWritten: true, proposedBy: ['A'] })
  })
})

it('lists an address that no source stands for once, at its first place', async () => {
  const [view, version] = shown(await sampleView(WITH_ADDRESS))
  const {
    initial: { A, B },
    answer,
  } = version
  if (!A || !B || !answer) throw new Error('The question was not answered')
  const [x, y] = ['https://x.example/', 'https://y.example/']
  // The trial page drops out because a source has it. The address x is written in three places and
  // stays with A, as the seats are walked before the answer; y is first met in the answer, hence
  // its null slot.
  const writing = {
    ...version,
    initial: { A: { ...A, modelProvidedLinks: [trial.url, x] }, B: { ...B, modelProvidedLinks: [x] } },
    answer: { ...answer, modelProvidedLinks: [x, y] },
  }
  expect(unregisteredLinks(writing, view.sources)).toEqual([
    { url: x, slot: 'A' },
    { url: y, slot: null },
  ])
})

it('a page that another way led to is not told as one that was not opened', async () => {
  const [view, version] = shown(await sampleView(WITH_ADDRESS))
  const x = 'https://x.example.com/?d=84000'
  // The first two details are one page in normal form, which is among the sources, so neither is
  // told. The repeated x gives one entry, since pages are keyed by the detail.
  const diagnostics = [trial.url, `${trial.url}#part`, x, x].map((detail) => ({
    code: 'page_not_opened',
    slot: 'A' as const,
    detail,
  }))
  expect(notOpenedPages({ ...version, diagnostics }, view)).toEqual([{ address: x, slot: 'A' }])
})

/** The n-th status and the n-th verdict are about the claim "cn". */
function layer(statuses: readonly QuoteMatchStatus[], verdicts: readonly SupportVerdict[]): SourceLayer {
  return {
    sourceId: 'S1',
    fetch: 'fetched',
    citedBy: [],
    quotes: statuses.map((status, place) => ({ claimId: `c${place + 1}`, status })),
    support: verdicts.map((judgement, place) => ({
      sourceId: 'S1',
      claimId: `c${place + 1}`,
      judgement,
      judge: 'B',
    })),
  }
}

describe('a cite of a fetched page', () => {
  // Claim ids narrow what counts. In ['not_found', 'verbatim'] the located quote of c2 is enough
  // for a cite without ids, but not for one that rests on c1. Likewise the partial verdict on c2
  // warns a cite without ids and leaves one for c1 alone.
  it.each([
    ['nothing known', layer([], []), undefined, false],
    ['one located quote among others', layer(['not_found', 'verbatim'], []), undefined, false],
    ["another claim's located quote", layer(['not_found', 'verbatim'], []), ['c1'], true],
    ['only paraphrases', layer(['paraphrase_declared'], ['supports']), undefined, true],
    ['partial support', layer([], ['supports', 'partial']), undefined, true],
    ['partial support of another claim', layer([], ['supports', 'partial']), ['c1'], false],
  ])('with %s', async (_name, own, claimIds, warns) => {
    const [view, version] = shown(await sampleView(WITH_ADDRESS))
    expect(citeWarn(view, { ...version, sources: [own] }, 'S1', claimIds)).toBe(warns)
  })

  it('warns where a paragraph rewords a confirmed statement or drops its page', async () => {
    const [view, version] = shown(
      await sampleView({ tier: 'deep', staging: { pages: true, statement: true } }),
    )
    const claim = version.checked?.find((entry) => entry.source)?.claim
    if (claim === undefined) throw new Error('No statement was adopted')
    // Repeats the adopted statement word for word with all its pages, the one paragraph that earns
    // no warning. Each variant below changes a single thing, so the warning can be laid to that
    // change.
    const exact = { text: claim.text, claimIds: [claim.claimId], sourceIds: claim.evidenceIds }
    const warns = [exact, { ...exact, text: `So: ${claim.text}` }, { ...exact, sourceIds: [] }].map(
      (paragraph) => citeWarn(view, version, claim.evidenceIds[0] ?? '', exact.claimIds, paragraph),
    )
    expect(warns).toEqual([false, true, true])
  })
})
