/*
 * Builds small PDFs with `pdfOf`, has `withChatFile` lend each as a path, reads it with `pdfText`
 * and compares the text of its pages. The expected strings fix the order of reading, the blanks
 * that keep columns apart, and which values of form fields are shown. `textOf` serves the tests of
 * fields and `linesOf` those of layout, which place each text by its coordinates. The last test
 * needs no PDF: it hands placed letters straight to `withAccents`.
 */
import { expect, test } from 'vitest'
import { type MadePage, pdfOf } from '../../../../../../../test/support/materials/pdf-maker'
import { sampleFile } from '../../../../../../../test/support/materials/sample-files'
import { withChatFile } from '../../../extraction-file'
import type { Placed } from '../../../page-layout/places'
import { withAccents } from './accents'
import { pdfText } from './text'

test('an accent that is drawn over a letter is a part of it, and one beside it is not', async () => {
  // `String.raw` keeps the backslashes, so that the octal numbers reach the PDF's own string.
  // Between the strings, 333 moves the text back by a third of its size, which puts the first
  // accent over the "u" that follows it.
  const moved = String.raw`(f\310) 333 (ur it\302s \304/home)`
  const { pages } = await withChatFile(pdfOf([{ moved }]), 'pdf', (path) => pdfText({ path, maxChars: 100 }))
  expect(pages).toEqual(['für it´s ˜/home'])
})

test('letters and brackets keep their order where the text runs to the left', async () => {
  const { pages } = await pdfText({ path: sampleFile('right-to-left.pdf'), maxChars: 100 })
  // Numbers run to the right even within such text, so 10 must not come out as 01, and a bracket
  // must still open before its word.
  expect(pages).toEqual(['ولا يدفع ۱۳۸۷\nליום 10 (עשר)'])
})

test('letters that are only drawn are read when their numbers make words', async () => {
  // The first page has 0x1c where "fi" belongs: `typesetLetter` counts its joined letters from
  // 0x1b, and the second of them is "fi". The second page makes no words that way and has to come
  // out empty, not as nonsense. In the third, -12000 leaves a gap of twelve font sizes, which is
  // read as a single blank.
  const pdf = pdfOf([
    { glyphs: 'The rent is \x1cxed' },
    { glyphs: '7KHUHQWLVIL[HG' },
    { dotted: '(abac) -12000 (ab)' },
  ])
  const { pages } = await withChatFile(pdf, 'pdf', (path) => pdfText({ path, maxChars: 100 }))
  expect(pages).toEqual(['The rent is fixed', '', 'abac ab'])
})

async function textOf(pages: readonly MadePage[]) {
  return await withChatFile(pdfOf(pages), 'pdf', (path) => pdfText({ path, maxChars: 1_000 }))
}

// Each field stands beside one word of the text, in the same order. Where the stored value and the
// drawn one differ, the kind of field decides: "DE89" is taken from the value though it is drawn
// with gaps, "Norway" from the drawing though the value is "no", and of the list only the chosen
// "two".
test('fields whose form was lost are read as they are shown, but no password and nothing hidden', async () => {
  const fields = [
    { shown: 'Mira Holt' },
    { entries: '/FT /Tx /V (DE89)', shown: 'D  E  8  9' },
    { entries: '/FT /Ch /Ff 131072 /V (no)', shown: 'Norway' },
    { entries: '/FT /Ch /V (two)', shown: 'one two three' },
    { entries: '/AS /Yes', shown: '' },
    { entries: '/AS /Off', shown: '' },
    { entries: '/FT /Tx /Ff 8192 /V (secret)', shown: 'secret' },
    { entries: '/F 2 /FT /Tx /V (hidden)', shown: 'hidden' },
    { entries: '/F 32', shown: 'hidden' },
  ]
  const text = 'Name\nAccount\nCountry\nChoice\nSmoker\nPets\nCode\nNote\nMark'
  // The same fields with a text beside them, without one, and then only the last three, which must
  // not be told.
  const { pages, filledIn } = await textOf([{ text, fields }, { fields }, { fields: fields.slice(6) }])
  const lines = pages[0]?.split('\n').map((line) => line.replace(/ +/g, ' '))
  expect(lines).toEqual([
    ...['Name Mira Holt', 'Account DE89', 'Country Norway', 'Choice two', 'Smoker [x]', 'Pets [ ]'],
    ...['Code', 'Note', 'Mark'],
  ])
  // Without a text to stand in, values leave the page empty and go to `filledIn`, whose keys count
  // pages from 1. Page 1 has no entry, as its values are in its lines already, and page 3 has
  // none, as nothing of it may be shown. The unticked box is left out too.
  expect(pages.slice(1)).toEqual(['', ''])
  expect(filledIn).toEqual({ 2: 'Mira Holt\nDE89\nNorway\ntwo\n[x]' })
})

test('two fields of one name, as merged forms have them, keep their own values', async () => {
  const page = (value: string) => ({
    text: 'Rent',
    fields: [{ entries: `/FT /Tx /T (rent) /V (${value})`, shown: value }],
  })
  // The third value is empty and must not borrow 250 or 900 from its namesakes. The last page only
  // gives the document a form.
  const { pages } = await textOf([page('250'), page('900'), page(''), { field: 'makes a form' }])
  expect(pages.map((text) => text.replace(/ +/g, ' '))).toEqual(['Rent 250', 'Rent 900', 'Rent', ''])
})

test.each([
  ['kept', [{ field: 'makes a form' }]],
  ['lost', []],
])('fields whose names stand apart from them keep their own values, with the form %s', async (_, further) => {
  const page = (value: string, shown = value) => ({
    text: 'Rent',
    fields: [{ entries: `/Parent << /FT /Tx /T (rent) /V (${value}) >>`, shown }],
  })
  const { pages } = await textOf([page('250'), page('900'), ...further])
  expect(pages.slice(0, 2).map((text) => text.replace(/ +/g, ' '))).toEqual(['Rent 250', 'Rent 900'])
  // Here the value and the drawing disagree, 250 against 100, and the value has to win on the
  // second page too.
  const stale = await textOf([page('250', '100'), page('250', '100'), ...further])
  expect(stale.pages[1]).toMatch(/250$/)
})

// Only the first line is matched, the one with "Label". The long value has 153 characters, and the
// pattern asks for its last word, so a value cut to its box would fail.
test.each([
  ['a value longer than its box', { shown: `${'long '.repeat(30)}end` }, /long end$/],
  ['a state that the box does not have', { entries: '/FT /Btn /T (a) /AS /No', shown: '' }, /\[ ]$/],
  ['a tick', { entries: '/FT /Btn /T (a) /AS /Yes', shown: '' }, /\[x]$/],
  [
    'no choice but the one made',
    { entries: '/Parent << /FT /Ch /T (a) /V (b) >>', shown: 'a b' },
    /^Label +b$/,
  ],
  ['no password', { entries: '/Parent << /FT /Tx /Ff 8192 /T (a) /V (b) >>', shown: 'b' }, /^Label$/],
  ['no nameless password', { entries: '/Parent << /FT /Tx /Ff 8192 /V (b) >>', shown: 'b' }, /^Label$/],
  ['no caption', { entries: '/Parent << /FT /Btn /Ff 65536 /T (a) >>', shown: 'Send' }, /^Label$/],
])('a field whose form was lost gives %s', async (_, field, read) => {
  const { pages } = await textOf([{ text: 'Label\nOther', fields: [field, { shown: 'filled' }] }])
  expect(pages[0]?.split('\n')[0]).toMatch(read)
})

test('what stands on its side is read apart from the lines of a filled form', async () => {
  // It starts at a height of 500, yet has to follow the lines that run across, whole and on a line
  // of its own.
  const side = { text: 'Form 17, to be sent by post', at: [20, 500], onSide: true } as const
  const { pages } = await textOf([{ text: 'Name\nTown', letters: [side], fields: [{ shown: 'Mira' }] }])
  expect(pages[0]?.replace(/ +/g, ' ')).toBe('Name Mira\nTown\nForm 17, to be sent by post')
})

type Drawn = NonNullable<MadePage['letters']>[number]

/**
 * A `maxChars` of 100 cuts none of the longer tables below: `pdfText` looks at the limit before it
 * reads a page, not within one.
 */
async function linesOf(letters: readonly Drawn[], size?: MadePage['size']): Promise<readonly string[]> {
  const pdf = pdfOf([{ letters, ...(size && { size }) }])
  const { pages } = await withChatFile(pdf, 'pdf', (path) => pdfText({ path, maxChars: 100 }))
  return pages[0]?.split('\n') ?? []
}

/** By how far each cell stands from the left. */
const row = (bottom: number, cells: Readonly<Record<number, string>>): readonly Drawn[] =>
  Object.entries(cells).map(([left, text]) => ({ text, at: [Number(left), bottom] }))

// About six points make one character: the column at 300 lies 250 points right of the first and
// starts after 42 characters. The last row holds nothing but that cell, and must keep those 42
// blanks.
test('each figure of a table stands under its heading, though cells before it are empty', async () => {
  const lines = await linesOf([
    ...row(700, { 50: 'Item', 200: 'Debit', 300: 'Credit', 400: 'Balance' }),
    ...row(680, { 50: 'Salary', 300: '2400.00', 400: '3450.00' }),
    ...row(660, { 50: 'Car insurance', 200: '412.35', 400: '3037.65' }),
    ...row(640, { 300: '2400.00' }),
  ])
  expect(lines).toEqual([
    'Item                     Debit            Credit          Balance',
    'Salary                                    2400.00         3450.00',
    'Car insurance            412.35                           3037.65',
    '                                          2400.00',
  ])
})

// The five lines of text stand at 700 down to 652, in steps of 12. So 640 is one step below the
// last of them, and 676 is level with the third. Either way the amount comes last, alone behind
// its blanks.
test.each([
  ['below', 640],
  ['beside', 676],
])('an amount keeps its column %s a text of several lines', async (_, bottom) => {
  const text = [0, 1, 2, 3, 4].flatMap((at) => row(700 - 12 * at, { 150: `Repairs ${at}` }))
  const date = bottom === 640 ? row(700, { 50: '01.05.' }) : []
  const lines = await linesOf([...date, ...text, ...row(bottom, { 400: '56.00' })])
  expect(lines.at(-1)).toMatch(/^ {30,}56\.00$/)
})

test('a raised digit joins no number, and the line goes on behind it', async () => {
  const note = (text: string, left: number, bottom: number) =>
    ({ text, at: [left, bottom], size: 6 }) as const
  const lines = await linesOf([
    ...row(700, { 50: 'Pay 500' }),
    note('1', 92, 704),
    ...row(700, { 102: 'EUR or 10' }),
    note('-3', 156, 704),
    ...row(680, { 50: 'at once' }),
    ...row(660, { 50: 'Now 19' }),
    { text: '99', at: [86, 662.5], size: 5 },
  ])
  expect(lines).toEqual(['Pay 500¹ EUR or 10⁻³', 'at once', 'Now 19⁹⁹'])
})

test('the rows of a table are whole, though its text is stored column by column', async () => {
  // An empty cell draws nothing but still takes its step of 15, so "950.00", third in its column,
  // stands at 610 like the rent it belongs to.
  const column = (left: number, top: number, cells: readonly string[]) =>
    cells.flatMap((text, at) => (text === '' ? [] : row(top - 15 * at, { [left]: text })))
  const lines = await linesOf([
    ...column(50, 640, ['Date', '01.03.', '04.03.', '05.03.', '31.03.']),
    ...column(110, 640, ['Text', 'Salary', 'Rent and heating, flat 12', 'Groceries', 'Interest']),
    ...column(300, 640, ['Debit', '', '950.00', '56.20']),
    ...column(380, 640, ['Credit', '2400.00', '', '', '0.12']),
    ...column(50, 100, Array(3).fill('Bank of Examples, Main Street')),
    ...column(300, 100, Array(3).fill('Open on weekdays from 9 to 17')),
  ])
  expect(lines.slice(0, 5)).toEqual([
    'Date      Text                            Debit        Credit',
    '01.03.    Salary                                       2400.00',
    '04.03.    Rent and heating, flat 12       950.00',
    '05.03.    Groceries                       56.20',
    '31.03.    Interest                                     0.12',
  ])
})

// Both columns have their rows at the same heights, so reading across would join two sentences on
// each line. All of the first column has to come before the other.
test('a letter in two columns is read column by column', async () => {
  const column = (left: number, name: string) =>
    Array.from({ length: 20 }, (_, at) => row(700 - 12 * at, { [left]: `The ${name} pays rent ${at + 10}` }))
  const letters = [...column(50, 'first'), ...column(320, 'other')].flat()
  expect(await linesOf(letters)).toEqual(letters.map(({ text }) => text))
})

test('a letter placed far away makes no endless blanks', async () => {
  // The page is made 2e7 wide because letters whose middle lies off the sheet are dropped. At six
  // points a character, the gap would be more than a million blanks.
  const far = [...row(700, { 50: 'Rent', 1e7: 'x' }), ...row(680, { 50: 'Tax', 400: '7' })]
  const text = (await linesOf(far, [2e7, 842])).join('\n')
  expect(text.replace(/ +/g, ' ')).toBe('Rent x\nTax 7')
  expect(text.length).toBeLessThan(200)
})

test('narrow columns far apart are read in lines, with raised notes and apart from what stands on its side', async () => {
  // The last row stands at 780 - 20 * 29 = 200, so the note at 204 is raised above that one alone.
  const lines = await linesOf([
    ...Array.from({ length: 30 }, (_, at) =>
      row(780 - 20 * at, { 60: '01.03.', 250: 'Rent due', 500: '500.00' }),
    ).flat(),
    { text: '1', at: [536, 204], size: 6 },
    { text: 'Form 17', at: [20, 300], onSide: true },
  ])
  const line = '01.03.                          Rent due                                 500.00'
  expect(lines).toEqual([...Array(29).fill(line), `${line}¹`, 'Form 17'])
})

test('a page that stands on its side is read as it runs', async () => {
  const letters = Array.from({ length: 20 }, (_, at) => ({
    text: `Rent ${at + 10}`,
    at: [60 + 20 * at, 50] as const,
    onSide: true,
  }))
  expect(await linesOf(letters)).toEqual(letters.map(({ text }) => text))
})

/**
 * The width of a letter's box: place 3 reaches from 15 to 20.
 */
const LETTER = 5
/** Each with its place in the line, counted in letters. */
const line = (...characters: readonly (readonly [text: string, place: number])[]): readonly Placed[] =>
  characters.map(([text, place]) => ({ text, box: [place * LETTER, 0, (place + 1) * LETTER, 10] }))

// The accent is stored behind the word, between blanks of its own, but shares the place of its
// letter. Those blanks have to go with it, while the gap at place 2 in the second case remains a
// blank. An accent that makes no letter with "k" stays as it is.
test.each([
  ['in the word', line(['U', 0], ['b', 1], [' ', 0], ['¨', 0], [' ', 0], ['e', 2], ['r', 3]), 'Über'],
  ['between two words', line(['U', 0], ['n', 1], [' ', 0], ['¨', 0], [' ', 0], ['a', 3], ['b', 4]), 'Ün ab'],
  ['over a letter without its dot', line(['´', 0], ['ı', 0]), 'í'],
  ['that no letter has', line(['¨', 0], ['k', 0]), '¨k'],
])('an accent %s finds its place', (_, characters, text) => {
  expect(
    withAccents(characters)
      .map((character) => character.text)
      .join(''),
  ).toBe(text)
})
