/**
 * What TeX means by the numbers of its letters. Where a page draws them as pictures, as old ones do, nothing else tells.
 * Up to "z" nearly all are numbered as everywhere, and so are the accented letters of Western Europe.
 */
const JOINED = ['ff', 'fi', 'fl', 'ffi', 'ffl']
const CENTRAL_EUROPEAN = 'ĂĄĆČĎĚĘĞĹĽŁŃŇŊŐŔŘŚŠŞŤŢŰŮŸŹŽŻĲİđ§ăąćčďěęğĺľłńňŋőŕřśšşťţűůÿźžżĳ¡¿£'

const LETTERS: ReadonlyMap<string, string> = new Map([
  // Its older fonts have them in one place, its newer ones in another.
  ...numbered(0x0b, JOINED),
  ...numbered(0x1b, JOINED),
  ...numbered(0x10, '“”'),
  ...numbered(0x15, '–—'),
  ...numbered(0x80, CENTRAL_EUROPEAN),
  ...numbered(0xd7, 'Œ'),
  ...numbered(0xf7, 'œ'),
  ...numbered(0xff, 'ß'),
])

function numbered(
  first: number,
  letters: Iterable<string>,
): (readonly [character: string, letter: string])[] {
  return [...letters].map((letter, at) => [String.fromCharCode(first + at), letter])
}

/** `character`: the one that has the letter's number. */
export function typesetLetter(character: string): string {
  return LETTERS.get(character) ?? character
}
