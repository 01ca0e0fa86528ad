/*
 * Checks the steps that turn the bytes of a page into tags and text, each by itself: statedCharset
 * picks the encoding, decodeText applies it, scanTags and readTag find the tags, and
 * decodeEntities resolves the references. Many inputs are malformed, and the tests expect a
 * definite result for them, not an error.
 */
import { expect, test } from 'vitest'
import { decodeText, looksLikeHtml, statedCharset } from './charset'
import { decodeEntities } from './entities'
import { readTag, scanTags } from './tag-scanner'

// The first case would give "<" if the result were decoded again. A name is tried as written, so
// "&Uuml;" keeps its capital, and only then in small letters, which is how "&CCEDIL;" becomes ç.
test.each([
  ['&AMP;lt; &nbsp;&#65;&#X1F600;', '&lt; \u00a0A😀'],
  ['&&amp;&', '&&&'],
  ['f&uuml;r &Uuml;bung &CCEDIL;a', 'für Übung ça'],
  ['1990&#150;95 &#x93;x&#x94; &#128;5', '1990–95 “x” €5'],
])('references: %s', (text, decoded) => expect(decodeEntities(text)).toBe(decoded))

test('what is no reference stays as written', () => {
  // Zero, a surrogate, 0x110000 and twenty nines have the form of a reference, but isCharacter
  // refuses them. The others lack a semicolon, a known name or proper digits.
  const text = `?b=1&copy=2 &amp &constructor; &#; &#0; &#xD800; &#x110000; &#${'9'.repeat(20)}; &#12a;`
  expect(decodeEntities(text)).toBe(text)
})

function scanned(html: string, stopAt?: string): string[] {
  const seen: string[] = []
  scanTags(
    html,
    ({ name, closing }) => {
      seen.push(`<${closing ? '/' : ''}${name}>`)
      // True asks the scan to stop; the tag just seen is already recorded by then.
      return seen.at(-1) === stopAt
    },
    (from, to) => seen.push(html.slice(from, to)),
  )
  return seen
}

// What a script or style holds is not reported, while a title's text is, still undecoded. A style
// left open gets an end tag all the same.
test.each([
  ['a <3 < b </ c<P>d', ['a <3 < b </ c', '<p>', 'd']],
  ['a<!doctype x>b<?x?>c<!-- <p> -->d<!--> e', ['a', 'b', 'c', 'd']],
  ['<script/>1<b></scripts></SCRIPT >x', ['<script>', '</script>', 'x']],
  ['<title>a<b>&amp;</title><style>p', ['<title>', 'a<b>&amp;', '</title>', '<style>', '</style>']],
  [`<${'x'.repeat(33)}>a<p title="b>c`, ['<>', 'a', '<p>']],
])('scanning %s', (html, events) => expect(scanned(html)).toEqual(events))

test('a scan stops when asked, but not at the made-up end of raw text', () => {
  expect(scanned('a<p>b', '<p>')).toEqual(['a', '<p>'])
  expect(scanned('<style></style>b', '</style>')).toEqual(['<style>', '</style>', 'b'])
})

// Of two attributes with one name the first counts. Each input is a single tag, so its end must
// equal the length, even with ">" inside quotes.
test.each([
  [`<img SRC=a/b=c src="d" alt = 'e>f' hidden / >`, { src: 'a/b=c', alt: 'e>f', hidden: '' }, true],
  [`<a / href=x ${'n'.repeat(65)}=1>`, { href: 'x' }, false],
  ['<a id=1 href="x>', { id: '1' }, false],
  ['<div id="a>b">', {}, false],
  ['</a href=x>', {}, false],
])('the tag %s', (html, attributes, selfClosing) => {
  const tag = readTag(html, 0)
  expect([Object.fromEntries(tag.attributes), tag.selfClosing, tag.end]).toEqual([
    attributes,
    selfClosing,
    html.length,
  ])
})

// A byte order mark beats the header, and the header beats the page, unless it names no known
// encoding. An unknown name in the first meta tag gives null, without a look at the second.
test.each([
  ['text/html; Charset = "Shift_JIS"', '<meta charset=gbk>', 'shift_jis'],
  [
    'text/html; charset=nonsense',
    '<meta http-equiv=content-type content="text/html; charset=GB2312">',
    'gbk',
  ],
  [undefined, '<meta name=x><meta charset=" ISO-8859-1 ">', 'windows-1252'],
  [undefined, '<meta charset=nonsense><meta charset=gbk>', null],
  [undefined, `<!-- <meta charset=gbk> -->${' '.repeat(4096)}<meta charset=gbk>`, null],
  [undefined, '<meta charset=utf-16>', null],
  ['text/html; charset=iso-8859-1', '\ufeff<meta charset=gbk>', 'utf-8'],
])('the encoding of a page (%#)', (type, head, charset) => {
  expect(statedCharset(type, Buffer.from(head))).toBe(charset)
})

test.each([
  ['windows-1252', '938094', '“€”'],
  ['gbk', 'd6d0a2e395328236', '中€𠀀'],
  ['euc-kr', 'c7d18c63', '한똠'],
  ['utf-8', 'efbbbfefbbbf61ff', 'a\ufffd'],
])('decoding %s', (charset, bytes, text) => expect(decodeText(Buffer.from(bytes, 'hex'), charset)).toBe(text))

test('a character is not lost where a long text is cut for decoding', () => {
  // Each character takes three bytes, so a cut at any power of two falls inside one.
  const text = '中'.repeat(50_000)
  expect(decodeText(Buffer.from(text), 'utf-8')).toBe(text)
})

test.each([
  [' \n<!DOCTYPE  html>', true],
  ['<?xml version="1.0"?>\n<html', true],
  ['words <p>', true],
  ['<!doctypehtml>', false],
  ['<abbr> <p1> </p> > <p', false],
])('whether %j looks like HTML', (text, verdict) => expect(looksLikeHtml(text)).toBe(verdict))
