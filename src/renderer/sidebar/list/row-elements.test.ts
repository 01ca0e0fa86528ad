/*
 * Checks `rowElements` with one letter for each row, comparing the element numbers that the rows
 * get and their order.
 */
import { expect, test } from 'vitest'
import { rowElements } from './row-elements'

/**
 * Gives a, b, c and d the elements 0 to 3, so the first new element is 4.
 */
const BEFORE = new Map([...'abcd'].map((row, element) => [row, element]))

test.each([
  ['a step down makes one element', 'bcde', [1, 2, 3, 4]],
  ['a step up makes one element', 'zabc', [4, 0, 1, 2]],
  ['a leap makes none', 'wxyz', [0, 1, 2, 3]],
  ['a leap to more rows makes the rest', 'vwxyz', [0, 1, 2, 3, 4]],
  ['a row in use keeps its element above the others', 'bxyz', [1, 2, 3, 4]],
  ['a row in use keeps its element below the others, and its place', 'wxyzc', [0, 1, 4, 5, 2]],
  ['new rows take the elements between those that stay', 'axd', [0, 1, 3]],
  ['rows in a new order keep theirs', 'dabx', [3, 0, 1, 4]],
])('%s', (_, rows, elements) => {
  // For `bcde`, passing b also drops a's element 0 from those on offer, so e gets 4.
  const drawn = rowElements([...rows], BEFORE, true)
  expect([...drawn]).toEqual([...rows].map((row, place) => [row, elements[place]]))
})

test('a search makes an element for each new row', () => {
  // Without scrolling a, b and d leave their elements unused: c keeps 2, and x and y get 4 and 5.
  expect([...rowElements(['x', 'c', 'y'], BEFORE, false).values()]).toEqual([4, 2, 5])
})
