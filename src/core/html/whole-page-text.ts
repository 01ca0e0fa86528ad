/** All the visible text of a document, with no choice of what matters: for files that the user attaches. */
import { runSteps, type Steps } from '../tasks/steps'
import { decodeEntitySteps } from './entities'
import { markupTokens } from './tag-scanner'
import { BLOCK_TAGS, separatorOf, tidyTextSteps } from './tidy-text'

const LINE_TAGS: ReadonlySet<string> = new Set([...BLOCK_TAGS, 'nav', 'title', 'caption'])
const CHARS_PER_STEP = 65_536

export function wholePageText(html: string): string {
  return runSteps(wholePageTextSteps(html))
}

export function* wholePageTextSteps(html: string): Steps<string> {
  // Pieces are joined into parts on the way, so that no single join has millions to do.
  const parts: string[] = []
  const pieces: string[] = []
  let templates = 0
  let nextPause = CHARS_PER_STEP
  for (const token of markupTokens(html)) {
    if (typeof token === 'number') {
      if (token < nextPause) continue
      nextPause = token + CHARS_PER_STEP
      parts.push(pieces.splice(0).join(''))
      yield
    } else if ('from' in token) {
      if (templates === 0) pieces.push(yield* decodeEntitySteps(html.slice(token.from, token.to)))
    } else if (token.name !== 'template') {
      if (templates === 0) pieces.push(separatorOf(token, LINE_TAGS))
    } else if (token.closing) templates = Math.max(0, templates - 1)
    else if (!token.selfClosing) templates += 1
  }
  return yield* tidyTextSteps([...parts, ...pieces].join(''))
}
