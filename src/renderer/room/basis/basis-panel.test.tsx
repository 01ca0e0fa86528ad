/** The panel on what the engine really saves. */
import { fireEvent, render, screen } from '@testing-library/react'
import { describe, expect, it, onTestFinished, vi } from 'vitest'
import { QuestionRun, sampleView } from '../../../../test/support/questions/question-run'
import { sourceRecord } from '../../../../test/support/questions/stand-in-sources'
import { storyIn } from '../../../../test/support/scripted/story'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { MaterialView } from '../../../shared/question/materials'
import type { SourceRecord } from '../../../shared/question/sources'
import type { QuestionView } from '../../../shared/question/view'
import { replyLine } from '../../answer/model/reply-line'
import { seatRows } from '../../selectors/seat-rows'
import { i18n } from '../../texts/i18n'
import { seatStateText } from '../../texts/labels/progress'
import { ChatBasisPanel } from './basis-panel'
import type { SectionName } from './sections'

bridgeUnderTest()
/**
 * Expectations take their addresses from these two pages of the story, so they follow the story
 * when its data changes.
 */
const story = storyIn('en')
const [trial, prices] = story.pages

/**
 * Renders one panel and returns helpers that query the container anew on each call, so they see
 * the state after the latest click or `show`. Summary, disputes and sources start open, while
 * changes and usage have to be toggled before their text can be read.
 */
function panelOf(view: QuestionView) {
  const { container, rerender } = render(<ChatBasisPanel view={view} focusSource={null} />)
  const find = (selector: string) => [...container.querySelectorAll<HTMLElement>(selector)]
  const inSection = (name: SectionName, selector: string) => find(`[data-section="${name}"] ${selector}`)
  return {
    find,
    // Renders into the same root, so the open sections survive unless the question id changes.
    // Leaving out `focus` resets it to null.
    show: (next: QuestionView, focus: string | null = null) =>
      rerender(<ChatBasisPanel view={next} focusSource={focus} />),
    // A section that is not shown gives an empty list, so toggling it clicks nothing and raises no
    // error.
    toggle: (name: SectionName) => inSection(name, '.panel-head').map((head) => fireEvent.click(head)),
    sections: () => find('section').map((section) => section.dataset.section),
    // A closed section has no body in the document, so the bodies that exist tell which sections
    // are open, in the order of display.
    open: () => find('.panel-body').map((body) => body.parentElement?.dataset.section),
    status: (name: SectionName) => inSection(name, '.panel-head span')[0],
    // Undefined while the section is closed. `textContent` joins neighbouring elements without a
    // space, which is why expected texts run together, as in "1,270.Claude disagrees".
    text: (name: SectionName) => inSection(name, '.panel-body')[0]?.textContent,
    /** Of the n-th source. */
    layers: (place: number) =>
      [...(find('.source')[place]?.querySelectorAll<HTMLElement>('[data-dot]') ?? [])].map((layer) => [
        layer.dataset.dot,
        layer.textContent,
      ]),
  }
}

it('does not begin with the all-clear where the last check of a deep answer has objected', async () => {
  const run = new QuestionRun({ tier: 'deep', staging: { revision: true } })
  // With the revision held back, the objection of the last check is still unanswered when the
  // engine is stopped, which is the state to be described.
  run.script.hold({ phase: 'revise' })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  // The pattern is anchored at the start because the first sentence is what matters: the
  // reservations must come before anything reassuring. Their number is left open.
  expect(panelOf(run.view()).text('summary')).toMatch(/^By Claude and GPT; GPT has \d reservations?/)
})

// The number is how many incremental reviews raise the objection: with 2 it is raised again after
// a revision and stays in dispute, with 1 the reviewer lets it go and the status becomes "None".
it.each([
  [
    'stays where the reviewer only approves of a careful text',
    2,
    '1',
    'GPT objects: The loan saves 1,270.Claude disagrees: It saves 620.',
  ],
  [
    'ends where the reviewer gives way to the reason',
    1,
    'None',
    'No point of the answer is left in dispute.',
  ],
])('a dispute over a deep answer %s', async (_, objections, status, told) => {
  // The same string goes into the reviewer's `newFacts` and the author's `kept`, so that the
  // reason given answers this very objection.
  const objection = 'The loan saves 1,270.'
  const kept = [{ objection, reason: 'It saves 620.' }]
  const run = new QuestionRun({ tier: 'deep' })
  run.script.rewrite({ phase: 'incremental_review', times: objections }, (reply) => ({
    ...reply,
    newFacts: [objection],
  }))
  run.script.rewrite({ phase: 'revise' }, () => ({ thesis: 'Ask the bank first.', removeIds: [], kept }))
  run.script.rewrite({ phase: 'revise', times: 1 }, () => ({ removeIds: [], kept }))
  await run.start()
  // Both cases end approved, so the different status below comes from the dispute itself and not
  // from the verdict of the review.
  expect(run.version.answer).toMatchObject({ review: 'approved' })
  const panel = panelOf(run.view())
  expect(panel.status('disputes')?.textContent).toBe(status)
  expect(panel.text('disputes')).toContain(told)
})

describe('the sections', () => {
  it('are fewer in the single tier, which has changes from its second version on', async () => {
    const panel = panelOf(await sampleView({ tier: 'single' }))
    expect(panel.sections()).toEqual(['sources', 'usage'])
    // The second argument holds the user's further messages. One message makes a second version,
    // and with it the changes section appears between the other two.
    panel.show(await sampleView({ tier: 'single' }, ['We move in two years.']))
    expect(panel.sections()).toEqual(['sources', 'changes', 'usage'])
    panel.toggle('changes')
    expect(panel.status('changes')?.textContent).toBe('additions: 1')
    expect(panel.text('changes')).toMatch(/^We move in two years\.ClaudeUnderstood: .+Handling.+claims: \d/)
  })

  it('open the disagreements once, survive a new version, and start afresh for another question', async () => {
    const [agreed, disputed] = [
      await sampleView(),
      await sampleView({ staging: { disagreement: 'in_reply' } }),
    ]
    // Disputes start open, so the first toggle closes them and the second opens the usage. The
    // disputed view then opens the disputes again by itself, which makes all four sections open.
    const panel = panelOf(agreed)
    panel.toggle('disputes')
    panel.toggle('usage')
    panel.show(disputed)
    expect(panel.open()).toEqual(['summary', 'disputes', 'sources', 'usage'])
    expect(panel.status('disputes')).toMatchObject({ textContent: '1', className: 'is-warn' })

    // Now the user closes the disputes after they have been opened for a disagreement. A version
    // without one and the return of the disputed view must not open them a second time.
    panel.toggle('disputes')
    panel.show(await sampleView({}, ['We move in two years.']))
    panel.show(disputed)
    expect(panel.open()).toEqual(['summary', 'sources', 'usage'])
    // A new question id remounts the sections: the usage that was opened and the disputes that
    // were closed are both forgotten, and the usual three are open.
    panel.show({ ...agreed, questionId: 'another' })
    expect(panel.open()).toEqual(['summary', 'disputes', 'sources'])
  })

  it('open the sources on a newly focused one, and bring it into view once', async () => {
    const scroll = vi.spyOn(HTMLElement.prototype, 'scrollIntoView')
    // Registered right after the spy is set, so the prototype is restored even when an expectation
    // below fails.
    onTestFinished(() => scroll.mockRestore())
    const view = await sampleView({ staging: { pages: true } })
    const panel = panelOf(view)
    // Closing the sources first proves that the focus on S2 opens them. The copied view then
    // forces another render with the same focus, which must not scroll again.
    panel.toggle('sources')
    panel.show(view, 'S2')
    panel.show({ ...view }, 'S2')
    // `contexts` holds the `this` of each call, so this one comparison checks both that there was
    // a single scroll and that it went to the second source.
    expect(scroll.mock.contexts).toEqual([panel.find('.source')[1]])
    expect(panel.find('.is-focused')).toEqual(scroll.mock.contexts)

    // The user closes the section while S2 is still in focus. Only a new focus may open it, so
    // another render with the old one leaves it closed.
    panel.toggle('sources')
    panel.show({ ...view }, 'S2')
    expect(panel.open()).not.toContain('sources')
  })
})

describe('the check summary', () => {
  it('follows a check from its start to a stop', async () => {
    const run = new QuestionRun({ tier: 'deep' })
    // Holding seat B's cross-check keeps the run in the middle of checking, so the panel can be
    // read before and after the stop.
    run.script.hold({ slot: 'B', phase: 'cross_check' })
    await run.start()
    const panel = panelOf(run.view())
    expect(panel.status('summary')?.textContent).toBe('In progress')
    expect(panel.text('summary')).toContain("GPT is checking Claude's 6 claims")

    // The 4000 milliseconds that pass before the stop are the "4.0 s" in the status below. The
    // wait of 0 after it lets the stop take effect before the view is read.
    await run.pass(4000)
    run.engine.stop()
    await run.pass(0)
    panel.show(run.view())
    expect(panel.status('summary')?.textContent).toBe('4.0 s · Deep')
    expect(panel.text('summary')).toContain('GPT did not finish checking ClaudeWritingNot organised yet')
  })

  it('counts the verdicts, the gravest first, and says that the seats disagree until a text settles it', async () => {
    const run = new QuestionRun({ tier: 'deep', staging: { disagreement: true } })
    // Holding the organising phase gives a moment at which the verdicts are in but no text has
    // settled them. Releasing it with `open` lets the answer be written.
    const writing = run.script.hold({ phase: 'organize' })
    await run.start()
    const panel = panelOf(run.view())
    expect(panel.text('summary')).toMatch(/^They disagree on a key claim\./)
    // Until there is an answer the section says when its content will come, rather than claiming
    // that nothing is in dispute.
    expect(panel.text('disputes')).toBe('Given once the answer is written')
    writing.open()
    await run.pass(0)
    panel.show(run.view())
    // The opening sentence about the disagreement is gone once the text is written, so the summary
    // now begins with the checks. The single wrong claim is listed ahead of the supported ones.
    expect(panel.text('summary')).toMatch(/^ChecksClaude/)
    expect(panel.text('summary')).toMatch(/claims: wrong 1, explicitly supported \d, conclusion /)
    expect(panel.text('summary')).toContain('Claude wrote it; GPT re-checked this full text')
  })
})

it('speaks of no claims, and of nobody who ordered them, where an answer claims nothing', async () => {
  const run = new QuestionRun()
  // No slot is named, so the replies of both seats lose their claims. The wording then has to
  // speak of the other's answer instead of a number of claims.
  run.script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, claims: [] }))
  const check = run.script.hold({ slot: 'B', phase: 'cross_check' })
  await run.start()
  const panel = panelOf(run.view())
  expect(panel.text('summary')).toContain("GPT is checking Claude's answer")
  // Seat A has finished its check while B's is held, so the two rows show the finished and the
  // running form of the same sentence.
  expect(seatRows(run.view(), run.version).map((row) => seatStateText(i18n.t, row, 'the other'))).toEqual([
    "Checked the other's answer",
    "Checking the other's answer",
  ])
  check.open()
  await run.pass(0)
  panel.show(run.view())
  // `[^W]+` lets no capital W stand between the last conclusion and the sources, so the part
  // headed "Writing" cannot be there: with no claims, nobody put them in order.
  expect(panel.text('summary')).toMatch(
    /^ChecksClaude checked GPT's answer: conclusion .+GPT checked Claude's answer: conclusion [^W]+SourcesNo/,
  )
})

it('names as open what the answer itself sets out as a disagreement, once', async () => {
  const panel = panelOf(await sampleView({ tier: 'deep', staging: { disagreement: true } }))
  // The staged disagreement is set out in the answer too, and must still count as 1 and not as 2.
  expect(panel.status('disputes')?.textContent).toBe('1')
  expect(panel.text('disputes')).toMatch(/^Can the existing pipes stay\?Claude\w+GPT/)
})

describe('the sources', () => {
  it('are called unused only by an answer that is there', async () => {
    const run = new QuestionRun({ staging: { pages: true } })
    // The pages are fetched by now but the answer is not written. Whether a source went unused can
    // be told only from an answer, so the page is listed without that remark.
    run.script.hold({ phase: 'cross_check' })
    await run.start()
    const panel = panelOf(run.view())
    expect(panel.text('sources')).toContain(trial.url)
    expect(panel.text('sources')).not.toContain('not used')
  })

  it('are used where only a small line in the reply names them', async () => {
    const run = new QuestionRun({ staging: { pages: true, author: ['passage'] } })
    // The reason of this edit is the small line that cites S2.
    const edits = [{ passage: 'no more to run', text: 'far more to run', reason: 'So it says [S2].' }]
    run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({ ...reply, edits }))
    await run.engine.run()
    const view = run.view()
    // Emptying the sections and the cited ids takes away every other mention, so only the edit's
    // reason can still mark a source as used. The versions are copied, which leaves the run's own
    // view as it was.
    const versions = view.versions.map(({ answer, ...version }) => ({
      ...version,
      answer: answer?.tier === 'quick' ? { ...answer, sections: [], citedSourceIds: [] } : answer,
    }))
    // S2 counts as used through the edit, so exactly one source is called unused. With no match at
    // all, `match` gives null and the expectation fails.
    expect(
      panelOf({ ...view, versions })
        .text('sources')
        ?.match(/not used/g),
    ).toHaveLength(1)
  })

  it('never let a page that was not read look checked', async () => {
    // Both addresses stand in the question, but only the second is refused, so a read page and an
    // unread one can be compared in the same panel.
    const view = await sampleView({
      question: `${trial.url} ${prices.url}`,
      pages: { [prices.url]: { status: 'robots_disallowed' } },
    })
    const panel = panelOf(view)
    expect(panel.status('sources')).toMatchObject({
      textContent: 'retrieved 1 · not retrieved 1',
      className: 'is-warn',
    })
    expect(panel.layers(0).map(([dot]) => dot)).toEqual(['ok', 'ok', 'ok'])
    // For an unread page only the fetch is a warning. The quote and the support are "none", since
    // without the page neither could be checked.
    expect(panel.layers(1)).toEqual([
      ['warn', "Not retrieved: the site's robots.txt does not allow automated reading of this page"],
      ['none', 'No quote given'],
      ['none', 'Support not checked by the other AI'],
    ])
    // Only the page that was read is a link; the address of the refused one is not.
    expect(screen.getAllByRole('link').map((link) => link.getAttribute('href'))).toEqual([trial.url])
    expect(panel.text('sources')).toContain(
      "of this page · Paste the page's content into the chat or drag it in.",
    )
  })

  it.each<[Partial<SourceRecord>, string, RegExp]>([
    [{ via: 'official_api' }, 'ok', /^Page retrieved · From the site's official API · \d\d:\d\d/],
    [{ status: 'blocked', refusal: 'ip_private' }, 'warn', /safety rules · Private network address$/],
    [{ status: 'http_error', httpStatus: 404 }, 'warn', /HTTP 404$/],
    [{ status: 'offline' }, 'none', /^Not retrieved: offline$/],
  ])('tell how the fetch ended: %o', async (change, dot, text) => {
    const view = await sampleView({ staging: { pages: true } })
    // Only the record is changed and the check layers stay, so the first layer, which tells of the
    // fetch, is the one to look at. Being offline gives "none", while a refusal or an HTTP error
    // gives "warn".
    const sources = view.sources.map((source) => ({ ...source, record: { ...source.record, ...change } }))
    expect(panelOf({ ...view, sources }).layers(0)[0]).toEqual([dot, expect.stringMatching(text)])
  })

  it('are named by the address that was cited, where a redirect ended at a login host', async () => {
    const view = await sampleView({ staging: { pages: true } })
    const finalUrl = 'https://login.example/?next=1'
    // `as const` keeps the status a literal type, so the changed record still fits SourceRecord.
    const change = { status: 'login_required', finalUrl, title: 'Sign in', publisher: 'Login Ltd' } as const
    const sources = view.sources.map((source) => ({ ...source, record: { ...source.record, ...change } }))
    const panel = panelOf({ ...view, sources })
    // The title, publisher and final address all belong to the login page, so the source goes by
    // the address that was cited and none of the three may show.
    expect(panel.find('.source__title')[0]?.textContent).toBe(trial.url)
    expect(panel.text('sources')).not.toMatch(/login\.example|Sign in|Login Ltd/)
  })

  it('say which claim quotes words that its page or file lacks', async () => {
    const materialText = async () => 'The deposit is two months’ rent.'
    const run = new QuestionRun({ question: trial.url, options: { materialText } })
    await run.engine.run()
    // Registered after the first run, so it applies to the answer to the message sent below. The
    // clone keeps the scripted reply itself unchanged.
    run.script.rewrite({ slot: 'A', phase: 'respond' }, (reply) => {
      const { answer } = structuredClone(reply) as { answer: { claims: Record<string, unknown>[] } }
      const quotes = ['S1', 'M1'].map((sourceId) => ({
        sourceId,
        text: 'three months’ rent',
        kind: 'verbatim',
      }))
      // The claim quotes "three months’ rent" from both the page and the file, while the file says
      // two months. Both quotes are therefore missing from their sources.
      Object.assign(answer.claims[0] ?? {}, { text: 'It is three months.', quotes })
      return { ...reply, answer }
    })
    run.engine.interject('See the lease.', 'soft', [{ id: 'M1', title: 'Lease' }])
    await run.engine.run()
    expect(replyLine(i18n.t, run.view(), run.version).text).not.toContain(new URL(trial.url).host)
    // The materials are emptied to show that the missing quote is still reported for a file that
    // is not in the list.
    const panel = panelOf({ ...run.view(), materials: [] })
    // Two quotes are missing but they belong to one claim, and claims are what is counted, hence
    // 1.
    expect(panel.text('summary')).toContain('but 1 claim quotes words that are not in the source.')
    const missing = 'Page retrieved, but the quoted text was not found in it'
    expect(panel.layers(0)[1]).toEqual(['warn', `${missing}Claim: It is three months.`])
    expect(panel.text('sources')).toContain('not found in this fileClaim: It is three months.')
  })

  it('list a page once that had no room with one message and was read with the next', async () => {
    const view = await sampleView({ staging: { pages: true } })
    const noRoom = (sourceId: string, requestUrl: string) => ({
      record: sourceRecord({ sourceId, requestUrl, status: 'source_limit' }),
      layers: null,
    })
    // S8 has the address of a page that was read under another id, so the two make one entry: the
    // list keeps its length and nothing counts as not retrieved.
    const panel = panelOf({ ...view, sources: [noRoom('S8', trial.url), ...view.sources] })
    const read = `retrieved ${view.sources.length}`
    expect(panel.find('.source')).toHaveLength(view.sources.length)
    expect(panel.status('sources')).toMatchObject({ textContent: `${read} · not retrieved 0`, className: '' })
    // With an address that no other source shares, the same record stays an entry of its own and
    // the second number becomes 1.
    panel.show({ ...view, sources: [noRoom('S8', 'https://unread.example/'), ...view.sources] })
    expect(panel.status('sources')?.textContent).toBe(`${read} · not retrieved 1`)
  })

  it('say that the web was off rather than that there are none', async () => {
    const panel = panelOf(await sampleView({ web: 'off' }))
    expect(panel.status('sources')?.textContent).toBe('Web off')
    expect(panel.text('sources')).toBe(
      'Web access is off for this whole conversation; external facts were not checked live.',
    )
  })

  it('name who proposed a page that was not opened, also where that was after the first answers', async () => {
    const view = await sampleView({ tier: 'deep' })
    const detail = 'https://notes.example.org/'
    // Added to the first version of the sample before the panel is rendered. The slot is what the
    // panel turns into the name of the seat, here Claude for A.
    view.versions[0]?.diagnostics.push({ code: 'page_not_opened', slot: 'A', detail })
    expect(panelOf(view).text('sources')).toContain(`${detail}proposed by Claude`)
  })

  it('name a statement that the other seat did not confirm, with its reason', async () => {
    const run = new QuestionRun({ staging: { pages: true, statement: true } })
    // The confirming call itself fails, so the statement is not confirmed. It has to be listed as
    // not adopted, with the reason, and counted that way in the summary.
    run.script.fail({ phase: 'source_confirm' }, 'failed')
    await run.engine.run()
    const panel = panelOf(run.view())
    expect(panel.text('sources')).toMatch(/ \[\d\] Not adopted: The other seat did not confirm/)
    expect(panel.text('summary')).toContain('adopted: 0; supplements: 0; not adopted: 1')
  })
})

it('tells how much of each material was read, and why one was not taken', async () => {
  const view = await sampleView({ web: 'off' })
  const bills: MaterialView = {
    id: 'M1',
    title: 'bills.pdf',
    fileName: 'bills.pdf',
    extension: 'pdf',
    bytes: 9000,
    chars: 4000,
    status: 'accepted',
    reason: null,
    questionVersion: 1,
    addedAt: 0,
    truncated: true,
    extraction: 'pdf',
    extractionLimitations: ['Page 3 is a scan.'],
  }
  // The copy keeps `truncated` and the reading limits of the first file. The pattern below goes
  // straight from the title to "Not taken", so neither may be mentioned for a file that was
  // refused.
  const refused: MaterialView = { ...bills, id: null, title: 'plan.pdf', status: 'rejected', reason: 'empty' }
  const panel = panelOf({ ...view, materials: [bills, refused] })
  expect(panel.text('sources')).toMatch(
    /bills\.pdfProvided by you · the AIs see only the first partReading limits and unread partsplan\.pdfNot taken: \w/,
  )
  fireEvent.click(screen.getByText('Reading limits and unread parts'))
  // Awaited because the limits are looked for only after the click has opened their details.
  expect(await screen.findByText('Page 3 is a scan.')).toBeDefined()
})

describe('the usage', () => {
  it.each([
    ['quick', '0 · for each message at most 3 by both seats together, and 4 pages', 2],
    ['deep', '0 · for each message at most 24 by both seats together, and 20 pages', 2],
    ['single', '0 · for each message at most 3, and 8 pages', 1],
  ] as const)('shows how many pages a %s question may really read', async (tier, text, seats) => {
    // The usage starts closed, so it has to be opened before its cells can be found. The same text
    // stands once for each seat: twice with two seats, once in the single tier.
    panelOf(await sampleView({ tier })).toggle('usage')
    expect(screen.getAllByRole('cell', { name: text })).toHaveLength(seats)
  })

  it('counts every search of a seat and quotes the first five queries', async () => {
    const view = await sampleView({ tier: 'single' })
    // Two of the eight queries are empty. All eight count as searches, but the quotes skip the
    // empty ones and stop after five, so "f" is left out.
    const webSearches = ['a', '', 'b', 'c', '', 'd', 'e', 'f'].map((query, id) => ({ id: String(id), query }))
    const panel = panelOf({
      ...view,
      timing: { ...view.timing, phases: view.timing.phases.map((row) => ({ ...row, webSearches })) },
    })
    panel.toggle('usage')
    expect(panel.status('usage')?.textContent).toBe('calls 1 · output 500 tokens · cost not reported')
    expect(screen.getByText('Claude searched the web on its own: 8 — “a”, “b”, “c”, “d”, “e”')).toBeDefined()
  })

  it('does not guess the time of a call that a restart cut off', async () => {
    const run = new QuestionRun()
    run.script.hold({ slot: 'B', phase: 'cross_check' })
    await run.start()
    // The restart comes while B's check is still running, so its end was never recorded. The panel
    // must say that the time is unknown in the summary, in the table and beside the phase, instead
    // of working one out.
    run.restart()
    const panel = panelOf(run.view())
    panel.toggle('usage')
    const unknown = 'Application closed before completion; actual consumption is unknown.'
    expect(panel.status('summary')?.textContent).toBe(unknown)
    expect(screen.getByRole('cell', { name: unknown })).toBeDefined()
    expect(panel.text('usage')).toContain(`Cross-check ${unknown}`)
    expect(screen.getByText('Before the restart: unfinished.')).toBeDefined()
  })
})
