/** The slides of an OpenDocument presentation, one block each, with their speaker notes. */
import type { Steps } from '../../../tasks/steps'
import { BoundedLines } from '../../containers/bounded-lines'
import { parseUntil } from '../../containers/parse-until'
import { xmlTokens } from '../../containers/xml-tokens'
import { ListNumbers } from './list-numbers'
import { isParagraph, TextCollector } from './text-collector'

/** A slide without text has its block too, so `hasText` tells whether any of them says something. */
type Presentation = { readonly lines: BoundedLines; readonly slides: number; readonly hasText: boolean }
/**
 * The flag says where the next paragraph goes. The notes are kept apart because they may stand in
 * the middle of a slide but are written below it.
 */
type OpenSlide = { readonly body: BoundedLines; readonly notes: BoundedLines; inNotes: boolean }

export function presentation(content: string, deadline: number): Promise<Presentation> {
  return parseUntil(deadline, readSlides(content))
}

function* readSlides(content: string): Steps<Presentation> {
  const lines = new BoundedLines('\n\n')
  const collector = new TextCollector()
  const numbers = new ListNumbers()
  let number = ''
  let slides = 0
  let hasText = false
  let slide: OpenSlide | undefined
  // The name of the last style that began; the properties that hide a page are a child without a
  // name of their own.
  let style = ''
  const hiddenStyles = new Set<string>()
  for (const token of xmlTokens(content)) {
    collector.meet(token)
    numbers.meet(token)
    const ends = token.close || token.self
    if (token.name === 'style:style') style = token.attrs.get('style:name') ?? ''
    else if (token.name === 'style:drawing-page-properties') {
      if (token.attrs.get('presentation:visibility') === 'hidden') hiddenStyles.add(style)
    } else if (token.name === 'draw:page') {
      const isHidden = hiddenStyles.has(token.attrs.get('draw:style-name') ?? '')
      if (!token.close) slide = openSlide(`${++slides}${isHidden ? ', hidden' : ''}`)
      if (slide && ends) {
        lines.add(blockOf(slide))
        // The heading counts as one, so a body needs more than one entry to have text.
        hasText ||= slide.body.count > 1 || slide.notes.count > 0
        slide = undefined
      }
    } else if (slide && token.name === 'presentation:notes') {
      slide.inNotes = !ends
    } else if (slide) {
      // The number is asked for once, when the paragraph begins, because next() counts up and
      // hands an item's number to its first paragraph alone. It is kept until the closing tag,
      // when the text is complete.
      if (isParagraph(token) && !token.close) number = numbers.next(token)
      collector.add(token)
      const text = ends && isParagraph(token) ? (yield* collector.take()).trim() : ''
      // A number without text gives no line. Comments are taken only when there is no text, so a
      // waiting one is left for a later token.
      const paragraph = (text && number ? `${number} ${text}` : text) || collector.comments.take()
      const paragraphs = slide.inNotes ? slide.notes : slide.body
      if (paragraph) paragraphs.add(paragraph)
    }
    // Lets parseUntil step in after a token, so that the deadline can end a long parse.
    yield
  }
  return { lines, slides, hasText }
}

function openSlide(number: string): OpenSlide {
  const body = new BoundedLines()
  body.add(`[slide ${number}]`)
  return { body, notes: new BoundedLines(), inNotes: false }
}

function blockOf({ body, notes }: OpenSlide): string {
  return notes.count > 0 ? `${body.text()}\n[notes]\n${notes.text()}` : body.text()
}
