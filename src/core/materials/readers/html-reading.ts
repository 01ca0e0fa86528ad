/** An attached HTML file: the text of the whole page, followed by what its pictures say. */
import { wholePageTextSteps } from '../../html/whole-page-text'
import { runInSlices } from '../../tasks/steps'
import { type MaterialReading, withLimitations } from '../material-reading'
import type { HtmlPictureReading } from './html-pictures'

const TEXT_ONLY_NOTE =
  'HTML read as the text of the whole page: tags, scripts, styles and images are not interpreted.'
const WITH_PICTURES_NOTE =
  'HTML read as the text of the whole page: tags, scripts and styles are not interpreted; its pictures are listed after the text.'

export async function htmlReading(
  html: string,
  { sections, pictures, notes }: HtmlPictureReading,
  textNotes: readonly string[] = [],
): Promise<MaterialReading> {
  const pageText = (await runInSlices(wholePageTextSteps(html))).trim()
  const hasPictures = pictures.length > 0 || sections.length > 0
  const limitations = [hasPictures ? WITH_PICTURES_NOTE : TEXT_ONLY_NOTE, ...textNotes, ...notes]
  const body = [pageText, ...sections].filter((part) => part !== '').join('\n\n')
  return {
    text: body === '' ? '' : withLimitations(body, limitations),
    tool: hasPictures ? 'html-text+pictures' : 'html-text',
    limitations,
    ...(pictures.length > 0 && { pictures }),
  }
}
