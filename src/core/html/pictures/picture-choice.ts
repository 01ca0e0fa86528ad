/** Which pictures stand for what a page is about, and not for its site. */
import { parseUrl } from '../../../shared/basics/parse-url'
import { PAGE_IMAGES_MAX, PLACEHOLDER_BASE } from './picture-addresses'
import {
  beginAlike,
  decodeSegment,
  fileStem,
  fileWords,
  letterName,
  sharesWord,
  withoutCredit,
  wordList,
  wordsOf,
} from './words'

export type ArticlePicture = { readonly address: string; readonly alt: string }

export type PictureClues = {
  /** The pictures that the page offers to those who share it. */
  readonly share: string | null
  readonly shareAlt: string
  readonly card: string | null
  readonly pictures: readonly ArticlePicture[]
  /** Titles and heading. */
  readonly subject: string
  /** The site's own name, which ties no picture to the subject. */
  readonly site: string
}

/** From this length on, two file names that begin alike are taken for variants of one picture. */
export const SAME_NAME_LETTERS = 8

const STAND_IN = wordList('logo logos brand branding default placeholder fallback')
const GENERIC =
  wordList(`default share sharing shared social facebook twitter preview placeholder fallback brand
  branding image images img card banner thumbnail logo logos icon`)

/** The share pictures first, then the article's pictures that name its subject; each picture once. */
export function pagePictures({ share, shareAlt, card, pictures, subject, site }: PictureClues): string[] {
  const taken: string[] = []
  const take = (address: string) => {
    if (!taken.some((other) => other === address || samePicture(other, address))) taken.push(address)
  }
  if (share !== null && !siteSharePicture(share, shareAlt)) take(share)
  if (card !== null && !siteSharePicture(card, '')) take(card)

  const subjectWords = wordsOf(subject, true)
  for (const word of wordsOf(site, true)) subjectWords.delete(word)
  for (const { address, alt } of pictures) {
    if (taken.length >= PAGE_IMAGES_MAX) break
    const words = wordsOf(`${withoutCredit(alt)} ${fileStem(address)}`, true)
    if (sharesWord(words, subjectWords) && !standInPicture(address, alt)) take(address)
  }
  return taken
}

export function samePicture(address: string, other: string): boolean {
  return beginAlike(letterName(address), letterName(other), SAME_NAME_LETTERS)
}

/** A logo or a placeholder, by its description, its file name or the name of a folder. */
export function standInPicture(address: string, alt: string): boolean {
  const namesStandIn = (words: Iterable<string>) => [...words].some((word) => STAND_IN.has(word))
  if (wordsOf(alt, false).has('logo') || namesStandIn(fileWords(address))) return true
  const folders = parseUrl(address, PLACEHOLDER_BASE)?.pathname.split('/').slice(0, -1) ?? []
  // A folder called just "default" holds all the pictures of many sites.
  return folders.some((folder) => {
    const words = wordsOf(decodeSegment(folder), false)
    return words.size >= 2 && namesStandIn(words)
  })
}

/** A share picture that a site gives to every page. */
export function siteSharePicture(address: string, alt: string): boolean {
  const words = fileWords(address)
  return standInPicture(address, alt) || (words.length > 0 && words.every((word) => GENERIC.has(word)))
}
