/** The footnotes and endnotes of a Word file, which stand in parts of their own. */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan } from '../../../containers/xml-elements'
import { numeral } from './numerals'

export type NoteKind = 'footnote' | 'endnote'
export type NoteTexts = Readonly<Record<NoteKind, ReadonlyMap<string, string>>>

/** As Word counts them by default, so that "footnote 3" and "note iv" can be found. */
const FORMATS = Object.freeze({ footnote: 'decimal', endnote: 'lowerRoman' })

export class Notes {
  private readonly counts = { footnote: 0, endnote: 0 }

  constructor(private readonly texts: NoteTexts) {}

  /**
   * The sign for the next reference, and the line that says what stands there, if anything does. `marked`: a sign of the author's own
   * follows, and the note is not counted.
   */
  next(kind: NoteKind, id: string, marked: boolean): { readonly sign: string; readonly line?: string } {
    const name = marked ? '*' : numeral(++this.counts[kind], FORMATS[kind])
    const sign = `[^${name}]`
    const text = this.texts[kind].get(id)
    return text ? { sign, line: `${sign}: ${text}` } : { sign }
  }
}

/** The texts by their id. `textOf` makes one line of the paragraphs of a note. */
export function* noteTexts(
  xml: string,
  kind: NoteKind,
  textOf: (xml: string) => Steps<string>,
): Steps<Map<string, string>> {
  const texts = new Map<string, string>()
  const scan = new ElementScan(xml, kind, { withInner: true })
  for (let note = yield* scan.next(); note; note = yield* scan.next()) {
    const id = note.attributes.get(`${note.prefix && `${note.prefix}:`}id`)
    if (id !== undefined) texts.set(id, (yield* textOf(note.inner ?? '')).replaceAll('\n', ' '))
  }
  return texts
}
