/*
 * Checks what text comes out of Word packages that are built in memory from small pieces of
 * WordprocessingML. Short helpers write paragraphs, runs, lists and styles as XML strings, and
 * `linesOf` wraps them into a docx, has `officeText` read it and splits the body into lines to
 * compare. The expected lines therefore pin down the order of the output as well as its words. Two
 * tests go below that path: one calls `numeral` directly, the other calls `frameOf` on an opened
 * archive to count its reads. The fixtures share `NUMBERING`, `STYLES` and `LOOKS`, so a change to
 * one of these can shift the results of several tables.
 */
import { expect, it, vi } from 'vitest'
import { officePackage } from '../../../../../test/support/materials/packages'
import { farDeadline } from '../../../../../test/support/patience'
import { openZip } from '../../containers/zip'
import { bodyOf } from '../../material-reading'
import { frameOf } from './headers'
import { officeText } from './office-text'
import { numeral } from './story/numerals'

/**
 * The paragraphs are joined with nothing between them, so any line break in the result comes from
 * the reader. `parts` adds further files to the package by their path, such as
 * "word/numbering.xml". Empty lines stay in the array, which the tables below rely on to show a
 * paragraph without a number.
 */
async function linesOf(paragraphs: readonly string[], parts = {}): Promise<string[]> {
  const bytes = officePackage('docx', paragraphs.join(''), parts)
  return bodyOf(await officeText(bytes, 'docx', farDeadline())).split('\n')
}

const paragraph = (look: string, inner: string) => `<w:p><w:pPr>${look}</w:pPr>${inner}</w:p>`
const text = (words: string) => `<w:r><w:t>${words}</w:t></w:r>`
/**
 * `change` stands behind the paragraph's own `numPr`, so a reader that took the last `numId` it
 * met would pick up the old number from a tracked change.
 */
const listed = (level: number, list = 1, change = '') =>
  paragraph(`<w:numPr><w:ilvl w:val="${level}"/><w:numId w:val="${list}"/></w:numPr>${change}`, text('x'))
/**
 * A clause is gone when both its words and its paragraph mark are deleted: the mark inside `w:rPr`
 * stands for the paragraph's end, the wrapper for its text. `left` puts words outside the wrapper,
 * which makes a clause that is deleted in part.
 */
const removed = (how: string, left = '') =>
  paragraph(
    `<w:numPr><w:numId w:val="1"/></w:numPr><w:rPr><w:${how} w:id="1"/></w:rPr>`,
    `<w:${how}><w:r><w:delText>x</w:delText></w:r></w:${how}>${left}`,
  )
const styled = (style: string) => paragraph(`<w:pStyle w:val="${style}"/>`, text('x'))

/**
 * Levels count from 0 but the placeholders in `words` count from 1: level 1 with "%1.%2" shows the
 * counter of level 0, then its own. `more` takes a linked paragraph style or the look of a bullet.
 */
const level = (index: number, format: string, words: string, more = '') =>
  `<w:lvl w:ilvl="${index}"><w:start w:val="1"/><w:numFmt w:val="${format}"/>${more}<w:lvlText w:val="${words}"/></w:lvl>`
const CLAUSES = `<w:abstractNum w:abstractNumId="7">
  ${level(0, 'decimal', '%1.', '<w:pStyle w:val="Clause"/>')}${level(1, 'decimal', '%1.%2', '<w:pStyle w:val="Sub"/>')}
  ${level(2, 'lowerLetter', '(%3)')}${level(3, 'bullet', '•')}</w:abstractNum>`
/**
 * Lists 1 and 2 share the rules numbered 7, and list 2 only sets a new start of 5. List 4 takes a
 * detour: its rules 9 hold no levels but name the style "Kept", which points to list 3 and so to
 * the rules 8.
 */
const NUMBERING = `${CLAUSES}<w:abstractNum w:abstractNumId="8">${level(0, 'chineseCountingThousand', '第%1条')}</w:abstractNum>
  <w:abstractNum w:abstractNumId="9"><w:numStyleLink w:val="Kept"/></w:abstractNum>
  <w:num w:numId="1"><w:abstractNumId w:val="7"/></w:num>
  <w:num w:numId="2"><w:abstractNumId w:val="7"/><w:lvlOverride w:ilvl="0"><w:startOverride w:val="5"/></w:lvlOverride></w:num>
  <w:num w:numId="3"><w:abstractNumId w:val="8"/></w:num><w:num w:numId="4"><w:abstractNumId w:val="9"/></w:num>`
const list = (id: number) => `<w:pPr><w:numPr><w:numId w:val="${id}"/></w:numPr></w:pPr>`
/**
 * "Sub" has no list of its own. It inherits list 1 from "Clause" and finds its level through the
 * `pStyle` in `CLAUSES`. "Loop" builds on itself, so following parents must come to an end.
 */
const STYLES = `<w:style w:styleId="Clause">${list(1)}</w:style><w:style w:styleId="Sub"><w:basedOn w:val="Clause"/></w:style>
  <w:style w:styleId="Loop"><w:basedOn w:val="Loop"/></w:style><w:style w:styleId="Kept">${list(3)}</w:style>`

// The numbers are joined by spaces, so a paragraph without one leaves a gap: "1.  2." has an empty
// entry in the middle. In "a skipped level" the first paragraph, at level 1, already counts level
// 0 as 1, which is why the next one is "2.". Lists 1 and 2 share one count: 1, then 5 by the
// override, then 6 back in list 1. A deleted clause takes no number and hands none to the plain
// paragraph behind it, but with a word left it still counts as 2.
it.each([
  ['levels', [listed(0), listed(1), listed(1), listed(2), listed(0), listed(1)], '1. 1.1 1.2 (a) 2. 2.1'],
  ['styles', [styled('Clause'), styled('Sub'), styled('Sub'), styled('Loop')], '1. 1.1 1.2 '],
  ['a skipped level', [listed(1), listed(0)], '1.1 2.'],
  ['a bullet', [listed(0), listed(3), listed(0)], '1.  2.'],
  ['a list that goes on, and one that starts anew', [listed(0), listed(0, 2), listed(0)], '1. 5. 6.'],
  ['Chinese clauses', [listed(0, 3), listed(0, 3)], '第一条 第二条'],
  ['rules kept with a style', [listed(0, 4)], '第一条'],
  ['no list', [listed(0, 0)], ''],
  ['a deleted clause', [listed(0), removed('del'), removed('moveFrom'), listed(0)], '1. 2.'],
  [
    'plain text behind a deleted clause',
    [listed(0), removed('del'), `<w:p>${text('x')}</w:p>`, listed(0)],
    '1.  2.',
  ],
  ['a clause deleted in part', [listed(0), removed('del', text('x')), listed(0)], '1. 2. 3.'],
  [
    'a number that was changed',
    [listed(0, 1, '<w:pPrChange><w:pPr><w:numPr><w:numId w:val="0"/></w:numPr></w:pPr></w:pPrChange>')],
    '1.',
  ],
])('writes the numbers of clauses: %s', async (_, paragraphs, numbers) => {
  const lines = await linesOf(paragraphs, { 'word/numbering.xml': NUMBERING, 'word/styles.xml': STYLES })
  // Takes off the filler word "x" and the space before it, so "1.1 x" becomes "1.1" and a bare "x"
  // becomes empty.
  expect(lines.map((line) => line.replace(/ ?x$/, '')).join(' ')).toBe(numbers)
})

// Which bullets are written depends on the font and on the other bullets: the dash is dropped in
// the first row but kept in the second, where a plus stands beside it. Ordinary bullet signs leave
// no trace.
it.each([
  ['Arial', '✓✗☐☑•–-o', '✓ ✗ ☐ ☑'],
  ['Arial', '–•+', '– +'],
  ['Wingdings', 'ü\uf0fb\uf0a8§\uf0d8', '✓ ✗ ☐'],
  ['Webdings', 'ar', '✓ ✗'],
])('writes the bullets that carry an answer: in %s %s', async (font, bullets, shown) => {
  const look = `<w:rPr><w:rFonts w:ascii="${font}"/></w:rPr>`
  // `numId` starts at 1 because 0 means that a paragraph is in no list, as the case "no list"
  // above shows. `Array.from` goes through the string by characters, so each bullet gets its own
  // list.
  const rules = Array.from(
    bullets,
    (bullet, id) =>
      `<w:abstractNum w:abstractNumId="${id}">${level(0, 'bullet', bullet, look)}</w:abstractNum>
      <w:num w:numId="${id + 1}"><w:abstractNumId w:val="${id}"/></w:num>`,
  )
  const paragraphs = rules.map((_, id) => listed(0, id + 1))
  const lines = await linesOf(paragraphs, { 'word/numbering.xml': rules.join('') })
  const written = lines.map((line) => line.replace(/ ?x$/, ''))
  expect(written.filter(Boolean).join(' ')).toBe(shown)
})

// Letters repeat after z: 28 is 26 + 2, hence "b" twice. An unknown format falls back to plain
// digits, and so does a Roman number of two million, which would otherwise need 2,000 times "m".
it.each([
  [28, 'lowerLetter', 'bb'],
  [1994, 'upperRoman', 'MCMXCIV'],
  [22, 'ordinal', '22nd'],
  [7, 'decimalZero', '07'],
  [12, 'chineseCounting', '十二'],
  [2_005, 'chineseCounting', '二千零五'],
  [3, 'unheardOf', '3'],
  [2_000_000, 'lowerRoman', '2000000'],
])('counts %i in the format %s as %s', (count, format, written) => {
  expect(numeral(count, format)).toBe(written)
})

// Marks follow the order of reference and not the ids in the file: footnote 2 becomes 1 and
// footnote 3 becomes 2. Endnotes count apart, in Roman numerals, and a note with a mark of its own
// gets "*". The two paragraphs of a note end up on one line. For a table row the note waits until
// the whole row is written, so that it does not split the cells.
it('gives a note behind the paragraph or the row that refers to it', async () => {
  const refer = (kind: string, id: number, more = '') =>
    `<w:r><w:${kind}Reference w:id="${id}" ${more}/></w:r>`
  const note = (kind: string, id: number, words: string) =>
    `<w:${kind} w:id="${id}"><w:p><w:r><w:${kind}Ref/></w:r>${text(words)}</w:p><w:p>${text('more')}</w:p></w:${kind}>`
  const cell = (inner: string) => `<w:tc><w:p>${inner}</w:p></w:tc>`
  const body = [
    `<w:p>${text('250')}${refer('footnote', 2)}${text(' due')}${refer('endnote', 2)}</w:p>`,
    `<w:tr>${cell(text('Fee') + refer('footnote', 3))}${cell(text('300'))}</w:tr>`,
    `<w:p>${refer('footnote', 4, 'w:customMarkFollows="1"')}${text('†')}</w:p>`,
  ]
  const parts = {
    'word/footnotes.xml':
      note('footnote', 2, 'net') + note('footnote', 3, 'a year') + note('footnote', 4, 'own'),
    'word/endnotes.xml': note('endnote', 2, 'late'),
  }
  expect(await linesOf(body, parts)).toEqual([
    '250[^1] due[^i]',
    '[^1]: net more',
    '[^i]: late more',
    'Fee[^2]\t300',
    '[^2]: a year more',
    '[^*]†',
    '[^*]: own more',
  ])
})

const run = (words: string, look: string) =>
  `<w:r><w:rPr>${look}</w:rPr><w:t xml:space="preserve">${words}</w:t></w:r>`
/**
 * The run's own look comes before the name of its style, so a reader that let the later element
 * win would fail the case "as it says itself".
 */
const inStyle = (style: string, words: string, own = '') => run(words, `${own}<w:rStyle w:val="${style}"/>`)
const lookStyle = (id: string, look: string, parent = '') =>
  `<w:style w:styleId="${id}"><w:basedOn w:val="${parent}"/><w:rPr>${look}</w:rPr></w:style>`
/**
 * "Older" inherits the strike from "Old", while "Valid" switches it off again. "Old" also names
 * the font Symbol, yet "149 EUR" must come out with its letters unchanged.
 */
const LOOKS = {
  'word/styles.xml': [
    lookStyle('Old', '<w:strike/><w:dstrike w:val="0"/><w:rFonts w:ascii="Symbol"/>'),
    lookStyle('Older', '<w:color w:val="FF0000"/>', 'Old'),
    lookStyle('Valid', '<w:strike w:val="0"/>', 'Old'),
    lookStyle('Note', '<w:vertAlign w:val="superscript"/>'),
    lookStyle('Hidden', '<w:vanish/>'),
  ].join(''),
  'word/numbering.xml': NUMBERING,
}
const box = (inner: string) => `<w:r><w:txbxContent>${inner}</w:txbxContent></w:r>`

// Own settings override a style one by one: with only `dstrike` off, the `strike` of "Old" still
// holds, and it takes both to show 99 as valid. The text box cases nest a paragraph within a run
// of another, so the outer paragraph's look has to be restored once the inner one ends. A hidden
// clause loses its number with its words, and the next one is 2, not 3.
it.each([
  ['struck', [`<w:p>${inStyle('Old', '149 EUR')}${text(' 99 EUR')}</w:p>`], ['~~149 EUR~~ 99 EUR']],
  ['raised', [`<w:p>${text('500')}${inStyle('Note', '1')}</w:p>`], ['500¹']],
  [
    'hidden',
    [`<w:p>${text('Delivery is ')}${inStyle('Hidden', 'not ')}${text('included')}</w:p>`],
    ['Delivery is included'],
  ],
  [
    'as the style that its own builds on',
    [`<w:p>${inStyle('Older', '149')} ${inStyle('Valid', ' 99')}</w:p>`],
    ['~~149~~ 99'],
  ],
  [
    'as it says itself',
    [
      `<w:p>${inStyle('Old', '149', '<w:dstrike w:val="0"/>')}${inStyle('Old', ' 99', '<w:strike w:val="0"/><w:dstrike w:val="0"/>')}</w:p>`,
    ],
    ['~~149~~ 99'],
  ],
  [
    'as its paragraph, and not as the one before',
    [paragraph('<w:pStyle w:val="Old"/>', text('149')), `<w:p>${text('99')}</w:p>`],
    ['~~149~~', '99'],
  ],
  [
    'as its paragraph, also behind a text box',
    [
      `<w:p>${box(paragraph('<w:pStyle w:val="Old"/>', text('149')))}${text('99')}</w:p>`,
      paragraph('<w:pStyle w:val="Old"/>', box(`<w:p>${text('99')}</w:p>`) + text('149')),
    ],
    ['~~149~~ 99', '99 ~~149~~'],
  ],
  [
    'hidden with the number of its clause',
    [
      listed(0),
      paragraph('<w:pStyle w:val="Hidden"/><w:numPr><w:numId w:val="1"/></w:numPr>', text('y')),
      listed(0),
    ],
    ['1. x', '2. x'],
  ],
])('shows a word in the look of a named style: %s', async (_, paragraphs, lines) => {
  expect(await linesOf(paragraphs, LOOKS)).toEqual(lines)
})

// The building blocks have a styles part of their own beside them, so the same styles are supplied
// twice in the package.
it('has the looks of named styles in notes, headers and building blocks too', async () => {
  const old = `<w:p>${inStyle('Old', '149 EUR')}</w:p>`
  const body = [
    '<w:p><w:r><w:footnoteReference w:id="2"/></w:r></w:p>',
    '<w:sectPr><w:headerReference r:id="h"/></w:sectPr>',
  ]
  const parts = {
    ...LOOKS,
    'word/_rels/document.xml.rels':
      '<Relationships><Relationship Id="h" Type="x/any" Target="h.xml"/></Relationships>',
    'word/h.xml': old,
    'word/footnotes.xml': `<w:footnote w:id="2">${old}</w:footnote>`,
    'word/glossary/document.xml': `<w:docPart><w:docPartBody>${old}</w:docPartBody></w:docPart>`,
    'word/glossary/styles.xml': LOOKS['word/styles.xml'],
  }
  const template = officePackage('dotx', body.join(''), parts)
  expect(bodyOf(await officeText(template, 'dotx', farDeadline())).split('\n')).toEqual([
    ...['[header]', '~~149 EUR~~', '[^1]', '[^1]: ~~149 EUR~~'],
    ...['TEMPLATE BUILDING BLOCKS', '[building block] (unnamed)', '~~149 EUR~~'],
  ])
})

it('leaves out all that stands in a tracked deletion', async () => {
  const del = (inner: string) => `<w:del w:id="1">${inner}</w:del>`
  const ins = (inner: string) => `<w:ins w:id="2">${inner}</w:ins>`
  const inFormula = (words: string) => `<m:r><m:t>${words}</m:t></m:r>`
  const tick = (place: string) => `<w:r><w:sym w:font="Wingdings" w:char="${place}"/></w:r>`
  const note = (id: number) => `<w:r><w:footnoteReference w:id="${id}"/></w:r>`
  // In the second paragraph the deletion stands inside the run and does not enclose the "1", yet
  // the whole run goes. In the last, the deleted note 2 neither shows its text nor uses up a
  // number, so note 3 is marked 1.
  const body = [
    `<w:p>${text('The rent is ')}<m:oMath>${del(inFormula('500'))}${ins(inFormula('650'))}</m:oMath>${text(' euros')}</w:p>`,
    `<w:p><m:oMath><m:r>${del('<w:rPr/>')}<m:t>1</m:t></m:r>${inFormula('2')}</m:oMath></w:p>`,
    `<w:p>${del(tick('F0FE'))}${ins(tick('F06F'))}${text(' pets')}</w:p>`,
    `<w:p>${text('due')}${del(note(2))}${note(3)}</w:p>`,
  ]
  const notes = [2, 3].map((id) => `<w:footnote w:id="${id}"><w:p>${text(`note ${id}`)}</w:p></w:footnote>`)
  expect(await linesOf(body, { 'word/footnotes.xml': notes.join('') })).toEqual([
    ...['The rent is 650 euros', '2', '☐ pets', 'due[^1]', '[^1]: note 3'],
  ])
})

// A change of formatting alone does not touch the words and is not reported.
it.each([
  [true, '<w:ins w:id="1"><w:r><w:t>650</w:t></w:r></w:ins>'],
  [true, '<w:del w:id="1"><w:r><w:delText>500</w:delText></w:r></w:del>'],
  [false, '<w:r><w:rPr><w:b/><w:rPrChange w:id="1"/></w:rPr><w:t>650</w:t></w:r>'],
])('tells whether the words have tracked changes: %s for %s', async (isTold, words) => {
  const file = officePackage('docx', `<w:p>${text('The rent is ')}${words}</w:p>`)
  const { limitations } = await officeText(file, 'docx', farDeadline())
  // `toBe(false)` also fails on undefined, so the list of limitations has to exist even where no
  // change is told.
  expect(limitations?.some((note) => note.includes('tracked changes'))).toBe(isTold)
})

// The first page's header counts only with `titlePg`, and a value of "0" switches that off. The
// even footer needs the setting `evenAndOddHeaders`. The second section repeats "Muster GmbH" from
// another file, which is given once, and the footer "– 2 –" does not appear in any case.
it.each([
  ['', '', ['[header]', 'Muster GmbH', 'Rent 250', '[footer]', 'IBAN DE02']],
  [
    '<w:titlePg/>',
    '',
    ['[header]', 'Invoice 7', '[header]', 'Muster GmbH', 'Rent 250', '[footer]', 'IBAN DE02'],
  ],
  [
    '<w:titlePg w:val="0"/>',
    '<w:evenAndOddHeaders/>',
    ['[header]', 'Muster GmbH', 'Rent 250', '[footer]', 'IBAN DE02', '[footer]', 'Even'],
  ],
])('gives each header and footer that is shown once, around the body: %s%s', async (first, even, lines) => {
  const files = {
    h1: 'Invoice 7',
    h2: 'Muster GmbH',
    h3: 'Muster GmbH',
    f1: 'IBAN DE02',
    f2: 'Even',
    f3: '– 2 –',
  }
  const refer = (kind: string, type: string, id: string) =>
    `<w:${kind}Reference w:type="${type}" r:id="${id}"/>`
  const section = (inner: string) => `<w:sectPr>${inner}${first}</w:sectPr>`
  const one =
    refer('header', 'first', 'h1') + refer('header', 'default', 'h2') + refer('footer', 'default', 'f1')
  const two =
    refer('header', 'default', 'h3') + refer('footer', 'even', 'f2') + refer('footer', 'default', 'f3')
  // The keys of `files` serve as relationship ids and as file names, so each reference leads to
  // its words by the same short key.
  const related = Object.keys(files).map((id) => `<Relationship Id="${id}" Type="x/any" Target="${id}.xml"/>`)
  const parts = Object.entries(files).map(([id, words]) => [`word/${id}.xml`, `<w:p>${text(words)}</w:p>`])
  const body = [`<w:p><w:pPr>${section(one)}</w:pPr>${text('Rent 250')}</w:p>`, section(two)]
  const read = await linesOf(body, {
    ...Object.fromEntries(parts),
    'word/_rels/document.xml.rels': `<Relationships>${related.join('')}</Relationships>`,
    'word/settings.xml': `<w:settings>${even}</w:settings>`,
  })
  expect(read).toEqual(lines)
})

it('reads a header once, however often it is named', async () => {
  const ids = Array.from({ length: 50 }, (_, at) => `h${at}`)
  const archive = await openZip(
    officePackage('docx', ids.map((id) => `<w:headerReference r:id="${id}"/>`).join(''), {
      'word/_rels/document.xml.rels': ids
        .map((id) => `<Relationship Id="${id}" Type="x/header" Target="h.xml"/>`)
        .join(''),
      'word/h.xml': `<w:p>${text('Muster GmbH')}</w:p>`,
    }),
  )
  // The spy is set after the archive is opened, so it sees the reads of `frameOf` alone. Comparing
  // the words would not be enough: equal headers are given once even when their file is read 50
  // times.
  const read = vi.spyOn(archive, 'read')
  const { header } = await frameOf(archive, 'word/document.xml', farDeadline())
  expect([...header]).toEqual(['Muster GmbH'])
  expect(read.mock.calls.filter(([part]) => part === 'word/h.xml')).toHaveLength(1)
})

it('reads the pages and documents that Word is to put into the text', async () => {
  // The line "-->" begins with two hyphens but is not the boundary "--x", so it must not end the
  // part. Decoding turns "=3D" into "=", joins "Miet=" with the "e" on the next line and makes "€"
  // of three bytes.
  const mail = [
    ...['MIME-Version: 1.0', 'Content-Type: multipart/related; boundary="x"', '', '--x'],
    ...['Content-Type: text/html; charset="utf-8"', 'Content-Transfer-Encoding: quoted-printable', ''],
    ...['<!--', '--><p class=3D"a">Miet=', 'e 250 =E2=82=AC</p>', '--x--'],
  ]
  const inner = officePackage('docx', `<w:p>${text('Annex')}</w:p>`)
  const target = (id: string, file: string) =>
    `<Relationship Id="${id}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/aFChunk" Target="${file}"/>`
  // Targets come with a leading slash, from the root of the package, and without one, relative to
  // the folder "word". The file of "e" consists of more than 10,000 boundary lines.
  const parts = {
    'word/_rels/document.xml.rels': `<Relationships>${target('a', '/word/a.mht')}${target('b', 'b.html')}${target('c', 'c.docx')}${target('d', 'b.docx')}${target('e', 'e.bin')}${target('f', 'f.png')}</Relationships>`,
    'word/a.mht': mail.join('\r\n'),
    'word/b.html': '<h1>Terms</h1>',
    'word/c.docx': inner,
    'word/b.docx': 'broken',
    'word/e.bin': [...mail.slice(0, 3), ...Array(10_002).fill('--x')].join('\n'),
    'word/f.png': 'What is called a picture may be of any size.',
  }
  const chunk = (id: string) => `<w:altChunk r:id="${id}"/>`
  const body = [
    `<w:p>${text('before')}</w:p>`,
    chunk('a'),
    chunk('b'),
    `<w:p>${text('after')}</w:p>`,
    chunk('c'),
    chunk('d'),
    chunk('e'),
    chunk('f'),
  ]
  // Inserted text appears where its chunk stands, between "before" and "after". The last three
  // chunks add no words, and two of them are reported as unread.
  expect(await linesOf(body, parts)).toEqual([
    ...['before', 'Miete 250 €', 'Terms', 'after', 'Annex'],
    '[NO EXTRACTABLE TEXT: inserted document unread]',
    '[NO EXTRACTABLE TEXT: inserted document unread]',
  ])
})
