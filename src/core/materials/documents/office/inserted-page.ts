/** A web page as programs write it that leave the rest to Word: by itself, or in a mail. A Word file may hold one whole. */
import { decodeTextSteps, detectCharset } from '../../../html/charset'
import { wholePageTextSteps } from '../../../html/whole-page-text'
import type { Steps } from '../../../tasks/steps'
import { savedPages } from '../mail/saved-pages'

export function* insertedPageText(bytes: Buffer): Steps<string> {
  const texts: string[] = []
  for (const { contentType, bytes: page } of savedPages(bytes)) {
    const html = yield* decodeTextSteps(page, detectCharset(contentType, page))
    texts.push((yield* wholePageTextSteps(html)).trim())
  }
  return texts.join('\n\n')
}
