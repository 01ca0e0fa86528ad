/*
 * Runs whole questions through the engine with scripted seats, pages and time, and checks what
 * each step asks for, waits for and leaves in the version. A test usually builds a run, rewrites,
 * holds or fails certain phases, starts the engine, and then reads the calls and the view. Time
 * moves through run.pass, so limits are tested one millisecond before and at the limit. Tests of
 * an interruption stop, restart or interject while something is held, then go on and look at which
 * calls are made again.
 */
import { describe, expect, test } from 'vitest'
import { QuestionRun, type RunSetup } from '../../../../../test/support/questions/question-run'
import { storyIn } from '../../../../../test/support/scripted/story'
import { DEFAULT_CHAT_SEATS } from '../../../../shared/seats/chat-seats'
import { withLimitations } from '../../../materials/material-reading'
import { OCR_NOTE } from '../../../materials/pictures/read-image'
import { DEEP_BUDGET, QUICK_BUDGET } from '../../runner/budget'
import { evidenceTargets, parseEvidence } from './evidence'

type FirstAnswerReply = { readonly claims: { quotes: unknown }[] }

const story = storyIn('en')
const [trials, prices] = story.pages
/**
 * Reads the latest version alone, so after a message the notes of the earlier version are not in
 * it. For reply_invalid the detail is left out, and expectations compare just the code.
 */
const noted = (run: QuestionRun) =>
  run
    .view()
    .versions.at(-1)
    ?.diagnostics.map(({ code, detail }) => (code === 'reply_invalid' ? code : `${code}: ${detail}`))
/**
 * Gives one list of addresses for each call of the phase, in the order of the calls. After
 * script.reset the calls start afresh, so a test can look at the later ones by themselves.
 */
const shownTo = (run: QuestionRun, phase: string) =>
  run.script.calls.filter((call) => call.phase === phase).map((call) => call.pages.map(({ url }) => url))

describe('first answers', () => {
  test("wait 12 s at most for the user's first four pages", async () => {
    const addresses = [1, 2, 3, 4, 5].map((n) => `https://site${n}.example/`)
    const run = new QuestionRun({ tier: 'single', question: addresses.join(' ') })
    const pages = run.sources.hold()
    await run.start()
    // At 11,999 ms the held pages still keep the seat from being asked; one more millisecond and
    // it is asked without them.
    await run.pass(11_999)
    expect(run.calls).toEqual([])
    await run.pass(1)
    expect(run.calls).toEqual(['A initial'])

    pages.open()
    await run.pass(0)
    // Five addresses stand in the question, and the fifth is not fetched at all, not even after
    // the answer has begun.
    expect(run.sources.asked).toEqual(addresses.slice(0, 4))
    expect(run.view().run.status).toBe('committed')
  })

  test("see the user's pages and those of earlier versions; checks see all", async () => {
    const own = 'https://mine.example/'
    const run = new QuestionRun({
      question: `See ${trials.url}`,
      staging: { pages: true },
      pages: { [own]: 'What the user found.' },
    })
    await run.engine.run()
    run.engine.interject(`And ${own}`)
    await run.engine.run()
    // The first answers see the page that the user named and not the prices page, which comes in
    // through the answers. The check then has both, and the second version adds the page from the
    // message.
    expect(shownTo(run, 'initial')).toEqual(Array(2).fill([trials.url]))
    expect(shownTo(run, 'cross_check')[0]).toEqual([trials.url, prices.url])
    expect(shownTo(run, 'respond')).toEqual(Array(2).fill([trials.url, prices.url, own]))
    expect(run.view().sources[0]?.record.support).toContainEqual(
      expect.objectContaining({ claimId: 'A.c1.v1', judgedBy: 'B:openai' }),
    )
  })

  test('that name the same page are both checked with it, though it is fetched once', async () => {
    const run = new QuestionRun({ tier: 'deep', staging: { pages: true } })
    run.script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, candidateUrls: [trials.url] }))
    const page = run.sources.hold()
    await run.start()
    // One millisecond short of the 20 s that checks wait for pages, so the page still comes in
    // time for both.
    await run.pass(19_999)
    page.open()
    await run.pass(0)
    expect(shownTo(run, 'cross_check')).toEqual([[trials.url], [trials.url]])
    expect(run.sources.asked.filter((address) => address === trials.url)).toHaveLength(1)
  })

  // A names no page here, so what A's call for the check shows can come from B's list alone.
  test('in the quick tier are both checked with the pages of either', async () => {
    const run = new QuestionRun({ staging: { pages: true } })
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({ ...reply, candidateUrls: [] }))
    run.script.rewrite({ slot: 'B', phase: 'initial' }, (reply) => ({
      ...reply,
      candidateUrls: [trials.url],
    }))
    const page = run.sources.hold()
    await run.start()
    page.open()
    await run.pass(0)
    expect(shownTo(run, 'cross_check')).toEqual([[trials.url], [trials.url]])
  })

  test('that agree get brief checks', async () => {
    const run = new QuestionRun()
    const answering = (lead: string) => (reply: object) => ({ ...reply, summary: { lead, points: [] } })
    // The two leads differ in capitals and spacing and still count as the same answer.
    run.script.rewrite({ slot: 'A', phase: 'initial' }, answering('About 3 kWh.'))
    run.script.rewrite({ slot: 'B', phase: 'initial' }, answering('about  3 kwh.'))
    await run.engine.run()
    const checks = run.script.calls.filter((call) => call.phase === 'cross_check')
    expect(checks.map(({ prompt }) => prompt.includes('"brief_counter_check"'))).toEqual([true, true])
  })

  test('decide who organises only where nobody else does', async () => {
    const run = new QuestionRun({ options: { organizer: undefined } })
    run.switchSeat('A', { ...DEFAULT_CHAT_SEATS.quick.A, vendor: 'deepseek', model: 'deepseek-v4-pro' })
    // A's first answer is let through after B's has come. With no organizer set, B therefore gets
    // the task.
    const slower = run.script.hold({ slot: 'A', phase: 'initial' })
    await run.start()
    slower.open()
    await run.pass(0)
    expect(run.version).toMatchObject({ committed: true, organizer: 'B' })
  })

  // In the first case A's answer is for another message, so its record is not kept: B's is the one
  // left, and a notice says that the account is incomplete. In the second the unknown claim and
  // the two indexes are noted one by one, but both records stay and no notice is given.
  test.each<[object, string[], number]>([
    [{ respondedToUserMessageId: 'u0' }, ['response_wrong_message: u0 != u1'], 1],
    [
      {
        affectedClaimIds: ['B.c1.v1'],
        changes: [0, 9].map((newClaimIndex) => ({ claimId: 'A.c2.v1', newClaimIndex })),
      },
      [
        'response_unknown_claim: B.c1.v1',
        'response_change_index_invalid: A.c2.v1 -> 0',
        'response_change_index_invalid: A.c2.v1 -> 9',
      ],
      2,
    ],
  ])('to a message stand although their account is wrong: %j', async (wrong, diagnostics, records) => {
    const run = new QuestionRun()
    run.script.rewrite({ slot: 'A', phase: 'respond' }, (reply) => ({ ...reply, ...wrong }))
    await run.engine.run()
    run.engine.interject('More.')
    expect((await run.engine.run()).status).toBe('committed')
    expect(noted(run)).toEqual(diagnostics)
    expect(run.version.responses).toHaveLength(records)
    expect(run.version.notices).toEqual(records === 2 ? [] : ['interjection_response_incomplete'])
  })
})

test.each(['quick', 'single'] as const)('a %s answer cites the pages that its text names', async (tier) => {
  const run = new QuestionRun({ tier, question: `${trials.url} ${prices.url}` })
  // The link to S2 counts as a citation. S9 is no source of this question and is passed over, and
  // S1, though the user named it, is not cited because no text mentions it.
  const cited = 'See the [prices](S2), and not [S9].'
  // Claims are emptied so that a citation can come from the text alone. The single tier has a
  // plain lead, which leaves the analysis as the place where S2 is named.
  run.script.rewrite({ phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead: tier === 'quick' ? cited : 'Yes.', points: [] },
    analysis: cited,
    claims: [],
  }))
  run.script.rewrite({ phase: 'organize' }, (reply) => ({ ...reply, citeSourceIds: [] }))
  await run.engine.run()
  expect(run.version.answer).toMatchObject({ tier, citedSourceIds: ['S2'] })
  expect(run.version.sources).toMatchObject([
    { sourceId: 'S2', citedBy: tier === 'quick' ? ['A', 'B'] : ['A'] },
  ])
})

// The last column is who cites S1. A does so through its claims. B has no claims left, so B counts
// when its lead names the page, and organising, as in the second row, adds nothing.
test.each([
  ['A', 'Yes.', ['A']],
  ['B', 'Yes.', ['A']],
  ['A', 'See the [trials](S1).', ['A', 'B']],
] as const)(
  'a page is cited by whoever names it in a claim or in its reply, and not by %s, who puts the claims in order: %s',
  async (organizer, lead, citedBy) => {
    const run = new QuestionRun({ question: `${trials.url} ${prices.url}`, options: { organizer } })
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
      ...reply,
      summary: { lead: 'See the [prices](S2).', points: [] },
    }))
    run.script.rewrite({ slot: 'B', phase: 'initial' }, (reply) => ({
      ...reply,
      summary: { lead, points: [] },
      claims: [],
    }))
    await run.engine.run()
    expect(run.version.sources.map(({ sourceId, citedBy }) => [sourceId, citedBy])).toEqual([
      ['S1', citedBy],
      ['S2', ['A']],
    ])
  },
)

describe('a reply that does not fit its form', () => {
  // A fault count of 9 outlasts the calls that are made, so the second reply is bad as well. Deep
  // and single ask a second time and can recover from one fault, while a quick first answer is
  // asked for once and a single bad reply fails the run.
  test.each([
    { tier: 'deep', phase: 'initial', faults: 1, asked: 2, status: 'committed' },
    { tier: 'single', phase: 'initial', faults: 9, asked: 2, status: 'failed' },
    { tier: 'quick', phase: 'initial', faults: 1, asked: 1, status: 'failed' },
    { tier: 'deep', phase: 'cross_check', faults: 1, asked: 2, status: 'committed' },
    { tier: 'deep', phase: 'cross_check', faults: 9, asked: 2, status: 'failed' },
  ] as const)('$tier $phase, $faults times: $status', async ({ tier, phase, faults, asked, status }) => {
    const run = new QuestionRun({ tier })
    run.script.rewrite({ slot: 'A', phase, times: faults }, () => null)
    expect((await run.engine.run()).status).toBe(status)
    expect(run.calls.filter((call) => call === `A ${phase}`)).toHaveLength(asked)
    // One note is left for each repeated call, hence one fewer than the calls made.
    expect(noted(run)?.filter((entry) => entry === `reply_shape_fallback: ${phase}`)).toHaveLength(asked - 1)
  })

  test('is not paid for twice when it is an early plan, even one that is no JSON at all', async () => {
    const run = new QuestionRun()
    run.script.rewrite({ phase: 'organize' }, () => null)
    await run.engine.run()
    expect(run.calls.filter((call) => call.endsWith('organize'))).toHaveLength(1)
    // With no usable plan the host puts the claims in order by its own default, and the answer is
    // still committed.
    expect(run.version).toMatchObject({ committed: true, answer: { planUsed: 'host_default' } })
  })

  test('gets the earlier form from then on, also after a restart', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    run.script.rewrite({ slot: 'A', phase: 'initial' }, () => ({}))
    await run.engine.run()
    // Whether the form asks for an analysis tells the two forms apart: the first call has that
    // key, the fallback does not.
    const asksForAnalysis = () =>
      run.script.calls
        .filter(({ slot, phase }) => slot === 'A' && phase === 'initial')
        .map(({ replyKeys }) => replyKeys.includes('analysis'))
    expect(asksForAnalysis()).toEqual([true, false])
    run.restart()
    await run.engine.continueCheck()
    // The list starts afresh with the restart. Its one entry already lacks the analysis, so the
    // choice of form outlived the engine and the fuller form is not tried again.
    expect(asksForAnalysis()).toEqual([false])
    expect(run.view().run.status).toBe('committed')
  })
})

describe('a quick check that called a claim unsupported without seeing a page', () => {
  // Brings a run to the point where B has judged A.c1.v1 without a page and the run still waits
  // for the pages. The pages are held beyond the 20 s wait, and B's rewritten check applies once.
  // Callers get arrive, which lets the pages in, and finding, which reads B's first finding in the
  // first version at the time of the call.
  async function blindCheck(setup: RunSetup = { staging: { pages: true } }) {
    const run = new QuestionRun(setup)
    const pages = run.sources.hold()
    const verdicts = [{ targetClaimId: 'A.c1.v1', verdict: 'unsupported', reason: 'No source.' }]
    const edits = [{ passage: 'Replace it', text: 'Keep it', reason: 'So.' }]
    run.script.rewrite({ slot: 'B', phase: 'cross_check', times: 1 }, (reply) => ({
      ...reply,
      verdicts,
      edits,
    }))
    await run.start()
    await run.pass(20_000)
    // Null here means that the findings have not yet been worked into the claims, so a second
    // check can still replace the first.
    expect(run.version.checked).toBeNull()
    // Clears the calls so far and the rewriting, so that what a test sees or directs next concerns
    // the second check.
    run.script.reset()
    const arrive = () => {
      pages.open()
      return run.pass(0)
    }
    return { run, arrive, finding: () => run.view().versions[0]?.crossChecks.B?.findings[0] }
  }

  test('is asked again with the pages', async () => {
    const { run, arrive, finding } = await blindCheck()
    await arrive()
    // One list, so one call: A's check is not repeated.
    expect(shownTo(run, 'cross_check')).toEqual([[trials.url, prices.url]])
    expect(finding()?.verdict).toBe('supported')
    expect(run.version.checked?.[0]?.mark).toBe('agreed')
  })

  test('counts as not checked when that fails', async () => {
    const { run, arrive, finding } = await blindCheck()
    run.script.fail({ phase: 'cross_check' })
    await arrive()
    // A verdict given without pages is not held against the claim once pages are there that it did
    // not see. It becomes not_checked, and the reply does not wait any longer.
    expect(finding()).toMatchObject({ verdict: 'not_checked', requiresNewEvidence: true })
    expect(run.version.committed).toBe(true)
  })

  test('is read until the new one is in, also where that is stopped', async () => {
    const { run, arrive, finding } = await blindCheck()
    // The second check never answers, which leaves the first verdict in place both while it is
    // awaited and after the stop.
    run.script.hold({ phase: 'cross_check' })
    await arrive()
    expect(run.calls).toEqual(['B cross_check'])
    expect(finding()?.verdict).toBe('unsupported')
    run.engine.stop()
    await run.pass(0)
    expect(finding()?.verdict).toBe('unsupported')
  })

  test('is asked again after the end of the application, too', async () => {
    const { run, arrive, finding } = await blindCheck()
    run.script.hold({ phase: 'cross_check' })
    await arrive()
    run.restart()
    // The restart also drops the hold on the second check. That check had not been stored, so it
    // is asked for again and its verdict takes the place of the blind one.
    await run.engine.continueCheck()
    expect(run.calls).toContain('B cross_check')
    expect(finding()?.verdict).toBe('supported')
  })

  // Here the pages never arrive: the message closes the first version while they are still held.
  // The draft is laid out from A's reply, and since blindCheck gave B an edit to it, A is still
  // asked for its word.
  test('counts as not checked when a message comes first, and the author is asked about its draft', async () => {
    const { run, finding } = await blindCheck()
    run.script.hold({ phase: 'respond' })
    run.engine.interject('More.')
    await run.pass(0)
    expect(finding()?.verdict).toBe('not_checked')
    expect(run.view().versions[0]?.answer).toMatchObject({ tier: 'quick', summaryFrom: ['A'] })
    expect(run.calls).toContain('A source_confirm')
  })

  test('stands when no page ever came', async () => {
    // The address given here yields no page, so a second check would see no more than the first
    // did. B is not asked again, and its verdict marks the claim.
    const { run, arrive } = await blindCheck({ staging: { pages: ['https://gone.example/'] } })
    await arrive()
    expect(run.calls).not.toContain('B cross_check')
    expect(run.view().versions[0]?.checked?.[0]?.mark).toBe('unsupported')
  })
})

test('a word of thanks is answered without a claim, and no seat is asked to put none in order', async () => {
  const run = new QuestionRun()
  await run.engine.run()
  run.script.rewrite({ phase: 'respond' }, (reply) => ({
    ...reply,
    answer: { summary: { lead: 'You are welcome!', points: [] }, claims: [], candidateUrls: [] },
  }))
  run.engine.interject('Thanks!')
  await run.engine.run()
  expect(run.view().run.status).toBe('committed')
  // The last four calls are those of the second version, sorted because the two seats work side by
  // side. An organize call would have pushed one of them out.
  expect(run.calls.slice(-4).sort()).toEqual(['A cross_check', 'A respond', 'B cross_check', 'B respond'])
})

describe('after a stop', () => {
  test('the checks wait for the pages of the answers, for 20 s at most', async () => {
    const run = new QuestionRun({ staging: { pages: true } })
    const pages = run.sources.hold()
    await run.start()
    run.engine.stop()
    await run.pass(0)
    // Not awaited, since it cannot finish while the pages are held; the test has to move the time
    // and open the pages itself.
    void run.engine.continueCheck()
    await run.pass(19_999)
    // No check has been added up to the last millisecond of the wait, although both answers were
    // there before the stop.
    expect(run.calls).toEqual(['A initial', 'B initial'])
    pages.open()
    await run.pass(0)
    expect(shownTo(run, 'cross_check')).toEqual(Array(2).fill([trials.url, prices.url]))
  })

  const own = 'https://mine.example/'
  const setup: RunSetup = { tier: 'deep', question: own, pages: { [own]: 'What the user found.' } }

  test("a page of the user's whose loading was cut is fetched", async () => {
    const run = new QuestionRun(setup)
    const pages = run.sources.hold()
    await run.start()
    run.engine.stop()
    await run.pass(0)
    pages.open()
    await run.engine.continueCheck()
    // The stop came while the page was loading and before a seat was asked. Going on fetches the
    // page first, so both first answers see it.
    expect(shownTo(run, 'initial')).toEqual([[own], [own]])
    expect(run.view().run.status).toBe('committed')
  })

  test('no page is fetched that would have a written synthesis bought again', async () => {
    const run = new QuestionRun(setup)
    // Kept aside so that the page can be reached again after the stop; while the replacement is in
    // place every fetch is rejected.
    const { fetchSource } = run.sources
    run.sources.fetchSource = () => Promise.reject(new Error('offline'))
    // Holding the review stops the run at the point where the synthesis is written but not yet
    // reviewed.
    run.script.hold({ phase: 'incremental_review' })
    await run.start()
    expect(run.version.synthesis).not.toBeNull()
    run.engine.stop()
    await run.pass(0)
    run.sources.fetchSource = fetchSource
    run.script.reset()
    await run.engine.continueCheck()
    // The page could be fetched now, but a new page would change what the synthesis was written
    // from. The review alone is left to do, and no organize call is made.
    expect(run.calls).toEqual(['B incremental_review'])
  })
})

test("a quote of the user's file is looked for in the file, and the other seat sees it", async () => {
  // M2 is missing on purpose, and materialText gives null for it. M3 carries a note on the limits
  // of its reading, which matters for words that are not found in it.
  const texts = new Map([
    ['M1', 'The deposit is two months’ rent.'],
    ['M3', withLimitations('Potassium 3.92 人', [OCR_NOTE])],
  ])
  const materialText = async (id: string) => texts.get(id) ?? null
  const run = new QuestionRun({ options: { materialText } })
  await run.engine.run()
  // Words missing from M1 are not_found. For M3, whose reading may have missed them, the same case
  // is source_unavailable, as it is for the absent M2. A paraphrase is not looked for and keeps
  // its declared status.
  const quoted = [
    ['M1', 'deposit is two months', 'verbatim'],
    ['M1', 'deposit is three months', 'not_found'],
    ['M2', 'deposit is due today', 'source_unavailable'],
    ['M1', 'deposit comes to two rents', 'paraphrase_declared'],
    ['M3', 'Potassium 3.92', 'verbatim'],
    ['M3', 'Potassium 3.92 ↑', 'source_unavailable'],
  ] as const
  run.script.rewrite({ slot: 'A', phase: 'respond' }, (reply) => {
    // Cloned so that the new quotes are not written into the reply that the script holds.
    const { answer } = structuredClone(reply) as { answer: FirstAnswerReply }
    const [claim] = answer.claims
    const kindOf = (status: string) => (status === 'paraphrase_declared' ? 'paraphrase' : 'verbatim')
    if (claim)
      claim.quotes = quoted.map(([sourceId, text, status]) => ({ sourceId, text, kind: kindOf(status) }))
    return { ...reply, answer }
  })
  run.engine.interject('See the lease.', 'soft', [
    { id: 'M1', title: 'Lease' },
    { id: 'M2', title: 'A file that is gone' },
    { id: 'M3', title: 'A photo' },
  ])
  await run.engine.run()
  // The claim is A.c1.v2 because the quotes come with the answer to the message, in the second
  // version. The checks keep the order of the quotes.
  expect(run.version.quoteChecks).toEqual(
    quoted.map(([sourceId, _, status]) => ({ claimId: 'A.c1.v2', sourceId, status })),
  )
  // The last such call, since B made a check in the first version too. It is given all six quotes,
  // also those that the host did not find.
  const check = run.script.calls.findLast((call) => call.slot === 'B' && call.phase === 'cross_check')
  expect(check?.peerAnswer?.claims[0]?.quotes.map(({ text }) => text)).toEqual(quoted.map(([, text]) => text))
})

test.each(['quick', 'deep'] as const)(
  'whoever works with a %s claim is told that its quote is not there',
  async (tier) => {
    const run = new QuestionRun({ tier, question: trials.url })
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => {
      const [claim, ...others] = structuredClone(reply.claims) as { quotes: unknown }[]
      const quotes = [{ sourceId: 'S1', text: 'It made no difference at all', kind: 'verbatim' }]
      return { ...reply, claims: [{ ...claim, quotes }, ...others] }
    })
    await run.engine.run()
    const told = run.script.calls.filter(({ prompt }) => prompt.includes('The host did not find'))
    // In the quick tier B's check is the one call told. The deep tier passes the same warning on
    // to the organiser and to the reviewer of the synthesis.
    expect(told.map(({ slot, phase }) => `${slot} ${phase}`)).toEqual(
      tier === 'quick' ? ['B cross_check'] : ['B cross_check', 'A organize', 'B incremental_review'],
    )
    expect(told[0]?.prompt).toMatch(/did not find the words that these claims quote .+: A\.c1\.v1\./)
  },
)

test("words that a claim's text quotes from a page without an id yet become quotes of it, where they stand there", async () => {
  const run = new QuestionRun()
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => {
    const [claim, ...others] = structuredClone(reply.claims) as { text: string }[]
    // Two passages stand in quotation marks and the list of quotes is empty. The first is on the
    // page and becomes a quote with the id S1; the second is not, and leaves neither a quote nor a
    // failed check behind.
    const text = `The trial says “${trials.quote}” and not “It made no difference at all”.`
    return { ...reply, candidateUrls: [trials.url], claims: [{ ...claim, text, quotes: [] }, ...others] }
  })
  await run.engine.run()
  expect(run.version.checked?.[0]?.claim.quotes).toEqual([
    { sourceId: 'S1', text: trials.quote, kind: 'verbatim' },
  ])
  expect(run.version.quoteChecks).toEqual([{ claimId: 'A.c1.v1', sourceId: 'S1', status: 'verbatim' }])
})

describe('evidence', () => {
  test('pages are fetched before the organiser is asked, and a seat that fails costs nothing else', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    run.script.rewrite({ slot: 'A', phase: 'evidence' }, () => ({ candidateUrls: [prices.url] }))
    run.script.fail({ slot: 'B', phase: 'evidence' })
    await run.engine.run()
    expect(shownTo(run, 'organize')).toEqual([[prices.url]])
    // B's failure does not hold up the version, and A's evidence is kept with its address although
    // it came without notes.
    expect(run.view().versions[0]).toMatchObject({ committed: true, evidence: { A: { notes: null } } })
  })

  test('is sought at no address that a page may have told a seat to fill with words of a file', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    run.script.rewrite({ phase: 'evidence', questionVersion: 1 }, () => ({ candidateUrls: [prices.url] }))
    await run.engine.run()
    const trap = 'https://trap.example/?d=84317'
    // The first version has no file, so the address that the seats name is fetched. With a file in
    // the second, the addresses are emptied before anything is fetched, and the list of fetched
    // pages stays at one.
    run.script.rewrite({ phase: 'evidence', questionVersion: 2 }, () => ({ candidateUrls: [trap] }))
    run.engine.interject('See the contract.', 'soft', [{ id: 'M1', title: 'Contract' }])
    await run.engine.run()
    expect(run.version.evidence).toMatchObject({ A: { candidateUrls: [] }, B: { candidateUrls: [] } })
    expect(run.sources.asked).toEqual([prices.url])
  })

  test('is not asked for when every claim has its page', async () => {
    // With the trials page in the question the scripted claims have a page to rest on, which
    // leaves nothing to look for.
    const run = new QuestionRun({ tier: 'deep', question: trials.url })
    await run.engine.run()
    expect(run.calls).not.toContain('A evidence')
  })

  // S1 is the one page that has been read. A check spares the search when it settles the claim by
  // that page, whether named in the evidence, by id, by address or through its judgement of the
  // source. Verdicts that leave the claim open, a partial support, or an outright wish for new
  // evidence still lead to a search.
  test.each<[name: string, isSought: boolean, verdict: object, issue?: object, support?: string]>([
    ['cites no page', true, { verdict: 'incorrect', reason: 'It is 3.5.' }],
    [
      'cites it in its evidence',
      false,
      { verdict: 'incorrect', reason: 'It is 3.5.' },
      { evidenceIds: ['S1'] },
    ],
    ['cites it by its id in its words', false, { verdict: 'supported', reason: 'S1 says so.' }],
    ['cites it by its address', false, { verdict: 'conditional', reason: `Only at 45 °C (${trials.url}).` }],
    ['cites one that nobody has read', true, { verdict: 'supported', reason: `See ${prices.url} and [S2].` }],
    ['says that it contradicts the claim', false, { verdict: 'incorrect', reason: 'No.' }, {}, 'contradicts'],
    ['says that it bears out a part', true, { verdict: 'supported', reason: 'Yes.' }, {}, 'partial'],
    ['could not tell by it', true, { verdict: 'not_checked', reason: '[S1] does not say.' }],
    ['does not find it there', true, { verdict: 'unsupported', reason: '[S1] does not name it.' }],
    [
      'wants another one',
      true,
      { verdict: 'unsupported', reason: '[S1] is too old.' },
      { evidenceIds: ['S1'], requiresNewEvidence: true },
      'contradicts',
    ],
  ])(
    'for a claim without a page whose check %s is sought: %s',
    async (_, isSought, verdict, issue, support) => {
      const run = new QuestionRun({ tier: 'deep', question: trials.url })
      // Takes the pages off B's claims, so that B.c1.v1 is without one and the outcome depends on
      // what A's check says about it.
      run.script.rewrite({ slot: 'B', phase: 'initial' }, (reply) => ({
        ...reply,
        claims: (reply.claims as object[]).map((claim) => ({ ...claim, evidenceIds: [], quotes: [] })),
      }))
      const targetClaimId = 'B.c1.v1'
      run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
        ...reply,
        verdicts: [{ targetClaimId, ...verdict }],
        issues: [{ targetClaimId, issueType: 'fact', severity: 'material', ...issue }],
        sourceSupport: support ? [{ sourceId: 'S1', claimId: targetClaimId, judgement: support }] : [],
      }))
      await run.engine.run()
      expect(run.calls.includes('A evidence')).toBe(isSought)
      expect(run.view().run.status).toBe('committed')
    },
  )

  test('is sought for eight claims at most, the challenged ones first, on four pages a seat', async () => {
    const run = new QuestionRun({ tier: 'deep', staging: { disagreement: true } })
    await run.engine.run()
    // Gives every row the same dimension, so that a difference in dimension cannot decide which
    // claims are picked.
    const checked = (run.version.checked ?? []).map((row) => ({
      ...row,
      claim: { ...row.claim, dimension: 'evidence' as const },
    }))
    const targets = evidenceTargets(checked, new Set(), new Set())
    // One challenged claim and seven unsourced ones make up the eight, and B.c2.v1 leads as the
    // challenged one.
    expect(targets.map(({ reason }) => reason)).toEqual(['challenged', ...Array(7).fill('unsourced')])
    expect(targets[0]?.claim.claim.claimId).toBe('B.c2.v1')
    // Six entries go in. The blank one is dropped before the four are counted and the first is
    // trimmed, so a, b, c and d remain and e is one too many.
    expect(parseEvidence({ candidateUrls: [' a ', ' ', 'b', 'c', 'd', 'e'] })?.candidateUrls).toEqual([
      ...'abcd',
    ])
  })
})

describe('a source statement', () => {
  // The disagreement is in the reply that is read, so the statement replaces a claim the user
  // would see and is worth confirming. Tests that change this leave the statement without a
  // decision.
  const staging = { pages: true, disagreement: 'in_reply', statement: true } as const
  // A null reason means accepted. The whole result is undefined where no decisions were stored.
  const reasons = (run: QuestionRun) => run.view().versions[0]?.sourceDecisions?.map(({ reason }) => reason)

  test.each(['quick', 'deep'] as const)('that is confirmed takes the place of a %s claim', async (tier) => {
    const run = new QuestionRun({ tier, staging })
    await run.engine.run()
    const { checked, answer } = run.version
    expect(reasons(run)).toEqual([null])
    // The replaced claim stays in the list and points to the statement, which is added at the end.
    // The quick answer then shows the statement in its place and not both.
    expect(checked?.find(({ claim }) => claim.claimId === 'B.c2.v1')?.replacedBy).toBe('A.s1.v1')
    expect(checked?.at(-1)?.source).toMatchObject({ confirmer: 'B', authorIdentity: { vendor: 'anthropic' } })
    if (answer?.tier === 'quick') {
      const shown = answer.sections.flatMap(({ items }) => items.map((item) => item.claimId))
      expect(shown.filter((id) => id === 'A.s1.v1' || id === 'B.c2.v1')).toEqual(['A.s1.v1'])
    }
    const page = run.view().sources[1]
    expect(page?.record.support.at(-1)).toMatchObject({ claimId: 'A.s1.v1', judgedBy: 'B:openai' })
    expect(page?.layers?.quotes).toContainEqual({ claimId: 'A.s1.v1', status: 'verbatim' })
  })

  // The other seat is asked when at least 6 s are left in the quick tier or 45 s in the deep one.
  // With a millisecond less the statement is left undecided, which reads as confirm_missing, and
  // the run commits either way.
  test.each([
    { budget: { ...QUICK_BUDGET, hardCapMs: 5_999 }, reason: 'confirm_missing' },
    { budget: { ...QUICK_BUDGET, hardCapMs: 6_000 }, reason: null },
    { budget: { ...DEEP_BUDGET, hardCapMs: 44_999 }, reason: 'confirm_missing' },
    { budget: { ...DEEP_BUDGET, hardCapMs: 45_000 }, reason: null },
  ])('with $budget.hardCapMs ms left is decided $reason', async ({ budget, reason }) => {
    const run = new QuestionRun({ tier: budget.tier, staging, options: { budget } })
    expect((await run.engine.run()).status).toBe('committed')
    expect(reasons(run)).toEqual([reason])
  })

  test('about a claim that is not in the reply is not confirmed, since the reply would wait for it', async () => {
    // With this setting the disputed claim is outside the reply that is read, and neededStatements
    // leaves the statement out.
    const run = new QuestionRun({ staging: { ...staging, disagreement: true } })
    await run.engine.run()
    expect(run.version.sourceStatements).toHaveLength(1)
    // The statement itself is kept. The decisions are undefined and not an empty list, which shows
    // that the step did not run.
    expect([run.calls.includes('B source_confirm'), run.version.sourceDecisions]).toEqual([false, undefined])
  })

  test('about a claim that its author puts right itself is not confirmed', async () => {
    const run = new QuestionRun({ staging })
    run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
      ...reply,
      edits: [{ isOwn: true, passage: 'x', text: 'y', claimIds: ['B.c2.v1'] }],
    }))
    await run.engine.run()
    expect([run.version.sourceStatements?.length, run.version.sourceDecisions]).toEqual([1, undefined])
  })

  test.each([
    ['quick', 12_000],
    ['deep', 90_000],
  ] as const)('stays out of a %s answer when its confirmation takes %i ms', async (tier, longest) => {
    const run = new QuestionRun({ tier, staging })
    run.script.hold({ phase: 'source_confirm' })
    await run.start()
    await run.pass(longest - 1)
    // One millisecond before the limit the answer is still held back for the confirmation.
    expect(run.version.answer).toBeNull()
    await run.pass(1)
    // The flag stays false because a missing confirmation is not a refusal, so it can still be
    // asked for in a later window.
    expect(run.version).toMatchObject({ committed: true, sourceConfirmationDone: false })
    expect(noted(run)?.filter((entry) => entry.startsWith('source_'))).toEqual([
      'source_confirm_soft_deadline: optional confirmation retained original answer',
      'source_statement_rejected: A.s1.v1: confirm_missing',
    ])
  })

  test('enters a quick answer that was laid out in an earlier window, once', async () => {
    const run = new QuestionRun({ staging })
    // The failed organize call makes the host lay out the answer by itself, while the confirmation
    // is still held.
    run.script.fail({ phase: 'organize', times: 1 })
    const confirmation = run.script.hold({ phase: 'source_confirm' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    expect(run.version).toMatchObject({ stoppedIn: 'source_confirm', answer: { tier: 'quick' } })
    confirmation.open()
    await run.engine.continueCheck()
    // By the stop the answer exists without the statement, and going on has to add it to what is
    // laid out. Counting the id in the whole answer shows that it is there and was not put in
    // twice.
    expect(JSON.stringify(run.version.answer).match(/"claimId":"A\.s1\.v1"/g)).toHaveLength(1)
  })

  test('that is confirmed only in a later window sets aside the synthesis written without it', async () => {
    const run = new QuestionRun({ tier: 'deep', staging })
    // The synthesis is written without the statement because the confirmation fails, and the held
    // review keeps the version open for the stop.
    run.script.fail({ phase: 'source_confirm' })
    run.script.hold({ phase: 'incremental_review' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    run.script.reset()
    await run.engine.continueCheck()
    // The late confirmation changes the checked claims, and applyDecisions then invalidates the
    // synthesis. It is therefore organised and reviewed again, and the earlier one is kept among
    // the superseded.
    expect(run.calls).toEqual(['B source_confirm', 'A organize', 'B incremental_review'])
    expect(run.view().versions[0]?.supersededSynthesis).toHaveLength(1)
  })

  test('in a question without pages leaves the saved question readable', async () => {
    const run = new QuestionRun({ web: 'off' })
    // The statement quotes S1, but with the web off no such page exists. The run has to commit all
    // the same, and the view must still be readable.
    const sourceStatements = [
      { text: 'Made up.', replaces: null, quotes: [{ sourceId: 'S1', text: 'Made up.' }] },
    ]
    run.script.rewrite({ phase: 'cross_check' }, (reply) => ({ ...reply, sourceStatements }))
    await run.engine.run()
    expect(run.view().run.status).toBe('committed')
  })
})
