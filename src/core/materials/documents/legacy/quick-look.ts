/** Reads the folder in which Quick Look leaves its preview of a document: a page, or a page for each sheet. */
import { lstat, mkdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { decodeEntities } from '../../../html/entities'
import { wholePageTextSteps } from '../../../html/whole-page-text'
import { parseUntil } from '../../containers/parse-until'
import { assertBefore } from '../../deadline'
import type { SystemPreviews } from '../../tools/picture-tools'
import { joinedSheets } from '../sheets/sheet-names'

const PREVIEW_PAGE = 'Preview.html'
const ATTACHMENT = /^Attachment\d{1,4}\.(?:html|pdf)$/
const PREVIEW_FILE_BYTES = 16 * 1024 * 1024

const TAB_FORMS = [
  /<div class="TabHeader">(?<name>[^<]{0,300})<\/div>\s*<a href="(?<file>Attachment\d{1,4}\.html)"/g,
  /SelectSheet\(\d{1,4},\s*'(?<file>Attachment\d{1,4}\.html)'\)[^>]{0,400}?title="(?<name>[^"]{0,300})"/g,
]

type PreviewSection = {
  /** The sheet's; null in a preview without tabs. */
  readonly name: string | null
  readonly html: string
  /** The names of the PDF files that the page embeds. */
  readonly pdfs: readonly string[]
}

type QuickLookPreview = { readonly directory: string; readonly sections: readonly PreviewSection[] }

/** Has the preview made in a folder beside the file. Null when the system makes none. */
export async function quickLookSections(
  previews: SystemPreviews,
  path: string,
  deadline: number,
): Promise<QuickLookPreview | null> {
  const folder = join(dirname(path), 'quicklook')
  await mkdir(folder, { mode: 0o700 })
  const directory = await previews.quickLookPreview(path, folder, deadline)
  const page = directory === null ? null : await previewFile(directory, PREVIEW_PAGE)
  if (directory === null || page === null) return null

  const whole = sectionOf(null, page)
  const sheets: PreviewSection[] = []
  for (const { name, file } of sheetTabs(whole.html)) {
    assertBefore(deadline)
    sheets.push(sectionOf(name, await previewFile(directory, file)))
  }
  return { directory, sections: sheets.length > 0 ? sheets : [whole] }
}

export async function quickLookText(sections: readonly PreviewSection[], deadline: number) {
  const sheets: { name: string | null; text: string }[] = []
  for (const { name, html } of sections) {
    // The title is the preview's own, and no part of the document.
    const untitled = html.replace(/<title>[^<]{0,300}<\/title>/gi, '')
    sheets.push({ name, text: (await parseUntil(deadline, wholePageTextSteps(untitled))).trim() })
  }
  return joinedSheets(sheets)
}

export async function quickLookPdf(directory: string, name: string): Promise<Buffer | null> {
  return name.endsWith('.pdf') ? await previewFile(directory, name) : null
}

/** The preview was made from the user's file, so nothing in it may lead to another file or fill the memory. */
async function previewFile(directory: string, name: string): Promise<Buffer | null> {
  if (name !== PREVIEW_PAGE && !ATTACHMENT.test(name)) return null
  const path = join(directory, name)
  try {
    const status = await lstat(path)
    return status.isFile() && status.size <= PREVIEW_FILE_BYTES ? await readFile(path) : null
  } catch {
    // A page may name a file that was never written.
    return null
  }
}

function sectionOf(name: string | null, page: Buffer | null): PreviewSection {
  const html = page?.toString() ?? ''
  return { name, html, pdfs: pdfRefs(html) }
}

function sheetTabs(html: string): readonly { readonly name: string; readonly file: string }[] {
  return TAB_FORMS.flatMap((form) => [...html.matchAll(form)]).map(
    ({ groups: { name = '', file = '' } = {} }) => ({
      name: decodeEntities(name),
      file,
    }),
  )
}

function pdfRefs(html: string): readonly string[] {
  return [...new Set(html.match(/(?<=src=")Attachment\d{1,4}\.pdf(?=")/g))]
}
