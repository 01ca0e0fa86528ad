/** An answer, its basis and its copy must not tell of checking or organising that never happened. */
import { fireEvent, render, screen } from '@testing-library/react'
import { beforeEach, expect, it } from 'vitest'
import { citedAnswer } from '../../../../test/support/questions/cited-answers'
import { QuestionRun, sampleView } from '../../../../test/support/questions/question-run'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { QuestionView } from '../../../shared/question/view'
import { pageCopy } from '../../answer/copy/page-copy'
import { useAppearance } from '../../state/appearance'
import { i18n } from '../../texts/i18n'
import { ChatBasisPanel } from '../basis/basis-panel'
import { ChatAnswer } from './answer-card'

bridgeUnderTest()
beforeEach(() => useAppearance.setState({ answerDetail: true }))

const ALL_CLEAR = 'Neither found a substantive problem.'

/** A deep question that met the dollar line at the end of the phase, and was wrapped up there. */
async function wrappedUpAfter(phase: 'initial' | 'cross_check'): Promise<QuestionRun> {
  let line = 2
  const run = new QuestionRun({ tier: 'deep', web: 'off', options: { spendCapUsdFor: () => line } })
  const gate = run.script.hold({ phase })
  await run.start()
  line = 0
  gate.open()
  await run.pass(0)
  run.engine.wrapUp()
  return run
}

function screenText(view: QuestionView): string {
  const { container } = render(
    <>
      <ChatAnswer view={view} index={0} stopCause={null} onCite={() => {}} onContinue={() => {}} />
      <ChatBasisPanel view={view} focusSource={null} />
    </>,
  )
  for (const formed of screen.queryAllByText('How it was reached ›')) fireEvent.click(formed)
  return container.textContent
}

it('says that a question was wrapped up before any check, and whose reply it gives', async () => {
  const run = await wrappedUpAfter('initial')
  const [shown, copied] = [screenText(run.view()), pageCopy(i18n.t, run.view(), run.version).plain]
  for (const text of [shown, copied]) {
    expect(text).toContain('By Claude, not checked by GPT')
    expect(text).not.toMatch(/as checked|checked claims|organi[sz]ed by|wrote it;|Neither found/i)
  }
  expect(shown).toContain('The cross-check did not finish')
})

it('names no organiser of checked claims that nobody organised', async () => {
  const shown = screenText((await wrappedUpAfter('cross_check')).view())
  expect(shown).toContain('By Claude, checked by GPT')
  expect(shown).toContain('The two answers were not merged into one')
  expect(shown).not.toMatch(/organi[sz]ed by|wrote it;|The cross-check did not finish/i)
})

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
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({
    ...reply,
    verdicts: (reply['verdicts'] as object[]).map((verdict) => ({ ...verdict, verdict: 'not_checked' })),
  }))
  if (stage === 'running') run.script.hold({ phase: 'organize' })
  await run.start()
  expect(run.version.checked).not.toBeNull()
  expect(screenText(run.view())).not.toContain(ALL_CLEAR)
})
