import { expect, test } from 'vitest'
import { extractUrls, normalizeUrl } from '../web-addresses'
import { userUrlCap, userUrlsOf } from './user-addresses'

test('addresses end where a sentence goes on', () => {
  const text =
    '见https://a.example/x?y=1,2。(http://b.example/z!) HTTPS://C.example "https://d.example/é" http://e.example/...'
  expect(extractUrls(text)).toEqual([
    'https://a.example/x?y=1,2',
    'http://b.example/z',
    'https://d.example/',
    'http://e.example/',
  ])
})

test.each([
  [' HTTPS://A.example:443#part ', 'https://a.example/'],
  ['http://a.example/b?c#d', 'http://a.example/b?c'],
  ['ftp://a.example/', null],
  ['javascript:alert(1)', null],
  ['http://', null],
  ['a.example', null],
])('%j in normal form is %j', (address, expected) => {
  expect(normalizeUrl(address)).toBe(expected)
})

test('the first few addresses that the user wrote are read, each once', () => {
  const texts = ['https://a.example https://a.example/#top http://[ https://b.example', 'https://c.example']
  expect(userUrlsOf(texts, 2.5)).toEqual({
    read: ['https://a.example/', 'https://b.example/'],
    skipped: ['https://c.example/'],
  })
  expect([8, 2.5, 0, -1, Number.NaN, undefined].map(userUrlCap)).toEqual([4, 2, 4, 4, 4, 4])
})

test('hostile text takes no more than its length', () => {
  const text = ['http://', 'http:/', '!', 'http://!']
    .map((unit) => `http://a${unit.repeat(300_000)}`)
    .join('a ')
  expect(extractUrls(text).length).toBeGreaterThan(0)
})
