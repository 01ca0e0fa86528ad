/** The named styles of a Word file, which are read once for all of its texts. */
import { parseUntil } from '../../containers/parse-until'
import type { ZipArchive } from '../../containers/zip'
import { checkedPartText } from './office-container'
import type { RelatedParts } from './related-parts'
import { readStyles } from './story/read-numbering'
import type { Styles } from './story/styles'

export async function namedStyles(
  archive: ZipArchive,
  related: RelatedParts,
  deadline: number,
): Promise<Styles> {
  const part = related.ofKind('styles', 'styles.xml')
  const xml = archive.has(part) ? await checkedPartText(archive, part, deadline) : ''
  return parseUntil(deadline, readStyles(xml))
}
