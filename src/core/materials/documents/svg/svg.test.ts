import { readFile } from 'node:fs/promises'
import { describe, expect, it } from 'vitest'
import { SAMPLE_WORDS, sampleBytes } from '../../../../../test/support/materials/sample-files'
import { farDeadline } from '../../../../../test/support/patience'
import { runSteps } from '../../../tasks/steps'
import { bodyOf } from '../../material-reading'
import { type ExtractionCode, ExtractionError } from '../../read-errors'
import { chatReaderTools } from '../../tools'
import type { ReaderTools } from '../../tools/reader-tools'
import { readSvg } from './read-svg'
import { sanitizeSvg } from './sanitize-svg'
import { svgText } from './svg-text'

describe('the sanitised copy', () => {
  it.each([
    `<?xml version="1.0"?><!-- a --><![CDATA[b]]><scripts/><script:a/>`,
    `<a fill="url(#g)" style="fill:URL( '#g' )" href="#a" xlink:href=' data:image/PNG;base64,AA'/>`,
    `<?xml version="1.0" encoding='UTF-8'?><style/><style><!-- a --><![CDATA[b>c{fill:url(#g)}]]></style>`,
  ])('keeps %s', (xml) => {
    expect(runSteps(sanitizeSvg(xml))).toBe(xml)
  })

  it.each([
    ['<?xml-stylesheet href="a"?>a<!DOCTYPE s [<!ENTITY x "y">]>b', 'ab'],
    ['a<Script b=">">x</svg:SCRIPT >b<svg:video/>c<script1>x</script>d<iframe>x', 'abcd'],
    ['url(a.svg) url("data:image/svg+xml;a") url(b url(c', 'none none none(b none(c'],
    [`<a é:href="a.png" HREF = 'b' ONCLICK="x" onload='y' k="1"/>`, '<a k="1"/>'],
    ['<style>@import "a";b{}@IMPORT c</style>', '<style>b{}</style>'],
    // What is left after a removal joins into something forbidden.
    ['<image hr href="x"ef="file:///a.png"/>', '<image/>'],
    ['<<!x>!DOCTYPE svg [<<!x>!ENTITY x SYSTEM "file:///a">]>a', 'a'],
    ['a<scr<script></script>ipt>x</script>', 'a'],
    // Other spellings.
    ['u&#114;l(a) &#x55;RL&#40;a) \\75 r\\l(a) &#92;&#55;5\\000072\r\nl(a)', 'none none none none'],
    [`u&#${'0'.repeat(70_000)}114;l(a)`, 'none'],
    ['&#64;import "a";@\\69mport "b";@im\\port "c";', ''],
    // Markup in the middle of a word, which a renderer does not see.
    ['a<style>b{fill:u<!-- x -->rl(file:a)}</style>c', 'ac'],
    ['a<s:style>@im<![CDATA[port "file:a";]]></s:style>b', 'ab'],
    ['a<style>b{fill:u<g>x</g>rl(file:a)}</style>c', 'ac'],
    // Read in another encoding, the same bytes are markup that no pass has seen.
    ['<?xml version="1.0" encoding="UTF-7"?><svg>+ADw-image/+AD4-', '<svg>+ADw-image/+AD4-'],
    [Buffer.from('<image href="file:a"/>', 'utf16le').toString(), '<image/>'],
    // A harmless reference as a cover.
    ['url(#a&#41; u&#114;l&#40;file:a)', 'none'],
    [` href='#<image href="file:a"/>'`, ` href='#<image/>'`],
  ])('has nothing unsafe of case %#', (xml, safe) => {
    expect(runSteps(sanitizeSvg(xml))).toBe(safe)
  })
})

const label = (html: string, attributes = '') =>
  `<foreignObject width="9" ${attributes}><div xmlns="http://www.w3.org/1999/xhtml">${html}</div></foreignObject>`

describe('the words of an SVG', () => {
  it.each([
    [
      'a label written as HTML, and not its copy for lesser viewers',
      `<g><switch>${label('<div>Pay 30%<br/>in <b>advance</b></div>')}<text>Pay 30% in...</text></switch></g>
       <text>Start</text><switch><g requiredFeatures="x"/><a><text>Cannot display</text></a></switch><text>End</text>`,
      'Pay 30% in advance\nStart\nEnd',
    ],
    [
      'labels without such a copy, as their signs are set',
      `<style>.a{}</style>${label('<style>.b{}</style><p>Area: 20 m<sup>2</sup></p>')}${label('')}
       ${label('<p>Rent <span style="text-decoration: line-through">500</span> 650</p>')}`,
      'Area: 20 m²\nRent ~~500~~ 650',
    ],
    [
      'the drawing that stands beside what only one program can show',
      `<switch>${label('x', 'requiredExtensions="&ns_own;"')}<g><text>a</text>
       <switch>${label('b', 'requiredExtensions="http://www.w3.org/1999/xhtml"')}<text>x</text></switch><g><text>c</text></g></g>
       <g><text>x</text></g></switch>`,
      'a\nb\nc',
    ],
    [
      'a label of several lines, and one of single letters',
      `<text y="9">${['x="1" y="9">Fee 5', 'x="1" y="20">10 km', 'x="1" dy="1em">3 kg'].map((line) => `<tspan ${line}</tspan>`).join('')}</text>
       <text>R<tspan x="9" y="0">ent</tspan></text>`,
      'Fee 5 10 km 3 kg\nRent',
    ],
    [
      'each language',
      '<switch><text systemLanguage="de">Miete</text><text>Rent</text><text>x</text></switch>',
      'Miete\nRent',
    ],
  ])('are %s', (_, drawing, text) => expect(runSteps(svgText(`<svg>${drawing}</svg>`))).toBe(text))
})

describe('reading an SVG', () => {
  const tools = chatReaderTools()
  const read = (xml: string | Buffer, using: ReaderTools = tools) =>
    readSvg(Buffer.from(xml), farDeadline(), using)
  const failing = (code: ExtractionCode): ReaderTools => ({
    ...tools,
    convertPictures: () => Promise.reject(new ExtractionError(code)),
  })

  it('gives its text and its picture', async () => {
    const reading = await read(sampleBytes('lease.svg'))
    expect(reading.text).toContain(SAMPLE_WORDS.zh)
    expect(reading.tool).toBe(tools.svgWords.tool)
    expect(reading.image?.length).toBeGreaterThan(100)
  })

  it('gives an empty text and the picture of a drawing without words', async () => {
    const reading = await read(
      '<svg xmlns="http://www.w3.org/2000/svg" width="90" height="60"><rect width="90" height="60" fill="red"/></svg>',
    )
    expect(reading).toMatchObject({
      text: '',
      limitations: [expect.stringContaining('OCR'), tools.svgWords.rendered],
    })
    expect(reading.image).toBeDefined()
  })

  it('shows the renderer only the safe copy, and keeps the text when rendering fails', async () => {
    const text = '<s:text>a &x;\n <tspan>b</tspan>c<title>d</title></s:text><text/>no<desc>e</desc>'
    let seen = ''
    const reading = await read(`\ufeff<!DOCTYPE svg [<!ENTITY x "y">]><svg onload="x">${text}</svg>`, {
      ...tools,
      async convertPictures([conversion]) {
        seen = await readFile(conversion?.source ?? '', 'utf8')
        throw new ExtractionError('ATTACHMENT_EXTRACTOR_UNAVAILABLE')
      },
    })
    expect(seen).toBe(`<svg>${text}</svg>`)
    expect(bodyOf(reading)).toBe('a &x; bcd\ne')
    expect([reading.tool, reading.limitations?.[1]]).toEqual(['svg-text', tools.svgWords.notRendered])
  })

  it.each<[string | Buffer, ExtractionCode, string]>([
    ['<svg/>', 'ATTACHMENT_NO_TEXT', 'ATTACHMENT_EXTRACTION_FAILED'],
    [Buffer.from('<svg><text>é</text>', 'latin1'), 'ATTACHMENT_NO_TEXT', 'ATTACHMENT_EXTRACTION_FAILED'],
    ['<svg>', 'ATTACHMENT_EXTRACTION_FAILED', 'image_undecodable'],
    ['<svg>', 'ATTACHMENT_EXTRACTOR_UNAVAILABLE', 'ATTACHMENT_EXTRACTOR_UNAVAILABLE'],
    ['<svg><text>a</text>', 'ATTACHMENT_EXTRACTION_TIMEOUT', 'ATTACHMENT_EXTRACTION_TIMEOUT'],
  ])('fails in case %#', async (xml, rendering, word) => {
    await expect(read(xml, failing(rendering))).rejects.toThrow(word)
  })

  it('runs out of time on a file that asks for round after round of sanitising', async () => {
    const xml = `<svg>${'<'.repeat(100_000)}${'!x>'.repeat(100_000)}`
    await expect(readSvg(Buffer.from(xml), Date.now() + 100, tools)).rejects.toThrow(
      'ATTACHMENT_EXTRACTION_TIMEOUT',
    )
  })
})
