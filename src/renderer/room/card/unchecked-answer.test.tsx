/** An answer, its basis and its copy must not tell of checking or organising that never happened. */
import { fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { citedAnswer } from '../../../../test/support/questions/cited-answers'
import { correctedQuestion, type Part } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup, sampleView } from '../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { QuestionView } from '../../../shared/question/view'
import { pageCopy } from '../../answer/copy/page-copy'
import { useAppearance } from '../../state/appearance'
import { i18n } from '../../texts/i18n'
import { ChatBasisPanel } from '../basis/basis-panel'
import { ChatAnswer } from './answer-card'

bridgeUnderTest()
// Merges into the store, so the other settings of the appearance keep their values.
beforeEach(() => useAppearance.setState({ answerDetail: true }))

const ALL_CLEAR = 'Neither found a substantive problem.'

/** A deep question that met the dollar line at the end of the phase, and was wrapped up there. */
async function wrappedUpAfter(phase: 'initial' | 'cross_check'): Promise<QuestionRun> {
  // The cap is asked for through a closure, so a later change of this variable reaches the run
  // that is already under way.
  let line = 2
  const run = new QuestionRun({ tier: 'deep', web: 'off', options: { spendCapUsdFor: () => line } })
  const gate = run.script.hold({ phase })
  await run.start()
  // The order matters: the phase is held while the cap is still 2, the cap drops to 0, and only
  // then may the phase end. Were it 0 from the start, the question could pause before the phase
  // that the test wants finished.
  line = 0
  gate.open()
  await run.pass(0)
  run.engine.wrapUp()
  return run
}

/**
 * Draws the card of the first version and the basis together and gives their text as one string.
 * An expectation on it therefore holds for both, but can't tell which of them said it.
 */
function screenText(view: QuestionView): string {
  const { container } = render(
    <>
      <ChatAnswer view={view} index={0} stopCause={null} onCite={() => {}} onContinue={() => {}} />
      <ChatBasisPanel view={view} focusSource={null} />
    </>,
  )
  // A query that may find nothing is used here, since not every view offers this line. What is
  // found is clicked so that the text behind it counts too.
  for (const formed of screen.queryAllByText('How it was reached ›')) fireEvent.click(formed)
  return container.textContent
}

// The screen and the copied text are built by different code, so the same claims about authorship
// are put to both.
it('says that a question was wrapped up before any check, and whose reply it gives', async () => {
  const run = await wrappedUpAfter('initial')
  const [shown, copied] = [screenText(run.view()), pageCopy(i18n.t, run.view(), run.version).plain]
  for (const text of [shown, copied]) {
    expect(text).toContain('By Claude, not checked by GPT')
    expect(text).not.toMatch(/as checked|checked claims|organi[sz]ed by|wrote it;|Neither found/i)
  }
  expect(shown).toContain('The cross-check did not finish')
})

/**
 * Names the same claim as the edit further down, by the id that the scripted replies use.
 */
const WRONG = { 'A.c1.v1': 'incorrect' } as const

/**
 * The script is directed between building the run and starting it, so that holds and failures are
 * in place before the first call goes out.
 */
async function played(setup: RunSetup, direct: (script: QuestionRun['script']) => void = () => {}) {
  const run = new QuestionRun(setup)
  direct(run.script)
  await run.start()
  return run
}

/** GPT finds fault with Claude's draft, and Claude's own check comes to nothing. */
async function foundWrong(cap = 100): Promise<QuestionRun> {
  // The run begins with room to spend and takes the given cap only while the check of seat A is
  // held. With a cap of 0 the drafts and the other check are thus not stopped by it beforehand.
  // Called without an argument, the cap stays at 100.
  let line = 100
  const options = { spendCapUsdFor: () => line }
  const run = correctedQuestion(
    { says: 'Eat them.' },
    { says: 'No.', calls: WRONG },
    { tier: 'deep', options },
  )
  // Hold and failure are set for the same call: it waits at the gate first and comes to nothing
  // after that is opened.
  const check = run.script.hold({ slot: 'A', phase: 'cross_check' })
  run.script.fail({ slot: 'A', phase: 'cross_check' }, 'unreachable')
  await run.start()
  line = cap
  check.open()
  // The check waits for its vendor once.
  await run.pass(10_000)
  return run
}

/** Stopped before the AIs have said what they make of each other's changes. */
async function unheard(a: Partial<Part>, b: Partial<Part>): Promise<QuestionRun> {
  // The given parts are spread last, so a test can replace the text as well as add edits.
  const run = correctedQuestion({ says: 'Park here for 2 hours.', ...a }, { says: 'Park here.', ...b })
  // The gate is never opened. The stop below ends the run while this phase is still waiting.
  run.script.hold({ phase: 'source_confirm' })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  return run
}

/**
 * Fits the draft of seat A above: "Park here for 2 hours." would become "Park here for 4 hours."
 * The passage has to occur in that text word for word.
 */
const toFour = { passage: '2 hours', text: '4 hours', claimIds: ['A.c1.v1'] }

// Each row plays its own question only when its test runs. The last column is the whole text of
// the sign above the answer, and undefined means that there must be no sign at all.
it.each<[what: string, play: () => Promise<QuestionRun>, told: string | undefined]>([
  [
    'whose reviewer has no credit',
    () => played({}, (script) => script.fail({ slot: 'B', phase: 'cross_check' }, 'quota')),
    'Not checked by GPT: act with care',
  ],
  [
    'whose reviewer is overloaded from the start',
    () => played({}, (script) => script.fail({ slot: 'B' }, 'unreachable')),
    'Not checked by GPT: act with care',
  ],
  [
    'that the end of the application has cut',
    async () => {
      // The check is still held when the restart comes, so it is cut off in the middle rather than
      // failed.
      const run = await played({}, (script) => script.hold({ phase: 'cross_check' }))
      run.restart()
      return run
    },
    'Not checked by GPT: act with care',
  ],
  [
    'at the spend cap',
    () => played({ options: { spendCapUsdFor: () => 0.001 } }),
    'Not checked by GPT: act with care · Paused: see below',
  ],
  [
    'that was checked, of which no answer is made at the spend cap',
    () => played({ tier: 'deep', web: 'off', options: { spendCapUsdFor: () => 0.02 } }),
    'Paused: see below',
  ],
  ['that was wrapped up', () => wrappedUpAfter('initial'), 'Not checked by GPT: act with care'],
  [
    'below which the user has written on',
    async () => {
      // Only the check of version 1 fails. The message opens a second version, and the card at
      // index 0 still has to tell of the first.
      const run = await played({}, (script) => script.fail({ phase: 'cross_check', questionVersion: 1 }))
      run.engine.interject('And in winter?')
      await run.start()
      return run
    },
    'Not checked by GPT: act with care',
  ],
  [
    'of which only the last check is missing',
    () => played({ tier: 'deep' }, (script) => script.fail({ phase: 'incremental_review' })),
    'Final text not checked by GPT: act with care',
  ],
  ['that its reviewer has found wrong', foundWrong, 'GPT says otherwise on 1 point'],
  [
    'that its reviewer has found wrong, and that was wrapped up',
    async () => {
      const run = await foundWrong(0)
      run.engine.wrapUp()
      return run
    },
    'GPT says otherwise on 1 point',
  ],
  [
    'without claims that its reviewer has found wrong',
    async () => {
      // Without claims there is nothing that a verdict could hang on, so the one edit from "raw"
      // to "cooked" is what makes the "1 point" in the sign.
      const edits = [{ passage: 'raw', text: 'cooked' }]
      const run = correctedQuestion({ says: 'Eat them raw!', claims: [] }, { says: 'Never!', edits })
      run.script.fail({ slot: 'A', phase: 'cross_check' })
      await run.start()
      return run
    },
    'GPT says otherwise on 1 point',
  ],
  ['that its author alone would correct', () => unheard({ ownEdits: [toFour] }, {}), undefined],
  ['whose author was not asked about a change', () => unheard({}, { edits: [toFour] }), undefined],
  ['that was checked', () => played({}), undefined],
  ['that was checked before it was wrapped up', () => wrappedUpAfter('cross_check'), undefined],
  ['that nobody was to check', () => played({ tier: 'single' }), undefined],
  [
    'that is a word of thanks',
    async () => {
      const run = correctedQuestion({ says: "You're welcome.", claims: [] }, { says: 'Gladly.', claims: [] })
      run.script.fail({ phase: 'cross_check' })
      await run.start()
      return run
    },
    'Not checked by GPT: act with care',
  ],
  [
    'that is a word of thanks, at the spend cap',
    async () => {
      const options = { spendCapUsdFor: () => 0.001 }
      const run = correctedQuestion(
        { says: "You're welcome.", claims: [] },
        { says: 'Gladly.', claims: [] },
        { options },
      )
      await run.start()
      return run
    },
    'Not checked by GPT: act with care · Paused: see below',
  ],
])('says above a text %s how far it was checked', async (_, play, told) => {
  // Called for the drawing alone; the sign is then looked up in the document, because the joined
  // text would not show where it stands.
  screenText((await play()).view())
  expect(document.querySelector('.draft-sign')?.textContent).toBe(told)
})

// Here the cap falls after the cross-check, so "checked by GPT" is true, while the step that
// merges the answers never ran.
it('names no organiser of checked claims that nobody organised', async () => {
  const shown = screenText((await wrappedUpAfter('cross_check')).view())
  expect(shown).toContain('By Claude, checked by GPT')
  expect(shown).toContain('The two answers were not merged into one')
  expect(shown).not.toMatch(/organi[sz]ed by|wrote it;|The cross-check did not finish/i)
})

// Also guards the tests below: they expect this sentence to be absent, and would pass for nothing
// if the wording here were no longer the one on the screen.
it('gives the all-clear when both checks found nothing', async () => {
  expect(screenText(await sampleView())).toContain(ALL_CLEAR)
})

it('gives no all-clear for a claim that was found wrong and corrected from a source', async () => {
  const { view } = await citedAnswer('quick', { disagreement: 'in_reply', statement: true })
  expect(screenText(view)).not.toContain(ALL_CLEAR)
  expect(document.querySelector('.chat-formed')?.textContent).toContain('claims: wrong 1')
})

it.each(['running', 'final'])('gives no all-clear in a %s version whose reviewer declined', async (stage) => {
  const run = new QuestionRun()
  // Only the verdicts are exchanged. The rest of the reply stays as scripted, so the check counts
  // as delivered though it judged nothing.
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    verdicts: (reply['verdicts'] as object[]).map((verdict) => ({ ...verdict, verdict: 'not_checked' })),
  }))
  // Holding this phase keeps the version unfinished with its check already in. The final case runs
  // through.
  if (stage === 'running') run.script.hold({ phase: 'organize' })
  await run.start()
  // Makes sure that a check did arrive. Without it, the missing all-clear could simply come from a
  // check that never took place.
  expect(run.version.checked).not.toBeNull()
  expect(screenText(run.view())).not.toContain(ALL_CLEAR)
})
