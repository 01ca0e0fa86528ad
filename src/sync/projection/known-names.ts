/// <reference lib="es2024.string" />
/** The names of a question's attached files, in every spelling in which its texts may hold them. */
import { isRecord } from '../../shared/basics/is-record'
import type { Language } from '../../shared/question/vocabulary'
import {
  isSmallerNumber,
  languageOf,
  listIn,
  materialNumber,
  memberOf,
  PLACEHOLDER_SHAPE,
} from './placeholders'

/** `left` and `right`: the name has a word character at that end, so it does not count inside a longer word. */
export type KnownName = { readonly n: string; readonly left: boolean; readonly right: boolean }

/** By spelling. */
type Names = ReadonlyMap<string, KnownName>

export type NameScope = { readonly names: Names; readonly language: Language }

/** `outer` holds every name of the view; each of `versions` only those of that version's snapshot. */
type ViewNames = { readonly outer: NameScope; readonly versions: readonly NameScope[] }

/** A shorter name would be found in ordinary words. */
export const MIN_CODE_POINTS = 4
const WHITE_SPACE = /\p{White_Space}/u

export function knownNames(view: object): ViewNames {
  const snapshot = memberOf(view, 'snapshot')
  const names = namesOf(listIn(view, 'materials'), listIn(snapshot, 'materials'))
  const versions = listIn(view, 'versions')
    .map((version) => memberOf(version, 'snapshot'))
    .map((own) => ({ names: namesOf(listIn(own, 'materials')), language: languageOf(own) }))
  for (const version of versions) {
    for (const [form, name] of version.names) if (!names.has(form)) names.set(form, name)
  }
  return { outer: { names, language: languageOf(snapshot) }, versions }
}

export function wellFormedNames(names: Names): Names {
  const mended = new Map<string, KnownName>()
  for (const [form, name] of names) keepSmaller(mended, form.toWellFormed(), name)
  return mended
}

export function isWordCharacter(character: string | undefined): boolean {
  return character !== undefined && /\w/.test(character)
}

function namesOf(...lists: (readonly unknown[])[]): Map<string, KnownName> {
  const names = new Map<string, KnownName>()
  for (const list of lists) {
    list.forEach((item, index) => {
      if (!isRecord(item)) return
      for (const name of [item.title, item.fileName]) addName(names, name, materialNumber(item, index))
    })
  }
  return names
}

function addName(names: Map<string, KnownName>, given: unknown, n: string): void {
  if (typeof given !== 'string') return
  const asWritten = trimmed(given)
  const composed = asWritten.normalize('NFC')
  if ([...composed].length < MIN_CODE_POINTS || PLACEHOLDER_SHAPE.test(composed)) return
  const name = { n, left: isWordCharacter(composed.at(0)), right: isWordCharacter(composed.at(-1)) }
  // The program that names a screenshot puts a narrow blank before "PM", and who writes of it an ordinary one.
  const plainlySpaced = composed.replace(/\p{White_Space}+/gu, ' ')
  for (const form of [composed, asWritten.normalize('NFD'), asWritten, plainlySpaced])
    keepSmaller(names, form, name)
}

function keepSmaller(names: Map<string, KnownName>, form: string, name: KnownName): void {
  const known = names.get(form)
  if (known === undefined || isSmallerNumber(name.n, known.n)) names.set(form, name)
}

/** By Unicode's White_Space, as the phone does it; the built-in differs in U+0085 and U+FEFF. */
function trimmed(text: string): string {
  let start = 0
  let end = text.length
  while (start < end && WHITE_SPACE.test(text.charAt(start))) start++
  while (end > start && WHITE_SPACE.test(text.charAt(end - 1))) end--
  return text.slice(start, end)
}
