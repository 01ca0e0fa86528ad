/** The text of a Word file: its body with what Word keeps elsewhere, and a template's blocks. */
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { find } from '../../containers/long-text'
import { parseUntil } from '../../containers/parse-until'
import { ElementScan, firstInner } from '../../containers/xml-elements'
import { partText } from '../../containers/xml-text'
import type { ZipArchive } from '../../containers/zip'
import { MIB } from '../../containers/zip-format'
import { isWordFile } from '../package-parts'
import { withinFrame } from '../page-frame'
import { pageFrame } from './headers'
import { insertedPageText } from './inserted-page'
import { namedStyles } from './named-styles'
import { checkedPartText, openOfficePackage } from './office-container'
import { type RelatedParts, relatedParts } from './related-parts'
import { storyLines } from './story'
import { type NoteKind, Notes, noteTexts } from './story/notes'
import { readNumbering } from './story/read-numbering'
import type { Styles } from './story/styles'
import { tagPattern } from './story/tag-scan'

export const BUILDING_BLOCKS = Object.freeze({
  heading: 'TEMPLATE BUILDING BLOCKS',
  note: 'Template building blocks (word/glossary) read as paragraph text.',
})

/** As much as all parts of an Office file may come to. */
const INSERTED = Object.freeze({
  maxBytes: 64 * MIB,
  unread: '[NO EXTRACTABLE TEXT: inserted document unread]',
})
const CHANGES = Object.freeze({
  tags: tagPattern(['ins', 'del', 'moveFrom', 'moveTo']),
  note: 'The file has tracked changes, which nobody has accepted or rejected yet. It is read as if all were accepted.',
})
const GLOSSARY = 'word/glossary/document.xml'

/** `isInserted`: it stands in another file, and what stands in it in turn is left out. */
export async function wordBody(
  archive: ZipArchive,
  mainPart: string,
  deadline: number,
  isInserted = false,
): Promise<string> {
  const related = await relatedParts(archive, mainPart, deadline)
  // A part that the file lacks reads as empty text. The readers then find no tags, and the notes
  // and numbers come out empty without a special case.
  const textOf = async (kind: string) => {
    const part = related.ofKind(kind, `${kind}.xml`)
    return archive.has(part) ? await checkedPartText(archive, part, deadline) : ''
  }
  // Comes first, because the notes, the numbering and the body all look things up in the styles.
  const styles = await namedStyles(archive, related, deadline)
  const noteText = (xml: string) => storyLines(xml, { styles })
  const notesOf = async (kind: NoteKind) =>
    parseUntil(deadline, noteTexts(await textOf(`${kind}s`), kind, noteText))
  const numbering = await parseUntil(deadline, readNumbering(await textOf('numbering'), styles))
  // Notes and numbering carry running counts. Both are made anew on each call and serve one pass
  // over the body; a second pass with the same objects would go on counting. An inserted document
  // thus starts from its own first number.
  const notes = new Notes({ footnote: await notesOf('footnote'), endnote: await notesOf('endnote') })
  // Inserted files are opened one level deep only, so a document that contains itself comes to an
  // end.
  const inserted = isInserted ? undefined : await insertedTexts(archive, related, deadline)
  const xml = await checkedPartText(archive, mainPart, deadline)
  const body = await parseUntil(
    deadline,
    storyLines(xml, { styles, numbering, notes, ...(inserted && { inserted }) }),
  )
  return isInserted
    ? body
    : withinFrame(body, await pageFrame(archive, related, { body: xml, styles }, deadline))
}

/** By the id of their relationship. Word itself puts them in their places when it opens the file. */
async function insertedTexts(
  archive: ZipArchive,
  related: RelatedParts,
  deadline: number,
): Promise<ReadonlyMap<string, string>> {
  const texts = new Map<string, string>()
  // Shared by all inserted files. If the first takes 40 MiB, 24 are left; a second of 30 brings it
  // to -6 and is marked as unread, and so is every one behind it.
  let room = INSERTED.maxBytes
  for (const { id, part } of related.allOfKind('aFChunk')) {
    // Without an entry, unlike a part that is there but cannot be read, which gets the mark.
    if (!archive.has(part)) continue
    try {
      const { bytes, text } = await openInserted(await archive.read(part, room), part, deadline)
      room -= bytes
      // `text` is a function so that the costly reading starts only once the size is known to fit.
      texts.set(id, room < 0 ? INSERTED.unread : await text())
    } catch {
      // It must not cost the rest of the file.
      texts.set(id, INSERTED.unread)
    }
  }
  return texts
}

/** `bytes`: what is read of it. */
async function openInserted(content: Buffer, part: string, deadline: number) {
  // Anything that is not a Word file is read as a page and counts with its own length, whereas a
  // package counts with what was read out of it.
  if (!isWordFile(part)) {
    return { bytes: content.length, text: () => parseUntil(deadline, insertedPageText(content)) }
  }
  const { archive, mainPart, readBytes: bytes } = await openOfficePackage(content, 'docx', deadline)
  return { bytes, text: () => wordBody(archive, mainPart, deadline, true) }
}

/** None for a file without tracked changes. Its parts were checked when it was opened. */
export async function changesNote(
  archive: ZipArchive,
  mainPart: string,
  deadline: number,
): Promise<readonly string[]> {
  if (!archive.has(mainPart)) return []
  const xml = await partText(archive, mainPart)
  // The first such tag settles it, so the search goes no further.
  return (await parseUntil(deadline, find(xml, CHANGES.tags))) ? [CHANGES.note] : []
}

/** Empty when no block has text. */
export async function wordGlossaryText(archive: ZipArchive, deadline: number): Promise<string> {
  if (!archive.has(GLOSSARY)) return ''
  // The glossary is a document with relationships of its own, so its styles are found through
  // these and not through those of the body.
  const styles = await namedStyles(archive, await relatedParts(archive, GLOSSARY, deadline), deadline)
  return parseUntil(deadline, buildingBlocks(await partText(archive, GLOSSARY), styles))
}

function* buildingBlocks(xml: string, styles: Styles): Steps<string> {
  const blocks = new BoundedLines('\n\n')
  const scan = new ElementScan(xml, 'docPart', { withInner: true })
  for (let block = yield* scan.next(); block; block = yield* scan.next()) {
    const inner = block.inner ?? ''
    // Only the body of the block is read as text, which keeps its name and other properties out of
    // the lines.
    const lines = yield* storyLines((yield* firstInner(inner, 'docPartBody')) ?? '', { styles })
    // A block without text is dropped before its name is looked up. The name may be missing or
    // blank; both give "(unnamed)".
    if (lines) blocks.add(`[building block] ${(yield* blockName(inner)) || '(unnamed)'}\n${lines}`)
  }
  return blocks.text()
}

function* blockName(xml: string): Steps<string> {
  const scan = new ElementScan(xml, 'name')
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const name = tag.attributes.get('w:val')
    // The first name with a value wins, even a blank one; later "name" tags in the block are not
    // looked at.
    if (name !== undefined) return name.trim()
  }
  return ''
}
