import { expect, test } from 'vitest'
import { extractUrls, normalizeUrl } from '../web-addresses'
import { userUrlCap, userUrlsOf } from './user-addresses'

test('addresses end where a sentence goes on', () => {
  const text =
    '见https://a.example/x?y=1,2。(http://b.example/z!) HTTPS://C.example "https://d.example/é" http://e.example/...'
  expect(extractUrls(text)).toEqual([
    'https://a.example/x?y=1,2',
    'http://b.example/z',
    'https://d.example/é',
    'http://e.example/',
  ])
})

test.each([
  ['https://a.example/wiki/Mercury_(planet)', ' and'],
  ['https://a.example/wiki/Mercury_(planet)', ').'],
  ['https://a.example/a(b(c)){d}', '(e'],
  ['https://a.example/?f[0]=a&f[1][b]=c', '[1][S2].'],
  ['https://a.example/wiki/Münster', '**'],
  ["https://a.example/wiki/Кіт’s_O'Neill", "'"],
  ['https://a.example/wiki/القاهرة', '، ثم'],
  ['https://a.example/wiki/آتش\u200cنشانی', '؟'],
  ['https://a.example/wiki/北京', '。好'],
  ['https://a.example/?q=北京2008年&l=ja', '怎么样'],
  ['https://a.example/wiki/水星_(行星)/レオナルド・ダ', '」'],
  ['https://a.example/x.html', '怎么样'],
  ['https://a.example/x', '(需登录)'],
  ['https://a.example/', '这个网站'],
  ['https://a.example/x', '를'],
])('the address %s ends before %j', (address, rest) => {
  expect(extractUrls(`见${address}${rest}`)).toEqual([address])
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

test('the first few addresses of each text are read, each once, and those of the newest first', () => {
  const texts = [
    'https://a.example https://a.example/#top http://[ https://b.example https://c.example https://d.example',
    'https://d.example',
  ]
  expect(userUrlsOf(texts, 2.5)).toEqual({
    read: ['https://d.example/', 'https://a.example/', 'https://b.example/'],
    skipped: ['https://c.example/'],
  })
  expect([8, 2.5, 0, -1, Number.NaN, undefined].map(userUrlCap)).toEqual([4, 2, 4, 4, 4, 4])
})

test('hostile text takes no more than its length', () => {
  const text = [
    'http://',
    'http:/',
    '!',
    'http://!',
    'é',
    'é.',
    '中.',
    '/(',
    '/()',
    '/[1]',
    '/http://a/(',
    '/http://a/(](',
  ]
    .map((unit) => `http://a${unit.repeat(300_000 / unit.length)}`)
    .join('a ')
  expect(extractUrls(text).length).toBeGreaterThan(0)
})
