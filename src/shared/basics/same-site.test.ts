/*
 * Checks that `sameSite` accepts equal, lower and higher names, but no sibling, lookalike ending
 * or single label.
 */
import { expect, test } from 'vitest'
import { sameSite } from './same-site'

test('a site is a name and what lies under it', () => {
  // The matches must stay in front, since the expectation is sliced from there.
  const others = [
    'A.example.com.',
    'x.a.example.com',
    'example.com',
    'b.example.com',
    'aa.example.com',
    'com',
  ]
  expect(others.filter((host) => sameSite('a.example.com', host))).toEqual(others.slice(0, 3))
})
