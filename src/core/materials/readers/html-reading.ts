/** An attached HTML file: the text of the whole page, followed by what its pictures say. */
import { type MaterialReading, withLimitations } from '../material-reading'
import type { HtmlPictureReading } from './html-pictures'

const TEXT_ONLY_NOTE =
  'HTML read as the text of the whole page: tags, scripts, styles and images are not interpreted.'
const WITH_PICTURES_NOTE =
  'HTML read as the text of the whole page: tags, scripts and styles are not interpreted; its pictures are listed after the text.'

/** `pageText`: in pieces. */
export function htmlReading(
  pageText: readonly string[],
  { sections, pictures, notes, partial = false }: HtmlPictureReading,
  textNotes: readonly string[],
): MaterialReading {
  // References that all failed leave both lists empty: the page then counts as text only, though
  // `notes` still tells of them.
  const hasPictures = pictures.length > 0 || sections.length > 0
  const limitations = [hasPictures ? WITH_PICTURES_NOTE : TEXT_ONLY_NOTE, ...textNotes, ...notes]
  const [first = '', ...others] = pageText
  // A blank line parts each section from what precedes it; with no page text the first section
  // opens the text itself.
  const added = sections
    .map((section, at) => (first === '' && at === 0 ? section : `\n\n${section}`))
    .join('')
  // With neither text nor sections the text stays empty, and the notes stand in `limitations`
  // alone.
  const ending = first === '' && added === '' ? '' : withLimitations(added, limitations)
  // Text in several pieces stays in pieces, and the ending becomes the last of them.
  return {
    ...(others.length === 0 ? { text: first + ending } : { text: first, further: [...others, ending] }),
    tool: hasPictures ? 'html-text+pictures' : 'html-text',
    limitations,
    ...(partial && { partial }),
    ...(pictures.length > 0 && { pictures }),
  }
}
