/** The text of a Word file: its body with the numbers and notes that Word keeps elsewhere, and a template's blocks. */
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { parseUntil } from '../../containers/parse-until'
import { ElementScan, firstInner } from '../../containers/xml-elements'
import { partText } from '../../containers/xml-text'
import type { ZipArchive } from '../../containers/zip'
import { insertedPageText } from './inserted-page'
import { checkedPartText, openOfficePackage } from './office-container'
import { type RelatedParts, relatedParts } from './related-parts'
import { storyLines } from './story'
import { type NoteKind, Notes, noteTexts } from './story/notes'
import { readNumbering } from './story/read-numbering'

export const BUILDING_BLOCKS = Object.freeze({
  heading: 'TEMPLATE BUILDING BLOCKS',
  note: 'Template building blocks (word/glossary) read as paragraph text.',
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
  const textOf = async (kind: string) => {
    const part = related.ofKind(kind, `${kind}.xml`)
    return archive.has(part) ? await checkedPartText(archive, part, deadline) : ''
  }
  const notesOf = async (kind: NoteKind) =>
    parseUntil(deadline, noteTexts(await textOf(`${kind}s`), kind, storyLines))
  const numbering = await parseUntil(
    deadline,
    readNumbering(await textOf('numbering'), await textOf('styles')),
  )
  const notes = new Notes({ footnote: await notesOf('footnote'), endnote: await notesOf('endnote') })
  const inserted = isInserted ? undefined : await insertedTexts(archive, related, deadline)
  const body = await checkedPartText(archive, mainPart, deadline)
  return parseUntil(deadline, storyLines(body, { numbering, notes, ...(inserted && { inserted }) }))
}

/** By the id of their relationship. Word itself puts them in their places when it opens the file. */
async function insertedTexts(
  archive: ZipArchive,
  related: RelatedParts,
  deadline: number,
): Promise<ReadonlyMap<string, string>> {
  const texts = new Map<string, string>()
  for (const { id, part } of related.allOfKind('aFChunk')) {
    // One that cannot be read must not cost the rest of the file.
    if (archive.has(part)) texts.set(id, await insertedText(archive, part, deadline).catch(() => ''))
  }
  return texts
}

async function insertedText(archive: ZipArchive, part: string, deadline: number): Promise<string> {
  const bytes = await archive.read(part)
  if (/\.(?:x?html?|mht(?:ml)?)$/i.test(part)) return await parseUntil(deadline, insertedPageText(bytes))
  const inner = await openOfficePackage(bytes, 'docx', deadline)
  return await wordBody(inner.archive, inner.mainPart, deadline, true)
}

/** Empty when no block has text. */
export async function wordGlossaryText(archive: ZipArchive, deadline: number): Promise<string> {
  if (!archive.has(GLOSSARY)) return ''
  return parseUntil(deadline, buildingBlocks(await partText(archive, GLOSSARY)))
}

function* buildingBlocks(xml: string): Steps<string> {
  const blocks = new BoundedLines('\n\n')
  const scan = new ElementScan(xml, 'docPart', { withInner: true })
  for (let block = yield* scan.next(); block; block = yield* scan.next()) {
    const inner = block.inner ?? ''
    const lines = yield* storyLines((yield* firstInner(inner, 'docPartBody')) ?? '')
    if (lines) blocks.add(`[building block] ${(yield* blockName(inner)) || '(unnamed)'}\n${lines}`)
  }
  return blocks.text()
}

function* blockName(xml: string): Steps<string> {
  const scan = new ElementScan(xml, 'name')
  for (let tag = yield* scan.next(); tag; tag = yield* scan.next()) {
    const name = tag.attributes.get('w:val')
    if (name !== undefined) return name.trim()
  }
  return ''
}
