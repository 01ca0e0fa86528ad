/** The headers and footers of a Word file. */
import type { Steps } from '../../../tasks/steps'
import { parseUntil } from '../../containers/parse-until'
import type { ZipArchive } from '../../containers/zip'
import type { PageFrame } from '../page-frame'
import { namedStyles } from './named-styles'
import { checkedPartText } from './office-container'
import { type RelatedParts, relatedParts } from './related-parts'
import { storyLines } from './story'
import type { Styles } from './story/styles'
import { attributeOf, isOn, TagScan, tagPattern } from './story/tag-scan'

const REFERENCES = { header: 'headerReference', footer: 'footerReference' } as const
const TAGS = tagPattern([...Object.values(REFERENCES), 'titlePg'])
/** In the settings of the file. */
const EVEN_PAGES_DIFFER = tagPattern(['evenAndOddHeaders'])

/** `pages`: "default", "first" or "even". */
type Reference = { readonly kind: keyof typeof REFERENCES; readonly pages: string; readonly id: string }

/** `body`: the main part of the file. */
export async function pageFrame(
  archive: ZipArchive,
  related: RelatedParts,
  { body, styles }: { readonly body: string; readonly styles: Styles },
  deadline: number,
): Promise<PageFrame> {
  const settingsPart = related.ofKind('settings', 'settings.xml')
  const settings = archive.has(settingsPart) ? await checkedPartText(archive, settingsPart, deadline) : ''
  const frame = { header: new Set<string>(), footer: new Set<string>() }
  const read = new Set<string>()
  for (const { kind, id } of await parseUntil(deadline, shownReferences(body, settings))) {
    const part = related.byId(id)
    if (part === undefined || !archive.has(part) || read.has(part)) continue
    read.add(part)
    const xml = await checkedPartText(archive, part, deadline)
    const text = await parseUntil(deadline, storyLines(xml, { styles }))
    frame[kind].add(text)
  }
  return frame
}

/** The same where another program reads the body. */
export async function frameOf(archive: ZipArchive, mainPart: string, deadline: number): Promise<PageFrame> {
  if (!archive.has(mainPart)) return { header: new Set(), footer: new Set() }
  const related = await relatedParts(archive, mainPart, deadline)
  const styles = await namedStyles(archive, related, deadline)
  const body = await checkedPartText(archive, mainPart, deadline)
  return await pageFrame(archive, related, { body, styles }, deadline)
}

/** Word keeps what the first or the even pages once had of their own, and shows it only where that is turned on. */
function* shownReferences(body: string, settings: string): Steps<readonly Reference[]> {
  const references = new Map<string, Reference>()
  const shown = new Set(['default'])
  const tags = new TagScan(body, TAGS)
  for (let tag = yield* tags.next(); tag; tag = yield* tags.next()) {
    if (tag.step < 0) continue
    if (tag.local === 'titlePg') {
      if (isOn(attributeOf(tag, 'val'))) shown.add('first')
      continue
    }
    const kind = tag.local === REFERENCES.header ? 'header' : 'footer'
    const id = attributeOf(tag, 'id')
    if (id !== undefined) references.set(id, { kind, pages: attributeOf(tag, 'type') ?? 'default', id })
  }
  const evenPages = yield* new TagScan(settings, EVEN_PAGES_DIFFER).next()
  if (evenPages && isOn(attributeOf(evenPages, 'val'))) shown.add('even')
  return [...references.values()].filter(({ pages }) => shown.has(pages))
}
