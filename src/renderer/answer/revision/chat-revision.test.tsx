import { cleanup, fireEvent, render, screen } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { Summary } from '../../../shared/question/answer/first-answer'
import '../../texts/i18n'
import { ChatRevision } from './chat-revision'

afterEach(cleanup)

const kept = { heading: 'Kept', text: '' }

function show(draft: string, final: string, points: Summary['points'] = [], checked = true) {
  const { container } = render(
    <ChatRevision
      draft={{ lead: draft, points: points.filter((point) => point === kept) }}
      final={{ lead: final, points }}
      seat="Kimi"
      checked={checked}
    />,
  )
  return (selector: string) => [...container.querySelectorAll(selector)].map((each) => each.textContent)
}

it('shows an unchanged conclusion of several paragraphs plainly', () => {
  expect(show('A.\n\nB.', 'A.\n\nB.')('p, button')).toEqual(['A.', 'B.'])
})

it('marks and tags each change, and hides the marks but not the count on request', () => {
  const texts = show('Gone. A. Old. B.', 'A. New. B. **More.')
  expect(texts('del, ins, sup')).toEqual([
    'Gone. ',
    '① removed by Kimi',
    'Old. ',
    'New. ',
    '② rewritten by Kimi',
    'More.',
    '③ added by Kimi',
  ])
  fireEvent.click(screen.getByRole('button', { name: 'Hide revision marks', pressed: false }))
  expect(texts('p, del, ins')).toEqual(['Checked · the organiser changed 3', 'A. New. B. **More.'])
  fireEvent.click(screen.getByRole('button', { name: 'Show revision marks', pressed: true }))
  expect(texts('sup')).toHaveLength(3)
})

it.each([
  ['A.\n\nC.', 'A.\n\nB.\n\nC.', 'B.① added by Kimi'],
  ['A.\n\nB.\n\nC.', 'A.\n\nC.', 'B.① removed by Kimi'],
  ['- a\n- b\n- c', '- a\n- x\n- c', '- x① rewritten by Kimi'],
])('tags the line that changed between %j and %j, not the one after it', (draft, final, line) => {
  show(draft, final)
  for (const lineBreak of document.querySelectorAll('br')) lineBreak.replaceWith('\n')
  expect(document.querySelector('.chat-verdict__lead')?.textContent.split('\n')).toContain(line)
})

it('shows a conclusion clean that keeps no sentence of the draft', () => {
  expect(show('Old. Gone.', 'New. **More.**')('p, del, ins, sup, button')).toEqual(['New. More.'])
})

it('keeps a table whole when one of its rows changed', () => {
  const texts = show('a|b\n-|-\n1|2\n3|4', 'a|b\n-|-\n1|5\n3|4')
  expect(texts('tbody tr')).toEqual(['12', '15① rewritten by Kimi', '34'])
})

it('counts an emptied lead without drawing it, and goes on past twenty', () => {
  const points = Array.from({ length: 20 }, (_, n) => ({ heading: `H${n}`, text: '' }))
  const texts = show('Old.', '', [kept, ...points], false)
  expect(texts('p')).toEqual(['The organiser changed 21 · final not checked or with reservations'])
  expect(texts('sup').slice(-2)).toEqual(['⑳ added by Kimi', '(21) added by Kimi'])
})
