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
  ['https://www.h\u0430rbor.example/a', 'https://www.xn--hrbor-4ve.example/a'],
  ['https://www.bücher.example', 'https://www.xn--bcher-kva.example/'],
  ['https://www.中文.example', 'https://www.xn--fiq228c.example/'],
  ['https://a.example这篇', 'https://a.example/'],
  ['https://a.example和b.example', 'https://a.example/'],
  ['https://a.exampleé. B', 'https://a.example/'],
])('of the letters beyond ASCII in %s those of the host are taken', (text, read) => {
  expect(userUrlsOf([text]).read).toEqual([read])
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
  const text = ['http://', 'http:/', '!', 'http://!', 'é', 'é.', '中.']
    .map((unit) => `http://a${unit.repeat(300_000)}`)
    .join('a ')
  expect(extractUrls(text).length).toBeGreaterThan(0)
})
