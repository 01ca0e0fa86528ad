/**
 * What TeX means by the numbers of its letters. Where a page draws them as pictures, as old ones do, nothing else tells.
 * Up to "z" nearly all are numbered as everywhere, and so are the accented letters of Western Europe.
 */
const CENTRAL_EUROPEAN = 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'
const JOINED = ['ff', 'fi', 'fl', 'ffi', 'ffl']

const LETTERS: ReadonlyMap<number, string> = new Map([
  // Its older and its newer fonts have them in different places.
  ...JOINED.map((letters, at) => [0x0b + at, letters] as const),
  ...JOINED.map((letters, at) => [0x1b + at, letters] as const),
  ...[...CENTRAL_EUROPEAN].map((letter, at) => [0x80 + at, letter] as const),
  ...([
    [0x10, '“'],
    [0x11, '”'],
    [0x15, '–'],
    [0x16, '—'],
    [0xd7, 'Œ'],
    [0xf7, 'œ'],
    [0xff, 'ß'],
  ] as const),
])

export function typesetLetter(number: number): string {
  return LETTERS.get(number) ?? String.fromCodePoint(number)
}
