/*
 * Checks how form values are merged with the printed text of a page by their positions, and how
 * boxes turn with a page. The helpers build placed items in points: labels letter by letter,
 * values as one box each. `filledPage` turns both into lines of text.
 */
import { expect, test } from 'vitest'
import { filledPage } from './filled-form'
import { type Box, type Placed, turned } from './page-layout/places'

/** Letters of 6 by 10 points, one line after the other. */
function written(...lines: readonly (readonly [text: string, left: number, bottom: number])[]): Placed[] {
  return lines.flatMap(([text, left, bottom]) =>
    [...text].map((letter, at) => ({
      text: letter,
      box: [left + 6 * at, bottom, left + 6 * at + 6, bottom + 10] as const,
    })),
  )
}
/**
 * A box is left, bottom, right, top, with the bottom counted upwards.
 */
const field = (text: string, left: number, bottom: number, width = 80, height = 14): Placed => ({
  text,
  box: [left, bottom, left + width, bottom + height],
})

test('values stand beside their labels and under their headings, and an empty field keeps its column', () => {
  const labels = written(
    ['Name', 20, 700],
    ['Item', 20, 600],
    ['Count', 200, 600],
    ['Price', 320, 600],
    ['1.', 20, 580],
  )
  // The fields are out of order and sit 2 points lower than their labels, yet must join the same
  // lines. Columns follow from the letter width of 6: "Count" starts at (200 - 20) / 6 = 30.
  const fields = [
    field('250', 320, 578),
    field('Ada Lim', 50, 698),
    field('____', 200, 578),
    field('Mooring', 40, 578),
  ]
  expect(filledPage(labels, fields).text.split('\n')).toEqual([
    'Name Ada Lim',
    'Item                          Count               Price',
    '1. Mooring                    ____                250',
  ])
})

test('the first line of a large field stands beside its label', () => {
  const labels = written(['Notes', 20, 500], ['Date', 20, 400])
  // The field reaches from 420 to 512 and the label's top is at 510, so the tops decide, not the
  // bottoms.
  expect(filledPage(labels, [field('after six', 60, 420, 300, 92)]).text).toBe('Notes after six\nDate')
})

test('a form that was scanned keeps its values apart', () => {
  // Without labels there is no line to join, so the value comes back separately; the unticked box
  // and the blank are dropped.
  expect(
    filledPage([], [field('[ ]', 20, 700, 10, 10), field('250', 60, 600), field('____', 60, 580)]),
  ).toEqual({
    text: '',
    filledIn: '250',
  })
})

test('four quarter turns bring a box back', () => {
  // The sides differ, 2 by 3, so a turn that forgot to swap them would show.
  const box: Box = [1, 2, 3, 5]
  expect(turned(turned(box, 1), 3)).toEqual(box)
  expect(turned(turned(box, 2), 2)).toEqual(box)
  // What stands at the top left of the stored page is at the top right of one turned to the right.
  expect(turned([1, 9, 2, 10], 1)).toEqual([9, -2, 10, -1])
})
