/** The named styles of a Word file, which are read once for all of its texts. */
import type { Steps } from '../../../tasks/steps'
import { parseUntil } from '../../containers/parse-until'
import type { ZipArchive } from '../../containers/zip'
import { checkedPartText } from './office-container'
import type { RelatedParts } from './related-parts'
import { levelNumber } from './story/read-numbering'
import { LOOK_TAGS, readLook } from './story/run-look'
import { type Style, Styles } from './story/styles'
import { attributeOf, TagScan, tagPattern } from './story/tag-scan'

const STYLE_TAGS = tagPattern(['style', 'basedOn', 'numId', 'ilvl', ...LOOK_TAGS])

export async function namedStyles(
  archive: ZipArchive,
  related: RelatedParts,
  deadline: number,
): Promise<Styles> {
  const part = related.ofKind('styles', 'styles.xml')
  const xml = archive.has(part) ? await checkedPartText(archive, part, deadline) : ''
  return parseUntil(deadline, readStyles(xml))
}

/** `xml`: that part of the package, empty when it has none. */
export function* readStyles(xml: string): Steps<Styles> {
  const styles = new Map<string, Style>()
  let style: Style = { id: '', look: {} }
  const tags = new TagScan(xml, STYLE_TAGS)
  for (let tag = yield* tags.next(); tag; tag = yield* tags.next()) {
    if (tag.step < 0) continue
    const value = attributeOf(tag, 'val') ?? ''
    if (tag.local === 'style') {
      style = { id: attributeOf(tag, 'styleId') ?? '', look: {} }
      styles.set(style.id, style)
    } else if (tag.local === 'basedOn') style.basedOn = value
    else if (tag.local === 'numId') style.list = value
    else if (tag.local === 'ilvl') style.level = levelNumber(value)
    else readLook(style.look, tag)
  }
  return new Styles(styles)
}
