/** All the visible text of a document, with no choice of what matters: for files that the user attaches. */
import { decodeEntities } from './entities'
import { scanTags } from './tag-scanner'
import { BLOCK_TAGS, separatorOf, tidyText } from './tidy-text'

const LINE_TAGS: ReadonlySet<string> = new Set([...BLOCK_TAGS, 'nav', 'title', 'caption'])

export function wholePageText(html: string): string {
  const pieces: string[] = []
  let templates = 0
  scanTags(
    html,
    (tag) => {
      if (tag.name !== 'template') {
        if (templates === 0) pieces.push(separatorOf(tag, LINE_TAGS))
      } else if (tag.closing) templates = Math.max(0, templates - 1)
      else if (!tag.selfClosing) templates += 1
    },
    (from, to) => {
      if (templates === 0) pieces.push(decodeEntities(html.slice(from, to)))
    },
  )
  return tidyText(pieces.join(''))
}
