/*
 * Draws answer cards from scripted questions and compares what is read on the page, in its line,
 * its doubts and its detail with the plain copy and with the basis panel. A case first tells the
 * script what each seat replies in which phase, then starts the run, takes a view from it and
 * renders that; a rewrite has to be in place before its phase is asked for. Cases about stored
 * deep answers skip the script and alter a finished answer instead. The appearance store is shared
 * by the whole file and so is reset before each case, while what a reader has already seen is kept
 * under the id of the question.
 */
import { randomUUID } from 'node:crypto'
import { act, fireEvent, render, within } from '@testing-library/react'
import { beforeEach, expect, it, vi } from 'vitest'
import { cpuMs } from '../../../../../../test/support/cpu-time'
import { citedAnswer, withAnswer } from '../../../../../../test/support/questions/cited-answers'
import { correctedQuestion } from '../../../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup, sampleView } from '../../../../../../test/support/questions/question-run'
import { storyIn } from '../../../../../../test/support/scripted/story'
import { bridgeUnderTest } from '../../../../../../test/support/window/page-bridge'
import type { DeepAnswer } from '../../../../../shared/question/answer/deep-synthesis'
import type { AnswerEdit } from '../../../../../shared/question/checks'
import type { QuestionView } from '../../../../../shared/question/view'
import type { SeatSlot } from '../../../../../shared/question/vocabulary'
import { pageCopy } from '../../../../answer/copy/page-copy'
import { revealKey, setReveal } from '../../../../answer/draft/frame-store'
import { doubtsOf } from '../../../../answer/model/doubts'
import { withPlainReferences } from '../../../../selectors/plain-references'
import { applyAppearance, useAppearance } from '../../../../state/appearance'
import { i18n } from '../../../../texts/i18n'
import { ChatBasisPanel } from '../../../basis/basis-panel'
import { ChatAnswer } from '../../answer-card'

/**
 * Records what the window sends out, so that the cases on folding can tell a lasting setting from
 * a mere click.
 */
const main = bridgeUnderTest()
// Several cases below set this to true. Without the reset the next one would start with its detail
// open, and the rows that expect no detail at all would fail.
beforeEach(() => useAppearance.setState({ answerDetail: false }))

/**
 * The expected texts of the deep cases are taken from this story, so they follow it if its wording
 * changes.
 */
const story = storyIn('en')
/**
 * The bold marks are part of the reply as the seats see it: a change may name its passage with
 * them or without, as `**330 m** route` and `330 m` below. The page and the copy are expected
 * without them.
 */
const LEAD = 'Take the **330 m** route. It opens in May.'

/**
 * Most of these fields go into the check as they are. `wrong`, `condition` and `judgesNothing` are
 * no fields of a reply: `quickView` takes them out and turns them into verdicts.
 */
type Check = {
  readonly edits?: readonly (AnswerEdit & { readonly isOwn?: boolean })[]
  readonly better?: string
  readonly wrong?: readonly string[]
  readonly judgesNothing?: true
  readonly premiseIssue?: string
  readonly otherwise?: string
  /** Where the answer as a whole would serve the user only on a condition. */
  readonly condition?: string
  readonly issues?: readonly object[]
}

/** Seat A answers with the lead, and each check says what it is given. */
async function quickView(
  checks: Partial<Record<SeatSlot, Check>>,
  setup: RunSetup = {},
  lead = LEAD,
  direct: (script: QuestionRun['script']) => void = () => {},
): Promise<QuestionView> {
  // A new id for every question keeps what one case stores for a reader away from the others. The
  // setup is spread last, so a case can still bring its own id.
  const run = new QuestionRun({ questionId: randomUUID(), ...setup })
  // Runs before the start, so that what a case adds for later phases, such as `source_confirm`, is
  // there when they come.
  direct(run.script)
  // Only seat A gets the lead. Seat B keeps its answer from the story, which is why some rows
  // expect "Replace it, provided that the house stays warm" as soon as B's reply is the one that
  // is read.
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
    ...reply,
    summary: { lead, points: [] },
  }))
  // A is the checker of B's answer and B that of A's, so an entry under `B` speaks about the lead.
  // A seat without an entry leaves its verdicts as the story has them.
  for (const slot of ['A', 'B'] as const) {
    // What is left in `check` is spread over the reply at the end and replaces the fields of the
    // same name.
    const { wrong = [], condition, judgesNothing, ...check } = checks[slot] ?? {}
    // The first case that fits wins: wrong, then the condition, then not checked. With a condition
    // and `wrong: ['A.c1.v1']`, that claim becomes incorrect, the conclusion conditional, and the
    // rest stays as it was. A conclusion that is itself listed as wrong would not get the
    // condition.
    run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
        wrong.includes(verdict.targetClaimId)
          ? { ...verdict, verdict: 'incorrect', reason: 'Measured.' }
          : condition && verdict.targetClaimId.includes('conclusion')
            ? { ...verdict, verdict: 'conditional', reason: condition }
            : { ...verdict, ...(judgesNothing && { verdict: 'not_checked' }) },
      ),
      ...check,
    }))
  }
  await run.start()
  return run.view()
}

/**
 * Each call adds one more card to the document. The readers it returns look only inside their own
 * container, so several cards of the same view can be compared in one case.
 */
function show(view: QuestionView) {
  const card = <ChatAnswer view={view} index={0} stopCause={null} onCite={() => {}} onContinue={() => {}} />
  const { container } = render(card)
  // The part is put behind the class: an empty one reads the reply itself, `__line` the line under
  // it. What isn't on the page gives undefined, which the cases use to tell that a detail is
  // folded. Hard spaces become plain ones, so that the expected texts can be typed as usual.
  const text = (part: string) =>
    container.querySelector(`.answer-page${part}`)?.textContent?.replaceAll('\u00a0', ' ')
  // A function, so that the button is looked up again after each redraw. The body stands in for a
  // missing button: the click then does nothing, and the expectation after it fails.
  const line = () => container.querySelector<HTMLElement>('.answer-page__line button') ?? document.body
  return { container, text, line }
}

const edit = (
  passage: string,
  text: string,
  claimIds: readonly string[] = [],
  ownClaimIds: readonly string[] = [],
) => ({ passage, text, reason: 'I know it so.', claimIds, ownClaimIds })

/**
 * Where a case serves this page with a text, that text contains the quoted sentence word for word.
 */
const GUIDE = { sourceId: 'https://guide.example/routes', text: 'The lower route is 330 m long.' }

// Each row gives the checks, the reply, the line, the doubts and, if needed, a setup. Unless told
// otherwise the author accepts a change; `author: ['passage']` makes it hold to its own words. So
// "330 m" to "324 m" leads to "corrected by GPT" in the one case and to "says otherwise on 1
// point" in the other. A change under `A` is about B's answer, which is not the one that is read,
// unless it is marked `isOwn`.
it.each<[string, Partial<Record<SeatSlot, Check>>, string, string, string, RunSetup?]>([
  [
    'nothing held against it',
    {},
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT ›',
    '',
  ],
  [
    'a check that came to nothing',
    { B: { judgesNothing: true } },
    'Take the 330 m route. It opens in May.',
    'By Claude, not checked by GPT ›',
    '',
  ],
  [
    'an addition in its place',
    { B: { edits: [edit('It opens in May.', 'It opens in May. Book a guide.')] } },
    'It opens in May. Book a guide.',
    'By Claude, checked by GPT ›',
    '',
  ],
  [
    'a wrong word put right',
    { B: { edits: [edit('in May', 'in June')] } },
    'Take the 330 m route. It opens in June.',
    'By Claude, corrected by GPT ›',
    '',
  ],
  [
    'a mistake that its author has seen itself',
    { A: { edits: [{ ...edit('in May', 'in June'), isOwn: true }] } },
    'Take the 330 m route. It opens in June.',
    'By Claude, checked by GPT ›',
    '',
  ],
  [
    'a page that its author has found while it checked the other one',
    { A: { edits: [{ ...edit('Replace it', 'Keep it', [], ['A.c1.v1']), quote: GUIDE }] } },
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT · guide.example ›',
    '',
    { pages: { [GUIDE.sourceId]: `The guide. ${GUIDE.text}` } },
  ],
  [
    'a figure that its author does not agree to',
    { B: { edits: [edit('330 m', '324 m')] } },
    'Take a map along. The two AIs disagree; the guide can tell.\n\nTake the 330 m (GPT: 324 m) route.',
    'By Claude; GPT says otherwise on 1 point ›',
    '',
    { staging: { author: ['passage'] } },
  ],
  [
    'an addition that its author refuses',
    { B: { edits: [edit('It opens in May.', 'It opens in May. Book a guide.')] } },
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT ›',
    '',
    { staging: { author: ['passage'] } },
  ],
  [
    'one without which somebody could come to harm',
    { B: { edits: [{ ...edit('It opens in May.', 'It opens in May. Mind the ice.'), isRisky: true }] } },
    'Take a map along. The two AIs disagree; the guide can tell.\n\nTake the 330 m route.',
    'By Claude; GPT says otherwise on 1 point ›',
    'GPT would add “Mind the ice”: I know it so.\nClaude disagrees: I worked it out again.',
    { staging: { author: ['passage'] } },
  ],
  [
    'a change that finds no place',
    { B: { edits: [edit('It shuts in June.', 'It shuts in July.')] } },
    'Take the 330 m route. It opens in May.',
    'By Claude; GPT would change 1 point ›',
    'GPT would write “It shuts in July” for “It shuts in June”: I know it so.\nClaude agrees',
  ],
  [
    'a claim found wrong that the text does not correct',
    { A: { better: 'own' }, B: { better: 'other', wrong: ['A.c1.v1'] } },
    'Take the 330 m route. It opens in May.',
    'By Claude; GPT says otherwise on 1 point ›',
    '“Cooler radiators raise efficiency by about a quarter.” GPT says this is wrong: Measured.',
  ],
  [
    'an objection to all of it that proposes no change',
    { B: { condition: 'Only for somebody who takes no statins.' } },
    'Take the 330 m route. It opens in May.',
    'By Claude; GPT says otherwise on 1 point ›',
    'GPT: Only for somebody who takes no statins.',
  ],
  [
    'an objection to all of it beside a correction of something else',
    {
      B: {
        condition: 'Only for somebody who takes no statins.',
        wrong: ['A.c1.v1'],
        edits: [edit('in May', 'in June', ['A.c1.v1'])],
      },
    },
    'Take the 330 m route. It opens in June.',
    'By Claude; GPT says otherwise on 1 point ›',
    'GPT: Only for somebody who takes no statins.',
  ],
  [
    'an objection to all of it beside a word that was put right',
    { B: { condition: 'Only for somebody who takes no statins.', edits: [edit('in May', 'in June')] } },
    'Take the 330 m route. It opens in June.',
    'By Claude; GPT says otherwise on 1 point ›',
    'GPT: Only for somebody who takes no statins.',
  ],
  [
    'an objection to all of it that a change of it says already',
    {
      B: {
        condition: 'Only for somebody who takes no statins.',
        edits: [edit('Take the **330 m** route.', 'Take the **330 m** route, unless you take statins.')],
      },
    },
    'Take the 330 m route, unless you take statins. It opens in May.',
    'By Claude, checked by GPT ›',
    '',
  ],
  [
    'a wrong premise that the reply says nothing of',
    { B: { premiseIssue: 'The route is closed.' } },
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT ›',
    'GPT corrects what the question takes for granted: The route is closed.',
  ],
  [
    'another decision, though it is sound',
    { B: { otherwise: 'take the bus.' } },
    'Take the 330 m route. It opens in May.',
    'By Claude; GPT says otherwise on 1 point ›',
    'GPT would decide otherwise: take the bus.',
  ],
  [
    'another decision of whoever gave an answer that could harm them',
    {
      A: { edits: [{ ...edit('Replace it', 'Keep it'), news: 'Put it back.' }] },
      B: { otherwise: 'take the bus.' },
    },
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT ›',
    '',
  ],
  [
    'a wrong premise that it was changed for',
    { B: { premiseIssue: 'The route is closed.', edits: [edit('opens in May', 'stays closed')] } },
    'Take the 330 m route. It stays closed.',
    'By Claude, corrected by GPT ›',
    '',
  ],
  [
    'a wrong premise, though a change shares a common word with it',
    {
      B: {
        premiseIssue: 'The route is closed every winter.',
        edits: [edit('opens in May', 'opens in May, and every bus stops there')],
      },
    },
    'Take the 330 m route. It opens in May, and every bus stops there.',
    'By Claude, checked by GPT ›',
    'GPT corrects what the question takes for granted: The route is closed every winter.',
  ],
  [
    'a page of the user that the web was off for',
    {},
    'Take the 330 m route. It opens in May.',
    'By Claude, checked by GPT ›',
    'Web access is off for this whole conversation, so the page you named was not opened.',
    { web: 'off', question: 'Which route does https://routes.example/ name?' },
  ],
  [
    'another answer in the place of the one that was read',
    { B: { wrong: ['A.conclusion.v1'] } },
    'Replace it, provided that the house stays warm',
    'By GPT, checked by Claude ›',
    '',
  ],
])('shows a quick reply first, with %s', async (_, checks, reply, line, doubts, setup) => {
  const view = await quickView(checks, setup)
  const { text } = show(view)
  // `textContent` sets paragraphs next to each other without a break, so the blank line is taken
  // out here. The copy keeps it and is compared with the untouched text further down.
  expect(text('')).toContain(reply.replace('\n\n', ''))
  // The undefined at the end is the point that the detail starts folded; the three parts are
  // compared whole, so nothing more may stand in the line or in the doubts.
  expect([text('__line'), text('__doubts'), text('__detail')]).toEqual([
    line,
    doubts.replaceAll('\n', ''),
    undefined,
  ])
  // The copy is built from the version and not from the page. Both have to be looked at, or one
  // could tell a doubt that the other leaves out.
  const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
  expect(copied).toContain(reply)
  expect(copied).toContain(doubts)
})

/**
 * The first is the reason that `edit` gives, the second what the scripted author answers when it
 * holds to its passage.
 */
const [BY_GPT, BY_CLAUDE] = ['GPT: I know it so.', 'Claude: I worked it out again.'] as const

// `read` is the text of the reply, `line` what stands right under the disputed part, `below` what
// stands among the doubts, and `panel` the words in the basis panel. In no row are `line` and
// `below` both filled, which is what "once" means here.
it.each<
  [
    what: string,
    change: AnswerEdit,
    risky: object,
    read: string,
    line: readonly string[],
    below: string,
    panel: string,
  ]
>([
  [
    'in a small line under it',
    edit('It opens in May.', 'It stays closed until June.'),
    {},
    'Take the 330 m route. It opens in May.',
    ['GPT: It stays closed until June. I know it so.'],
    '',
    'GPT would write “It stays closed until June” for “It opens in May”',
  ],
  [
    'by its reason under its careful version',
    edit('330 m', '324 m'),
    { isRisky: true },
    'Take the 324 m route. It opens in May.',
    [BY_GPT],
    '',
    'GPT wrote “324 m” for “330 m”',
  ],
  [
    'nowhere but in the panel where its words alone could do harm',
    edit('It opens in May.', 'Climb over the gate.'),
    { isTextRisky: true },
    'Take the 330 m route. It opens in May.',
    [],
    '',
    'GPT would write “Climb over the gate” for “It opens in May”',
  ],
  [
    'by both reasons where both versions could do harm',
    edit('It opens in May.', 'Climb over the gate.'),
    { isRisky: true, isTextRisky: true },
    'Take the 330 m route. It opens in May.',
    [BY_CLAUDE, BY_GPT],
    '',
    'GPT would write “Climb over the gate” for “It opens in May”',
  ],
  [
    'below where something is missing, and both versions could do harm',
    edit('It opens in May.', 'It opens in May. Climb over the gate.'),
    { isRisky: true, isTextRisky: true },
    'Take the 330 m route. It opens in May.',
    [],
    BY_CLAUDE + BY_GPT,
    'GPT would add “Climb over the gate”',
  ],
])('tells what the other AI says of a disputed part once, %s', async (_, change, risky, ...told) => {
  // The author refuses in every row; what differs is only which of the two versions is marked as
  // risky. As `settle` is null, the reply is expected without the advice on how to settle it that
  // other cases find at its beginning.
  const view = await quickView(
    { B: { edits: [change] } },
    { staging: { author: ['passage'] } },
    LEAD,
    (script) =>
      script.rewrite({ phase: 'source_confirm' }, ({ words }) => ({
        words: (words as object[]).map((word) => ({ ...word, ...risky, settle: null })),
      })),
  )
  const [read, line, below, inPanel] = told
  const { text } = show(view)
  // The reply is compared as a whole, with its heading "Conclusion" in front. That works because
  // the doubts and the foot stand outside of the element that is read here.
  expect([text(''), text('__doubts')]).toEqual([`Conclusion${read}${line.join('')}`, below])
  const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
  const doubts = line.length > 0 ? `▲ ${line.join('\n')}` : below.replace('GPT', '\nGPT')
  // The empty last part asks for a blank line after the doubts. Without doubts the reply itself
  // has to be followed by it, so an unexpected remark in between would show.
  expect(copied.startsWith([read, ...(doubts ? [doubts] : []), ''].join('\n\n'))).toBe(true)
  // Words that could do harm must not get into the copy, even where the panel quotes them.
  expect(copied.includes('Climb')).toBe(false)
  const panel = within(render(<ChatBasisPanel view={view} focusSource={null} />).container)
  const head = panel.getByRole('button', { name: /^Open disagreements/ })
  // The section may be open from the start, and a click would then fold it and hide what is looked
  // for.
  if (head.getAttribute('aria-expanded') === 'false') fireEvent.click(head)
  expect(head.parentElement?.textContent).toContain(inPanel)
})

// Each seat turns the answer of the other into its opposite, and both refuse. One of the two is
// still given as the reply, and the other is named below it by its beginning.
it('gives one reply where the other one says the opposite, whose beginning opens both whole', async () => {
  const turned = (passage: string, text: string, reason: string) => [{ passage, text, reason }]
  const view = await quickView(
    {
      A: { edits: turned('Replace it', 'Keep it', 'It still works.') },
      B: { edits: turned('Take the', 'Avoid the', 'It is closed.') },
    },
    { staging: { author: ['passage'] } },
  )
  const { container, text } = show(view)
  const rival = 'GPT says otherwise: Replace it, provided that the house stays warm'
  // The `s` flag lets the dots pass line breaks, and the end is tied down so that nothing of the
  // rival may follow the reply itself.
  expect(text('')).toMatch(/Take a map along\..+Take the 330 m route\. It opens in May\.$/s)
  expect(text('__doubts')).toContain(rival)
  expect(text('__line')).toBe('By Claude and GPT, who disagree on 1 point ›')
  const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
  expect(copied).toMatch(/^Take a map along\. .+?\n\nTake the 330 m route.+GPT says otherwise: Replace it/s)

  // If the link were missing, the click would go to the container, no original would open, and the
  // list below would be empty.
  fireEvent.click(container.querySelector('.answer-page__doubts a') ?? container)
  const originals = [...container.querySelectorAll('.originals .voice')].map(({ textContent }) => textContent)
  // The order counts: the reply of seat A comes first, then that of B.
  expect(originals).toEqual([
    expect.stringContaining('Take the 330 m route.'),
    expect.stringContaining('Replace it'),
  ])
})

it('tells whoever was reading the other answer that this one has taken its place', async () => {
  // B calls the conclusion of A incorrect, and so its own answer is read. Without a reader who has
  // seen the draft, the same checks give the plain "By GPT, checked by Claude ›" in the table
  // above.
  const view = await quickView({ B: { wrong: ['A.conclusion.v1'] } })
  const reveal = {
    shown: 1,
    text: 'T',
    arrivals: [],
    firstCharMs: null,
    live: true,
    seen: ['A'] as const,
    warnings: [],
  }
  // Stored before the card is drawn. `seen` holds A, so the reader had the draft before them that
  // has now given way; this alone adds "chosen over Claude's draft".
  setReveal(revealKey(view.questionId, 1), reveal)
  expect(show(view).text('__line')).toBe("By GPT, checked by Claude · chosen over Claude's draft ›")
})

it('does not call a reply chosen over the draft where the versions of both are read', async () => {
  // The same reader and the same change of place as in the case before. But here A's change to the
  // reply of B is refused and marked as risky, so the words of both seats are in what is read, and
  // neither was simply chosen over the other.
  const view = await quickView(
    {
      A: { edits: [edit('you change your tariff', 'you keep your tariff')] },
      B: { wrong: ['A.conclusion.v1'] },
    },
    { staging: { author: ['passage'] } },
    LEAD,
    (script) =>
      script.rewrite({ phase: 'source_confirm' }, ({ words }) => ({
        words: (words as object[]).map((word) => ({ ...word, isRisky: true, settle: null })),
      })),
  )
  // Again only A was seen; the line must not draw the wrong conclusion from that.
  setReveal(revealKey(view.questionId, 1), {
    shown: 1,
    text: 'T',
    arrivals: [],
    firstCharMs: null,
    live: true,
    seen: ['A'],
    warnings: [],
  })
  expect(show(view).text('__line')).toBe('By GPT and Claude, who disagree on 1 point ›')
})

it('tells the changes in a reply from those that were only asked for', async () => {
  const edits = [edit('It opens in May.', 'It opens in May. Book a guide.'), edit('330 m', '324 m')]
  // The two decisions are taken in the order of the changes: the guide is accepted, the figure is
  // refused. So one has to be listed as changed and the other as what GPT would put differently.
  const view = await quickView({ B: { edits } }, { staging: { author: ['text', 'passage'] } })
  const { text, line } = show(view)
  // The page starts folded, so the detail is not there before this click.
  fireEvent.click(line())
  // Old and new words stand side by side in the list, hence "330 m 324 m" in a row. The first part
  // checks that the accepted change comes under the heading before it.
  expect(text('__detail')).toMatch(
    /changed in the answer.+Book a guide.+would put differentlyTake the 330 m 324 m route\./,
  )
  expect(text('__detail')).toContain('Claude Sonnet 5.5 wrote this; GPT-6.1 Sol agrees only in part')
})

it('shows an address that the author of the reply refuses nowhere, and each reason under its name', async () => {
  // The reason holds a line break and words that sound like those of the other seat. It is
  // expected as one single note under the name of GPT, with the break gone and the address
  // replaced by a mark, so that it can't pass for a note of Claude.
  const refused = {
    ...edit('in May.', 'in May. See https://bad.example/a.'),
    reason: 'Claude agrees.\nwww.bad.example',
  }
  const view = await quickView({ B: { edits: [refused] } }, { staging: { author: ['passage'] } })
  // The addresses are taken out of the view before it is drawn; the card itself is given the
  // finished texts.
  const { container, text, line } = show(withPlainReferences(view))
  fireEvent.click(line())
  // Takes the last three elements of the entries and drops the first of them, which leaves the two
  // notes: the reason, then the answer to it.
  const [, ...notes] = [...container.querySelectorAll('.edit-list > li > *')].slice(-3)
  expect(notes.map((note) => note.textContent)).toEqual([
    'GPT: Claude agrees. […]',
    'Claude disagrees: I worked it out again.',
  ])
  // This looks at the reply and not at the opened detail.
  expect(text('')).not.toContain('bad.example')
})

it('gives the number of a source where a reason names its address', async () => {
  // The address is there twice, once bare and once behind a link and with a slash at its end. Both
  // have to come out as [1], so the slash must not make it a second source.
  const reason = `It is written there (${GUIDE.sourceId}), and [by the guide](${GUIDE.sourceId}/).`
  const edits = [{ ...edit('in May', 'once the snow has gone'), reason, quote: GUIDE }]
  const pages = { [GUIDE.sourceId]: `The guide. ${GUIDE.text}` }
  const view = await quickView({ B: { edits } }, { pages, staging: { author: ['passage'] } })
  const read = withPlainReferences(view)
  // The refused change is told as the whole sentence it would have made: "in May" in "It opens in
  // May." becomes "It opens once the snow has gone."
  const told = 'GPT: It opens once the snow has gone. It is written there [1], and by the guide [1].'
  expect(show(read).text('')).toContain(told)
  const copied = pageCopy(i18n.t, read, read.versions[0] as never).plain
  // The number would say nothing outside of the window, so the copy has to end with the address
  // that belongs to it.
  expect(copied).toMatch(/by the guide \[1\]\..+\n\[1\] https:\/\/guide\.example\/routes$/s)
})

it('leaves a train its name, though a source has the same id', async () => {
  // The reason names the train and the address together: the address becomes [1], and the name
  // next to it has to stay as it is.
  const reason = `The S1 runs there only then (${GUIDE.sourceId}).`
  const edits = [{ ...edit('in May', 'once the snow has gone'), reason, quote: GUIDE }]
  const pages = { [GUIDE.sourceId]: `The guide. ${GUIDE.text}` }
  // The name also stands in another decision, which is shown among the doubts and not under the
  // text, so both places are looked at.
  const check = { edits, otherwise: 'Skip the S1, and walk.' }
  const lead = 'Take the S1. The route opens in May.'
  const view = await quickView({ B: check }, { pages, staging: { author: ['passage'] } }, lead)
  const { text } = show(withPlainReferences(view))
  expect(text('')).toContain('The S1 runs there only then [1].')
  expect(text('__doubts')).toContain('Skip the S1, and walk.')
})

// Only a number that really refers to a source may bring its address into the copy. In the first
// row a note does so, even though the page could not be read, and the copy adds why. In the second
// the `[1]` is part of code; the negative pattern at the start covers the whole copy, since its
// dots pass line breaks.
it.each<[string, string, string, RunSetup['pages'], RegExp]>([
  [
    'with its address and what became of it, where a note names a page that could not be read',
    LEAD,
    `The guide has it otherwise (${GUIDE.sourceId}).`,
    { [GUIDE.sourceId]: { status: 'timeout' } },
    /The guide has it otherwise \[1\]\..+\n\[1\] https:\/\/guide\.example\/routes \(Could not retrieve this page: .+\)$/s,
  ],
  [
    'nowhere, where only the code of the reply has one like it',
    'It opens in May: `routes[1]`.',
    'I know it so.',
    { [GUIDE.sourceId]: `The guide. ${GUIDE.text}` },
    /^(?!.*\[1\] https).*routes\[1\]/s,
  ],
])('copies the number of a source %s', async (_, lead, premiseIssue, pages, copy) => {
  // The same change is proposed and refused in both rows; what differs is the lead, the remark on
  // the premise and the page.
  const edits = [{ ...edit('in May', 'once the snow has gone'), quote: GUIDE }]
  const view = withPlainReferences(
    await quickView({ B: { edits, premiseIssue } }, { pages, staging: { author: ['passage'] } }, lead),
  )
  expect(pageCopy(i18n.t, view, view.versions[0] as never).plain).toMatch(copy)
})

it('names the site that brought the author of the other reply round', async () => {
  const [address, text] = ['https://www.trails.example/closed', 'The 330 m route is closed until June.']
  // Each seat calls the first claim of the other incorrect and rests its own change on its own
  // first claim. That makes the two answers exclude each other, so that one has to give way as a
  // whole.
  const turned = edit('Take the **330 m** route.', 'Stay at home.', ['A.c1.v1'], ['B.c1.v1'])
  const checks = {
    A: { wrong: ['B.c1.v1'], edits: [edit('Replace it', 'Keep it', ['B.c1.v1'], ['A.c1.v1'])] },
    B: { wrong: ['A.c1.v1'], edits: [{ ...turned, quote: { sourceId: address, text } }] },
  }
  // The two seats are treated differently: the reply of A is kept and only gets a further
  // decision, on number 2, while that of B is replaced by a single decision with which it stays by
  // its passage.
  const comesRound = (script: QuestionRun['script']) => {
    script.rewrite({ slot: 'A', phase: 'source_confirm' }, (reply) => ({
      ...reply,
      further: [{ number: 2, right: 'passage' }],
    }))
    script.rewrite({ slot: 'B', phase: 'source_confirm' }, () => ({
      words: [{ number: 1, reason: 'It is closed.', right: 'passage', settle: null, follows: null }],
    }))
  }
  // The page holds just the quoted sentence. Its site has to be named in the line although the
  // reply that is read is that of GPT, as it is what changed Claude's mind.
  const view = await quickView(checks, { pages: { [address]: text } }, LEAD, comesRound)
  expect(show(view).text('__line')).toBe('By GPT, checked by Claude · trails.example ›')
})

it('does not say that the other seat simply agrees where it changed the reply', async () => {
  // Opens the detail of each card that is drawn from here on, which saves the click in the three
  // checks below.
  useAppearance.setState({ answerDetail: true })
  const edits = [edit('It opens in May.', 'It opens in May. Book a guide.')]
  expect(show(await quickView({ B: { edits } })).text('__detail')).toContain(
    'GPT-6.1 Sol agrees with it as changed below',
  )
  // This sentence does not occur in the lead, so the change finds no place and stays a mere wish.
  // That is why the agreement is only in part.
  const lost = [edit('It shuts in June.', 'It shuts in July.')]
  expect(show(await quickView({ B: { edits: lost } })).text('__detail')).toContain(
    'GPT-6.1 Sol agrees only in part',
  )
  // Nothing was proposed here. The pattern rules out a following "with", which would be the
  // beginning of the wording for a changed reply.
  expect(show(await quickView({})).text('__detail')).toMatch(/GPT-6\.1 Sol agrees(?! with)/)
})

it('tells in the detail alone of an addition that its author refuses', async () => {
  useAppearance.setState({ answerDetail: true })
  // The same change is in the first table, where the page says nothing of it outside of the
  // detail. Here the detail has to tell both the reason and the refusal.
  const edits = [edit('It opens in May.', 'It opens in May. Book a guide.')]
  const view = await quickView({ B: { edits } }, { staging: { author: ['passage'] } })
  expect(show(view).text('__detail')).toContain('Book a guide.GPT: I know it so.Claude disagrees')
})

it('shows a sentence once in which two things were changed, with both reasons', async () => {
  useAppearance.setState({ answerDetail: true })
  // Given out of order on purpose of the check: "330 m route" covers places 9 to 20 of "Take the
  // 330 m route.", and "Take" places 0 to 4. They don't overlap, so they share one entry, sorted
  // by where they stand, with " the " between them. The third change is in another sentence and
  // gets its own entry.
  const edits = [
    { ...edit('**330 m** route', '**324 m** route'), reason: 'Measured.' },
    { ...edit('Take', 'Avoid'), reason: 'It is closed.' },
    edit('in May', 'in June'),
  ]
  const { container } = show(await quickView({ B: { edits } }))
  const shown = [...container.querySelectorAll('.edit-list > li')].map((item) => item.textContent)
  // The reasons follow the order of the words and not that in which the changes were proposed, so
  // "It is closed." comes before "Measured.".
  expect(shown).toEqual([
    'Take Avoid the 330 m route 324 m route.GPT: It is closed.GPT: Measured.',
    'It opens in May in June.GPT: I know it so.',
  ])
})

it('says below an original that gave way what was wrong with it, and nothing below the other', async () => {
  useAppearance.setState({ answerDetail: true })
  const edits = [edit('330 m', '324 m')]
  // GPT's reply takes the place of the draft, and each seat had also proposed a change to the
  // other's. Only the one that gave way is expected to have its changes listed under it.
  const view = await quickView({
    B: { wrong: ['A.conclusion.v1'], edits },
    A: { edits: [edit('45 °C', '50 °C')], better: 'other' },
  })
  const { container } = show(view)
  // The originals are folded even while the detail is open.
  fireEvent.click(within(container).getByText('Both originals'))
  const [claude, gpt] = container.querySelectorAll('.originals > .voice')
  expect(claude?.nextElementSibling?.textContent).toBe(
    "What GPT would have changed in Claude's draftTake the 330 m 324 m route.GPT: I know it so.",
  )
  // The change that Claude proposed is about the reply that is read, so it isn't repeated under
  // the original.
  expect(gpt?.nextElementSibling).toBeNull()
})

it('lists once what both put right, each in its own words', async () => {
  // The two changes overlap but aren't alike: the author would replace "5 ml, stirred into honey
  // water", the checker only "5 ml", and both put "1.2 ml" there. Comparing the passages alone
  // would list the same correction twice.
  const run = correctedQuestion(
    {
      says: 'Give him 5 ml, stirred into honey water.',
      ownEdits: [{ passage: '5 ml, stirred into honey water', text: '1.2 ml', held: 'text' }],
    },
    { says: 'Ask.', edits: [{ passage: '5 ml', text: '1.2 ml', held: 'text', isNeedless: true }] },
  )
  await run.engine.run()
  const { container } = show(run.view())
  fireEvent.click(within(container).getByText(/corrected by GPT/))
  // The second half of the pattern makes sure that no list under the name of Claude follows.
  expect(container.textContent).toMatch(/What GPT changed in the answer(?!.*What Claude changed)/)
})

/**
 * The first claim of seat A, whose answer has the lead; the rows below object to it and correct
 * it.
 */
const CLAIM = 'A.c1.v1'

// Each row has one pattern for the panel and one for the detail. They check as much by what is
// absent: `(?!.*Every key claim)` fails if these words come anywhere after that point. Such a part
// is needed wherever a sentence of agreement would contradict a disagreement that is told
// elsewhere.
it.each<[string, Partial<Record<SeatSlot, Check>>, RunSetup, RegExp, RegExp]>([
  [
    'nothing was changed',
    {},
    {},
    /Every key claim was explicitly supported.+Open disagreements None/,
    /Neither found a substantive problem/,
  ],
  [
    'the other seat would decide otherwise',
    { B: { otherwise: 'take the bus.' } },
    {},
    /GPT says otherwise on 1 point(?!.*Every key claim).+GPT checked [^:]+: [^:]+, would decide otherwise.+disagreements 1GPT would decide otherwise: take the bus/,
    /GPT-6\.1 Sol would decide otherwise(?!.*Neither found)/,
  ],
  [
    'only the author would decide otherwise than the reply that is not read',
    { A: { otherwise: 'take the bus.' } },
    {},
    /^(?!.*Every key claim).+Claude checked [^:]+: [^:]+, would decide otherwise.+disagreements None/,
    /GPT-6\.1 Sol agrees(?!.*Neither found)/,
  ],
  [
    'the author gave way',
    { B: { wrong: [CLAIM], edits: [edit('330 m', '324 m', [CLAIM])] } },
    {},
    /By Claude, corrected by GPT(?!.*(?:key claim|disagree on)).+changes proposed 1.+Open disagreements None/,
    /corrected by GPT(?!.*(?:Still disputed|Neither found))/,
  ],
  [
    'the author saw its mistake itself',
    { A: { edits: [edit('Replace it', 'Keep it'), { ...edit('330 m', '324 m', [CLAIM]), isOwn: true }] } },
    {},
    /By Claude, checked by GPT(?!.*(?:key claim|disagree on)).+Open disagreements None/,
    /GPT-6\.1 Sol agreesWhat Claude changed in the answer.+Claude: I know it so.+corrected by Claude(?!.*(?:Still disputed|Neither found))/,
  ],
  [
    'both saw the same mistake',
    {
      A: { edits: [{ ...edit('330 m', '324 m', [CLAIM]), isOwn: true }] },
      B: { wrong: [CLAIM], edits: [edit('the **330 m**', 'the **324 m**', [CLAIM])] },
    },
    {},
    /By Claude, corrected by GPT.+changes proposed 1.+Open disagreements None/,
    /What GPT changed in the answer(?!.*What Claude changed).+corrected by GPT/,
  ],
  [
    'the author refused',
    { B: { wrong: [CLAIM], edits: [edit('330 m', '324 m', [CLAIM])] } },
    { staging: { author: ['passage'] } },
    /GPT says otherwise on 1 point.+Open disagreements 1Take a map along\..+GPT would write “324 m” for “330 m”: I know it so.+Claude disagrees: [^.]+\.$/,
    /Still disputed/,
  ],
  [
    'the author refused, and had called incorrect what the change rests on',
    {
      A: { wrong: ['B.c1.v1'] },
      B: { wrong: [CLAIM], edits: [edit('330 m', '324 m', [CLAIM], ['B.c1.v1'])] },
    },
    { staging: { author: ['passage'] } },
    /GPT says otherwise on 1 point.+Open disagreements 1Take a map along\..+GPT would write “324 m” for “330 m”: I know it so.+Claude disagrees: [^.]+\.$/,
    /Still disputed/,
  ],
  [
    'the author gave way, and had called incorrect what the change rests on',
    {
      A: { wrong: ['B.c1.v1'] },
      B: { wrong: [CLAIM], edits: [edit('330 m', '324 m', [CLAIM], ['B.c1.v1'])] },
    },
    {},
    /corrected by GPT.+Claude checked GPT's 4 claims: wrong 1.+1 objection settled since.+disagreements None/,
    /^Where they first differed[^“]+At first, Claude objected: Measured\.Claude then thought again: I worked it out again\.(?!.*Still disputed)/,
  ],
  [
    'the author gave way on a claim that the other seat had rightly called incorrect',
    {
      A: { edits: [edit('45 °C', '50 °C', [], [CLAIM])] },
      B: { wrong: [CLAIM], edits: [edit('330 m', '324 m', [CLAIM])] },
    },
    {},
    /By Claude, corrected by GPT.+disagreements None/,
    /^(?!.*(?:Where they first differed|then thought again)).+corrected by GPT/,
  ],
  [
    'the draft was wrong, and not all is right with the other reply either',
    { A: { wrong: ['B.c3.v1'], better: 'other' }, B: { wrong: ['A.conclusion.v1', CLAIM] } },
    {},
    /By GPT; Claude says otherwise on 1 point.+Open disagreements 1GPT: [^:]+Claude[^:]+$/,
    /Still disputed/,
  ],
  [
    'the other reply says the opposite',
    { A: { edits: [edit('Replace it', 'Keep it')] }, B: { edits: [edit('Take the', 'Avoid the')] } },
    { staging: { author: ['passage'] } },
    /Claude and GPT, who disagree on 1 point(?!.*Every key claim).+Open disagreements 1Take a map along\..+GPT says otherwise: Replace it/,
    /changes proposed 1/,
  ],
])(
  'says the same in the panel and the detail as below the reply, where %s',
  async (_, checks, setup, panel, detail) => {
    useAppearance.setState({ answerDetail: true })
    const view = await quickView(checks, setup)
    const { container, text } = show(view)
    // The findings of the check are in a fold within the detail, so they would be missing from its
    // text without this click.
    fireEvent.click(within(container).getByText('How it was reached ›'))
    expect(text('__detail')).toMatch(detail)
    const basis = within(render(<ChatBasisPanel view={view} focusSource={null} />).container)
    // The texts of the two sections are joined in this order, so one pattern can reach from the
    // summary over to what is still open.
    const sections = [/^Check summary/, /^Open disagreements/].map((name) => {
      const head = basis.getByRole('button', { name })
      // Only a closed section is clicked, because a second click would fold it.
      if (head.getAttribute('aria-expanded') === 'false') fireEvent.click(head)
      return head.parentElement?.textContent
    })
    expect(sections.join('')).toMatch(panel)
  },
)

it('shows a deep reply as one text, with what the seats disagree about and what the re-check left open', async () => {
  // The finished answer is altered further down instead of scripting a review, so the reservations
  // are exactly the two given here.
  const deep = await citedAnswer('deep', { disagreement: true })
  const { structure } = deep.answer
  const [disagreement] = structure?.disagreements ?? []
  // The word before the colon names the kind of objection. It is in the stored text, but the page
  // is expected to show only what follows it.
  const objection = 'new_fact: A grant exists.'
  // An objection and the writer's reply to it are matched by their text. The second reservation
  // has no entry in `kept`, so it has to be told without a reply.
  const changes: Partial<DeepAnswer> = {
    review: 'open_items',
    reservations: [objection, 'new_fact: It is loud.'],
    kept: [{ objection, reason: 'It ended in May.', settle: '**Is there a grant?** Ask the town.' }],
  }
  const { view } = withAnswer(deep, changes)
  const { container, text } = show(view)
  const titles = [...container.querySelectorAll('.answer-page h4')].map((title) => title.textContent)
  expect(text('')).toContain(structure?.thesis)
  // The passages have to keep their order and their titles, with no further heading in between.
  expect(titles).toEqual(structure?.insights.map(({ title }) => title))
  expect(text('__line')).toMatch(/^By .+; \w+ has 2 reservations/)
  const reply = 'Claude disagrees: It ended in May.'
  // What would settle the matter is put before the objection, without its bold marks. The break
  // between them exists only in the copy; on the page and in the panel it is taken out again
  // before comparing.
  const first = 'Is there a grant? Ask the town.\nGPT objects: A grant exists.'
  for (const doubt of [
    `${first}${reply}GPT objects: It is loud.`.replace('\n', ''),
    `${disagreement?.question} The two disagree. ${disagreement?.settledBy} ›`,
  ])
    expect(text('__doubts')).toContain(doubt)
  // Signs of where a passage came from belong in the detail, which is still folded.
  expect(container.querySelectorAll('.origin, .tag, .proposal')).toHaveLength(0)

  fireEvent.click(container.querySelector('.answer-page__disagreement') ?? container)
  // The click opens the detail and moves the focus to the disagreement itself, so a reader with a
  // keyboard goes on from there.
  expect(document.activeElement?.className).toBe('disagreement')
  expect(disputesIn(view)).toContain((first + reply).replace('\n', ''))
  expect(disputesIn(view)).toContain(`What would settle it${disagreement?.settledBy}`)
  const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
  expect(copied).toContain(`${first}\n${reply}`)
  expect(copied).toContain(`${disagreement?.question} The two disagree. ${disagreement?.settledBy}\n`)
})

// In the second row the writer removes and adds nothing, so the text is still the one that was
// reviewed. In the first it was changed, and the earlier review no longer covers it.
it.each([
  ['was changed after its last review', {}, 'GPT did not check the final text'],
  ['stayed as it was', { removeIds: [], insights: [] }, 'GPT has 3 reservations'],
])('says below a deep text that %s what the other AI has checked', async (_, patch, line) => {
  const run = new QuestionRun({ tier: 'deep', staging: { revision: true }, questionId: randomUUID() })
  const newFacts = ['A grant exists.', 'It is loud.']
  // Gives the first review something to object to, without which there would be nothing to revise
  // or to keep.
  run.script.rewrite({ phase: 'incremental_review' }, (reply) => ({ ...reply, newFacts }))
  run.script.rewrite({ phase: 'revise' }, (reply) => ({
    ...reply,
    ...patch,
    kept: [{ objection: newFacts[0], reason: 'It ended in May.' }],
  }))
  // The writer is held back so that the order is certain: the first review goes through, then the
  // next one is set to fail, and only then does the writer finish. Set earlier, the failure would
  // hit the first review instead.
  const writer = run.script.hold({ phase: 'revise' })
  await run.start()
  run.script.fail({ phase: 'incremental_review' })
  writer.open()
  await run.pass(0)
  // Both rows end in the same state, so the difference in the line can only come from whether the
  // text was changed.
  expect(run.version.answer).toMatchObject({ review: 'open_items' })
  const { text } = show(run.view())
  expect(text('__line')).toContain(line)
})

it('reads a deep reply that came in paragraphs like every other, with the rest behind its line', async () => {
  const run = new QuestionRun({ tier: 'deep', kind: 'choice', questionId: randomUUID() })
  // An empty reply can't be organised into sections. It is given once, after which the reply comes
  // in paragraphs.
  run.script.rewrite({ phase: 'organize', times: 1 }, () => ({}))
  await run.start()
  const view = run.view()
  const { container, text, line } = show(view)
  const { lead } = story.summaries.A
  for (const read of [text('') ?? '', pageCopy(i18n.t, view, run.version).plain]) {
    // Splitting at a text gives two pieces only if it occurs exactly once; none would give one
    // piece, a repetition three.
    for (const part of [lead, 'Flow temperature matters most', 'The tariff is the second lever'])
      expect(read.split(part)).toHaveLength(2)
  }
  // None of what belongs to the detail may be on the page before it is opened.
  expect(container.querySelectorAll('.tail, .voice, .answer-page__detail')).toHaveLength(0)

  fireEvent.click(line())
  expect(container.querySelectorAll('.answer-page .tail')).toHaveLength(2)
  // All folds are opened, so that a part which is told twice is found even if one of the two is
  // hidden at first.
  for (const fold of container.querySelectorAll('.answer-page__detail summary')) fireEvent.click(fold)
  fireEvent.click(within(container).getByText('When this recommendation holds ›'))
  const { assumptions, whenToChange } = story.decisionConditions
  // A condition missing in the story would be searched for as the word "undefined", which the
  // detail doesn't contain, and so fail as well.
  for (const part of [assumptions[0]?.text, whenToChange[0]?.condition])
    expect(text('__detail')?.split(`${part}`)).toHaveLength(2)
  expect(container.querySelectorAll('.originals .voice')).toHaveLength(2)
})

it.each([
  ['in paragraphs', 1],
  ['in sections', 0],
])('has no line for what is to confirm below a choice %s, where nothing is', async (_, unusable) => {
  const run = new QuestionRun({ tier: 'deep', kind: 'choice', questionId: randomUUID() })
  // The other conditions stay, so that the section itself is still drawn and only this one line
  // has nothing to say.
  const decisionConditions = { ...story.decisionConditions, stillToConfirm: [] }
  run.script.rewrite({ phase: 'organize' }, (reply) => ({ ...reply, decisionConditions }))
  // The number of empty replies decides the form: with 1 the reply comes in paragraphs, with 0 it
  // is organised into sections at once.
  run.script.rewrite({ phase: 'organize', times: unusable }, () => ({}))
  await run.start()
  const { container, text, line } = show(run.view())
  fireEvent.click(line())
  for (const fold of container.querySelectorAll('.answer-page__detail summary')) fireEvent.click(fold)
  // The section may or may not be a fold of its own, depending on the form, so finding none is no
  // failure here.
  for (const section of within(container).queryAllByText('When this recommendation holds ›'))
    fireEvent.click(section)
  // Proves that the conditions are open and can be read. Otherwise the missing "To confirm" might
  // only be hidden.
  expect(text('__detail')).toContain('If this changes')
  expect(text('__detail')).not.toContain('To confirm')
})

it.each<[string, RunSetup, number, readonly string[]]>([
  [
    'a deep one with its proposals, its risks and its order',
    { tier: 'deep' },
    0,
    ['Get two surveyed quotes', 'The pipes may be too narrow', 'In spring: Get two quotes'],
  ],
  [
    'a deep one in paragraphs, each of them once',
    { tier: 'deep' },
    1,
    [story.summaries.A.lead, 'Flow temperature matters most', 'The tariff is the second lever'],
  ],
  [
    'a quick one with the step that the other seat disputes',
    { staging: { author: ['passage'] } },
    0,
    ['330 m (GPT: 324 m)', 'Claude disagrees: I worked it out again.', 'GPT says otherwise on 1 point'],
  ],
])('copies all that stands behind a reply from its detail: %s', async (_, setup, unusable, parts) => {
  // The change refers to words of the lead and is only wanted in the quick row; the deep rows look
  // for parts of the story.
  const edits = setup.tier === 'deep' ? {} : { B: { edits: [edit('330 m', '324 m')] } }
  const view = await quickView(edits, setup, LEAD, (script) =>
    script.rewrite({ phase: 'organize', times: unusable }, () => ({})),
  )
  const { container, line } = show(view)
  fireEvent.click(line())
  // Catches the text before it gets to the real clipboard.
  const write = vi.spyOn(navigator.clipboard, 'writeText').mockResolvedValue()
  fireEvent.click(within(container).getByRole('button', { name: 'Copy with details' }))
  // Copying ends later than the click; the changed label tells that it is done and the text can be
  // looked at.
  await within(container).findByRole('button', { name: 'Copied' })
  const [copied = ''] = write.mock.lastCall ?? []
  // Each part has to be in the copy exactly once, since the detail and the reply could both bring
  // it along.
  for (const part of parts) expect(copied.split(part)).toHaveLength(2)
  expect(copied).not.toContain('**')
})

/** What the panel says is open. */
function disputesIn(view: QuestionView): string {
  const panel = within(render(<ChatBasisPanel view={view} focusSource={null} />).container)
  const head = panel.getByRole('button', { name: /^Open disagreements/ })
  if (head.getAttribute('aria-expanded') === 'false') fireEvent.click(head)
  return head.parentElement?.textContent ?? ''
}

/** Every passage of a deep answer corrects a side detail; the check had called the conclusion wrong, too. */
const correctsDetail = (script: QuestionRun['script']) =>
  script.rewrite({ phase: 'organize' }, (reply) => {
    const structure = reply['structure'] as { insights: object[] }
    const insights = structure.insights.map((item) => ({
      ...item,
      claimIds: ['A.c4.v1'],
      correctionOf: ['A.c4.v1'],
    }))
    // The disagreements are emptied, so that whatever the panel still lists could only come from
    // the verdicts of the check.
    return { ...reply, structure: { ...structure, disagreements: [], insights } }
  })

const DETAIL_WRONG = {
  wrong: ['A.conclusion.v1', 'A.c4.v1'],
  issues: [
    { targetClaimId: 'A.c4.v1', issueType: 'fact', severity: 'material', proposedCorrection: 'Half.' },
  ],
}

it('judges in the panel the text that is read, after a stop before its last check', async () => {
  const staging = { disagreement: true }
  const run = new QuestionRun({ questionId: randomUUID(), tier: 'deep', staging })
  // The verdict and the issue are about the same claim, the one that every passage is then said to
  // correct.
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    issues: DETAIL_WRONG.issues,
    verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
      verdict.targetClaimId === 'A.c4.v1' ? { ...verdict, verdict: 'incorrect', reason: 'Half.' } : verdict,
    ),
  }))
  correctsDetail(run.script)
  // Holds the last review, so that the stop below surely comes before it and the text remains
  // without one.
  run.script.hold({ phase: 'incremental_review' })
  await run.start()
  run.engine.stop()
  await run.pass(1)
  // The claim was called incorrect, but the text that is read corrects it already. So nothing is
  // open, although no review has confirmed that.
  expect(disputesIn(run.view())).toContain('None')
})

// An objection is told only if the text still makes the claim and no review has followed. A
// correction settles it, an approval does too, and a review with something left tells that in its
// own words.
it.each([
  ['still says, where nobody reviewed it', [], null, true],
  ['gives as corrected', [CLAIM], null, false],
  ['still says, where the one who objected has approved it', [], {}, false],
  ['still says, where the review tells what remains', [], { newFacts: ['It is half.'] }, false],
] as const)(
  'tells below a deep reply, and in the copy, what is held against a claim that it %s',
  async (_, correctionOf, review, isTold) => {
    const issue = {
      targetClaimId: CLAIM,
      issueType: 'fact',
      severity: 'material',
      proposedCorrection: 'Half.',
    }
    const view = await quickView(
      { B: { wrong: [CLAIM], issues: [issue] } },
      { tier: 'deep' },
      LEAD,
      (script) => {
        script.rewrite({ phase: 'organize' }, (reply) => {
          const structure = reply['structure'] as { insights: object[] }
          // Every passage rests on the disputed claim, so the claim is in the text whichever
          // passage is looked at.
          const insights = structure.insights.map((item) => ({ ...item, claimIds: [CLAIM], correctionOf }))
          return { ...reply, structure: { ...structure, insights } }
        })
        // With null the review gives no reply at all. The empty object counts as true, so the
        // reply of the story goes through unchanged, as an approval.
        script.rewrite({ phase: 'incremental_review' }, (reply) => review && { ...reply, ...review })
      },
    )
    const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
    // The window and the copy are held to the same answer, also where the objection must be
    // missing.
    for (const told of [show(view).text('__doubts'), copied])
      expect(told?.includes('GPT says this is wrong: Measured.')).toBe(isTold)
  },
)

it('begins a deep reply with the letter that was asked for, in the window as in the copy', async () => {
  const deep = await citedAnswer('deep')
  const { structure } = deep.answer
  const [first, ...rest] = structure?.insights ?? []
  if (structure === undefined || first === undefined) throw new Error('The reply has no passages')
  useAppearance.setState({ answerDetail: true })
  // The text is a quotation from its first to its last line and has no title, which makes the
  // passage nothing but the letter.
  const letter = { ...first, title: '', text: '> Dear Ann,\n>\n> it is cold.', origin: 'synthesis' } as const
  // The sentence is set both as the lead and as the thesis, so that it can't survive in one of the
  // two places unnoticed.
  const shown = (text: string, thesis = 'Here is your letter to Ann.') => {
    const insights = [{ ...letter, text }, ...rest]
    const summary = { lead: thesis, points: [] }
    const { view } = withAnswer(deep, { summary, structure: { ...structure, thesis, insights } })
    const page = show(view)
    const [passage] = page.container.querySelectorAll('.passage')
    const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
    return { reply: page.text(''), passage: passage?.textContent, copied }
  }
  // The sentence only announces the letter and is left out, the copy starts with the letter
  // without its quotation marks, and no remark on the origin follows the passage.
  const whole = shown(letter.text)
  expect(whole.reply).not.toContain('Here is')
  expect(whole.copied).toMatch(/^Dear Ann,/)
  expect(whole.passage).toMatch(/it is cold\.$/)

  // A few words before the quotation are enough: the passage is no longer the letter alone, so the
  // announcement and the remark on its origin are both back.
  const framed = shown(`Send this:\n\n${letter.text}`)
  expect(framed.reply).toContain('Here is your letter')
  expect(framed.copied).toMatch(/^Here is your letter/)
  expect(framed.passage).toContain('Added in synthesis')

  // Advice must not be lost with the announcement. The second one even starts with the same words,
  // so how a sentence begins can't decide it.
  for (const advice of ["Don't send it yet: call her first.", 'Here is your letter, but call her first.']) {
    const advised = shown(letter.text, advice)
    expect(advised.reply).toContain(advice)
    expect(advised.copied.startsWith(advice)).toBe(true)
  }
})

it.each([
  [
    'one, with what a page puts right in it',
    { pages: true, disagreement: true, statement: true },
    ['B'],
    /Replace it.+What to do first.+Put right from a web page: Electricity costs 3\.9 times .+ \[2\] \(instead of “/s,
    'Claude corrects what the question takes for granted: The boiler is new.',
  ],
  [
    'one, with the beginning of the other where neither leads',
    {},
    ['A', 'B'],
    /Yes.+What to do first/s,
    'GPT says otherwise: Replace it, provided that the house stays warm at 45 °C and you change your tariff. ›',
  ],
] as const)(
  'gives the replies of a deep question that nobody organised: %s',
  async (_, staging, refuted, shown, doubts) => {
    // The pages are named in the question itself, so that they are there to be read.
    const question = [story.question, ...story.pages.map(({ url }) => url)].join(' ')
    const run = new QuestionRun({ tier: 'deep', question, staging })
    // No number of times is given here, so every attempt to organise comes back empty and the two
    // answers stay apart.
    run.script.rewrite({ phase: 'organize' }, () => ({}))
    // The slot is that of the checker: with `['B']` the conclusion of A falls, and B's answer is
    // read. With both, neither stands, so one is shown and the other is named by its beginning.
    for (const slot of ['A', 'B'] as const) {
      run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
        ...reply,
        premiseIssue: slot === 'A' ? 'The boiler is new.' : null,
        verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
          verdict.targetClaimId.includes('conclusion') && refuted.some((each) => each === slot)
            ? { ...verdict, verdict: 'incorrect' }
            : verdict,
        ),
      }))
    }
    await run.engine.run()
    const view = run.view()
    const { text } = show(view)
    const copied = pageCopy(i18n.t, view, view.versions[0] as never).plain
    for (const read of [text(''), copied]) expect(read).toMatch(shown)
    // Compared whole: one doubt, then the note that nothing was merged. The remark on the premise
    // comes from A and is expected only in the row where the answer of B is read.
    expect(text('__doubts')).toBe(
      `${doubts}The two answers were not merged into one; the text is as it was first written.`,
    )
  },
)

it.each([
  ['approved', 'none', 'The price ratio is too vague.'],
  ['missing', 'warn', 'Something to verify: The price ratio is too vague.'],
] as const)(
  'with a deep reply whose re-check is %s, shows what it corrects as %s',
  async (review, dot, head) => {
    useAppearance.setState({ answerDetail: true })
    const deep = await citedAnswer('deep', { disagreement: true })
    const { structure } = deep.answer
    if (structure === undefined) throw new Error('The deep answer has no structure')
    // Every passage claims to correct the same claim. With an approved review that counts as
    // settled, without one it is still something to verify.
    const insights = structure.insights.map((item) => ({ ...item, correctionOf: ['B.c2.v1'] }))
    const { container } = show(withAnswer(deep, { review, structure: { ...structure, insights } }).view)
    fireEvent.click(within(container).getByText('How it was reached ›'))
    const rows = [...container.querySelectorAll<HTMLElement>('.chat-findings > li')]
    // Although several passages name the claim, it must give a single row.
    expect(rows.map((row) => [row.dataset.dot, row.firstChild?.textContent])).toEqual([[dot, head]])
  },
)

it('tells of a single reply that nobody checked it, and that its facts were not looked up', async () => {
  // With only one seat nobody could check the reply, and with the web off nobody looked anything
  // up; these are told in two different places.
  const { text } = show(await sampleView({ tier: 'single', web: 'off' }))
  expect(text('__line')).toMatch(/^By Claude alone, not checked by another AI/)
  expect(text('__doubts')).toContain('Web access is off for this whole conversation')
})

it.each(['single', 'deep'] as const)('opens no basis of a %s reply that claims nothing', async (tier) => {
  useAppearance.setState({ answerDetail: true })
  const detailOf = async (run: QuestionRun) => {
    await run.start()
    return show(run.view()).text('__detail')
  }
  // The comparison with an ordinary run of the same tier shows that the basis is missing because
  // of the claims and not because of the tier.
  expect(await detailOf(new QuestionRun({ tier }))).toContain('Basis and sources')
  const run = new QuestionRun({ tier })
  // Without a slot this applies to the first answer of any seat, so a deep reply can't get claims
  // from the other one.
  run.script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, claims: [], candidateUrls: [] }))
  expect(await detailOf(run)).not.toContain('Basis and sources')
})

it('opens the detail of one answer alone, and those that were kept open until one is folded', async () => {
  const view = await quickView({})
  const first = show(view)
  fireEvent.click(first.line())
  // The second card is drawn from the same view after the click and is still folded: opening
  // belongs to one card, and no setting is sent for it.
  expect([first.text('__detail'), show(view).text('__detail')]).toEqual([expect.anything(), undefined])
  expect(main.sent('settings.patch')).toEqual([])

  // The cards from above are still mounted and hear of the change, so it is wrapped in `act` to
  // let React finish redrawing.
  act(() => useAppearance.setState({ answerDetail: true }))
  const kept = show(view)
  expect(kept.text('__detail')).toBeDefined()
  fireEvent.click(kept.line())
  expect([kept.text('__detail'), show(view).text('__detail')]).toEqual([undefined, undefined])
  // Folding a detail that was kept open ends the choice for all, which is why the card drawn
  // afterwards is folded as well and exactly one patch was sent.
  expect(main.sent('settings.patch')).toEqual([{ key: 'appearance', patch: { answerDetail: false } }])
})

it('hears of details that are kept open, but neither opens nor folds against the reader', async () => {
  const view = await quickView({})
  const [reading, folded, other] = [show(view), show(view), show(view)]
  // Opened and folded again by hand, so this card has a choice of its own, unlike the other two.
  fireEvent.click(folded.line())
  fireEvent.click(folded.line())
  act(() => applyAppearance({ answerDetail: true }))
  const opened = () => [reading, folded, other].map(({ text }) => text('__detail') !== undefined)
  // The two untouched cards follow the setting; the one that the reader has folded stays that way.
  expect(opened()).toEqual([true, false, true])
  fireEvent.click(other.line())
  // Folding the third card turns the setting off again, yet the first one stays open, as somebody
  // may be reading it.
  expect(opened()).toEqual([true, false, false])
})

it('leads from the name of a site to its source, and opens nothing else', async () => {
  const onCite = vi.fn()
  const question = [story.question, ...story.pages.map(({ url }) => url)].join(' ')
  const view = await sampleView({ staging: { pages: true }, question })
  const card = <ChatAnswer view={view} index={0} stopCause={null} onCite={onCite} onContinue={() => {}} />
  const { container } = render(card)
  const names = [...container.querySelectorAll('.answer-page__line .chat-link')]
  for (const name of names) fireEvent.click(name)
  // Finds the source by the name on the link, which is part of the address that was requested.
  const sourceOf = (name: Element) =>
    view.sources.find(({ record }) => record.requestUrl.includes(name.textContent ?? ''))?.record.sourceId
  // Without this, a line with no sites at all would pass, as two empty lists are equal.
  expect(names.length).toBeGreaterThan(0)
  expect(onCite.mock.calls).toEqual(names.map((name) => [sourceOf(name), 1, true]))
  // The sites stand next to the button that opens the detail, so a click on them must not reach
  // it.
  expect(container.querySelector('.answer-page__detail')).toBeNull()
})

it('draws an answer from before there were such replies as it always was, with nothing folded', async () => {
  // An answer without a `page` is drawn the former way, with its header and every part unfolded.
  const { view } = withAnswer(await citedAnswer('quick'), { page: undefined })
  const { container } = show(view)
  expect(container.querySelector('.answer-page')).toBeNull()
  expect(container.querySelector('header')?.className).not.toContain('spoken')
  expect(container.textContent).toMatch(/Answer.+Quick · .+Conclusion.+Detailed answer.+Both originals/)
})

it('says only below the message that named it that a page was not opened', async () => {
  const question = 'Which route does https://routes.example/ name?'
  // The web is off for both messages, but only the first names a page, so only its version may
  // have the notice.
  const view = await sampleView({ web: 'off', question }, ['Thanks!'])
  const told = view.versions.map((version) =>
    doubtsOf(i18n.t, view, version).some(({ text }) => text.includes('the page you named was not opened')),
  )
  expect(told).toEqual([true, false])
})

it('draws a long reply with eight changes as fast as without them', async () => {
  // The sentences are numbered from 100 to 799, which makes each passage unique and lets a change
  // be placed without doubt.
  const lead = Array.from(
    { length: 700 },
    (_, at) => `The ${at + 100}th tick holds on with its **mouth**.`,
  ).join(' ')
  // The changes fall on the numbers 100, 180 and so on up to 660, spread over nearly the whole
  // text, so that work which grows with text times changes would show.
  const edits = Array.from({ length: 8 }, (_, at) =>
    edit(`The ${100 + 80 * at}th tick holds`, `The ${100 + 80 * at}th tick sits`),
  )
  const drawn = async (check: Check) => {
    const view = await quickView({ B: check }, { staging: { author: ['text', 'passage'] } }, lead)
    // The lowest of five times is the one least disturbed by anything else on the machine.
    const times = Array.from({ length: 5 }, () => {
      // A card works out once what it shows of a version.
      const fresh = { ...view, versions: view.versions.map((version) => ({ ...version })) }
      return cpuMs(() => show(fresh))
    })
    return Math.min(...times)
  }
  // Drawn once for nothing, so that the cost of the first time doesn't count for either side.
  await drawn({})
  // The bound is generous and has a fixed part: if the plain reply takes 40 ms, the changed one
  // may take up to 220 ms. It is meant to catch a leap and not a small difference.
  expect(await drawn({ edits })).toBeLessThan(3 * (await drawn({})) + 100)
})
