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

describe('the values that a drawing declares', () => {
  const unusable = '&a;&b;&c;&d;'
  it.each([
    [
      'go where it refers to them',
      `<!ENTITY a "x"><!ENTITY a.b 'fill:red'>`,
      '<g b="&a.b;&lt;">&a;&c;',
      '<g b="fill:red&lt;">x&c;',
    ],
    [
      'are those declared first',
      '<!ENTITY a "x"><!ENTITY a "y"><!ENTITY b SYSTEM "c"><!ENTITY b "y">',
      '&a;&b;',
      'x&b;',
    ],
    [
      'are not what only looks like them',
      `<!-- ' ]><svg> <!ENTITY a "x"> --><?b <!ENTITY a "x">?><!ATTLIST b c CDATA ']><svg><!ENTITY a "x">'><!ENTITY a "y">`,
      '&a;',
      'y',
    ],
    [
      'bring in nothing else',
      `<!ENTITY a "<g/>"><!ENTITY b "&#60;g/>"><!ENTITY c "&e;"><!ENTITY % d "x"><!ENTITY e "%d;">`,
      `${unusable}&e;`,
      `${unusable}%d;`,
    ],
    ['end no attribute', `<!ENTITY a "'>"><!ENTITY b '"'>`, '<g c="&a;&b;"/>', '<g c="&#39;&gt;&#34;"/>'],
    [
      'are seen by all that looks for unsafe things',
      '<!ENTITY a "url("><!ENTITY b "file:a"><!ENTITY c "href"><!ENTITY d "script"><!ENTITY e "import">',
      '<g fill="&a;&b;)" x:href="&b;" &c;="b" on&d;="b"/><&d;>b</&d;><style>@&e; "b";</style>&#&b;',
      '<g fill="none"/><style></style>&#file:a',
    ],
  ])('%s', (_, declarations, drawing, copy) => {
    const xml = `<?xml version="1.0"?><!DOCTYPE svg PUBLIC "[" "'" [${declarations}]><svg>${drawing}</svg>`
    expect(runSteps(sanitizeSvg(xml))).toBe(`<svg>${copy}</svg>`)
  })

  it('stay few where they would grow without end', () => {
    const xml = `<!DOCTYPE svg [<!ENTITY a "${'x'.repeat(100_000)}">]><svg>${'&a;'.repeat(100_000)}</svg>`
    expect(runSteps(sanitizeSvg(xml)).length).toBeLessThan(5_000_000)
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
      'what it shows, and not what is said of the file',
      '<metadata><r:RDF><dc:title>Drawn by a program</dc:title></r:RDF></metadata><text>Rent</text>',
      'Rent',
    ],
    [
      'each language',
      '<switch><text systemLanguage="de">Miete</text><text>Rent</text><text>x</text></switch>',
      'Miete\nRent',
    ],
  ])('are %s', (_, drawing, text) => expect(runSteps(svgText(`<svg>${drawing}</svg>`))).toBe(text))
})

describe('raised words', () => {
  it.each([
    [
      'by their style',
      '10<tspan style="font-size:65%;baseline-shift:super">3</tspan> m<tspan baseline-shift="33%">2</tspan>',
      '10³ m²',
    ],
    [
      'lifted, and the next ones back',
      '10\u200b<tspan dy="-0.6em"><tspan>−7</tspan></tspan><tspan dy="0.42em">\u200b 15</tspan>',
      '10⁻⁷ 15',
    ],
    [
      'by their own height',
      '<tspan x="1" y="90">10</tspan><tspan y="80"><tspan>3</tspan></tspan><tspan y="90"> 15</tspan>',
      '10³ 15',
    ],
    [
      'not behind lowered ones',
      'log<tspan dy="3.6">2</tspan><tspan dy="-3.6">8</tspan> SO<tspan dy="3.6">4</tspan><tspan dy="-9.6">2</tspan>',
      'log28 SO4²',
    ],
    [
      'not the first line of a label',
      '<title>Fee 5</title><tspan dy="-6">1500</tspan><tspan x="1" dy="12">20</tspan><tspan x="1" dy="-30">30</tspan>',
      'Fee 51500 20 30',
    ],
    [
      'behind lowered ones, as far above the line as those are below it',
      'SO<tspan dy="5">4</tspan><tspan dy="-10">2-</tspan><tspan dy="5"> 10 mg</tspan>',
      'SO4²- 10 mg',
    ],
    [
      'not an amount that stands a little higher than the words before it',
      '€<tspan dy="-2">150</tspan><tspan dy="2"> from </tspan><tspan dy="-3">9</tspan><tspan dy="3">, ▲</tspan><tspan dy="-1">5</tspan>',
      '€150 from 9, ▲5',
    ],
    [
      'not the small words beside a large figure',
      '75<tspan dy="-9"> of 150</tspan>, 19<tspan dy="-9">.99</tspan>, €<tspan dy="-2">1500</tspan>',
      '75 of 150, 19.99, €1500',
    ],
  ])('are %s', (_, words, text) => {
    expect(runSteps(svgText(`<svg><text y="5">${words}</text></svg>`))).toBe(text)
  })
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

  it('gives the words that a plot draws as outlines from its notes on them', async () => {
    const label = (words: string, at: number) =>
      `<g id="text_${at}">\n <!-- ${words} -->\n <path d="M0 0h9v9z"/></g>`
    const written = '<g transform="scale(1)">\n <text><tspan>3</tspan><tspan>10</tspan></text></g>'
    const labels = [
      label('R&amp;D', 1),
      `<g id="text_2"><!-- in --><path d="M0 0h9v9z"/><!-- $10^{3}$ -->${written}</g>`,
    ].join('')
    const reading = await read(
      `<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><metadata><title>Drawn by a program</title></metadata><!-- x -->${labels}</svg>`,
    )
    expect(bodyOf(reading)).toBe('R&D\nin\n$10^{3}$')
    expect(reading.limitations?.[0]).toContain('outlines')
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
    expect(seen).toBe(`<svg>${text.replace('&x;', 'y')}</svg>`)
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
