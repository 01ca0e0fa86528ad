import { expect, test } from 'vitest'
import { pdfOf } from '../../../../../../../test/support/materials/pdf-maker'
import { sampleFile } from '../../../../../../../test/support/materials/sample-files'
import { withChatFile } from '../../../extraction-file'
import type { Placed } from '../../../filled-form'
import { withAccents } from './accents'
import { pdfText } from './text'

test('an accent that is drawn over a letter is a part of it, and one beside it is not', async () => {
  const moved = String.raw`(f\310) 333 (ur it\302s \304/home)`
  const { pages } = await withChatFile(pdfOf([{ moved }]), 'pdf', (path) => pdfText({ path, maxChars: 100 }))
  expect(pages).toEqual(['für it´s ˜/home'])
})

test('letters and brackets keep their order where the text runs to the left', async () => {
  const { pages } = await pdfText({ path: sampleFile('right-to-left.pdf'), maxChars: 100 })
  expect(pages).toEqual(['ولا يدفع ۱۳۸۷\nליום 10 (עשר)'])
})

test('letters that are only drawn are read when their numbers make words', async () => {
  const pdf = pdfOf([{ glyphs: 'The rent is \x1cxed' }, { glyphs: '7KHUHQWLVIL[HG' }])
  const { pages } = await withChatFile(pdf, 'pdf', (path) => pdfText({ path, maxChars: 100 }))
  expect(pages).toEqual(['The rent is fixed', ''])
})

test('narrow columns far apart are read in lines, with raised notes and apart from what stands on its side', async () => {
  const row = (bottom: number) =>
    Object.entries({ 60: '01.03.', 250: 'Rent due', 500: '500.00' }).map(
      ([left, text]) => ({ text, at: [Number(left), bottom] }) as const,
    )
  const letters = [
    ...Array.from({ length: 30 }, (_, at) => row(780 - 20 * at)).flat(),
    { text: '1', at: [536, 204] as const, size: 6 },
    { text: 'Form 17', at: [20, 300] as const, onSide: true },
  ]
  const { pages } = await withChatFile(pdfOf([{ letters }]), 'pdf', (path) =>
    pdfText({ path, maxChars: 100 }),
  )
  const line = '01.03.\tRent due\t500.00'
  expect(pages[0]?.split('\n')).toEqual([...Array(29).fill(line), `${line}¹`, 'Form 17'])
})

test('a page that stands on its side is read as it runs', async () => {
  const letters = Array.from({ length: 20 }, (_, at) => ({
    text: `Rent ${at + 10}`,
    at: [60 + 20 * at, 50] as const,
    onSide: true,
  }))
  const { pages } = await withChatFile(pdfOf([{ letters }]), 'pdf', (path) =>
    pdfText({ path, maxChars: 100 }),
  )
  expect(pages[0]?.split('\n')).toEqual(letters.map(({ text }) => text))
})

const LETTER = 5
/** Each with its place in the line, counted in letters. */
const line = (...characters: readonly (readonly [text: string, place: number])[]): readonly Placed[] =>
  characters.map(([text, place]) => ({ text, box: [place * LETTER, 0, (place + 1) * LETTER, 10] }))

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
