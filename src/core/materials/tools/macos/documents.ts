/** Documents on a Mac: PDFKit, reached through a script, and textutil. */
import { z } from 'zod'
import { runInSlices, type Steps } from '../../../tasks/steps'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { EMPTY_FIELD, filledPage, NOT_TICKED, type PageText, TICKED } from '../filled-form'
import { type Placed, turned } from '../page-layout/places'
import { kangxiToUnified } from '../radicals'
import { isReadable } from '../readable-text'
import type { DocumentTools, PdfText } from '../reader-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { runTool } from '../runners/run-tool'
import { MACOS_PROGRAMS } from './programs'

/**
 * Both names are written into the script and used again as environment keys in `pdfKitPages`, so
 * the two sides cannot drift apart.
 */
const PDF_PATH_VARIABLE = 'KESTRANE_CHAT_PDF_PATH'
const PDF_LIMIT_VARIABLE = 'KESTRANE_CHAT_PDF_MAX_CHARS'

/** JavaScript for Automation. The path comes by the environment, so that no file name is ever read as code. */
const PDF_TEXT_SCRIPT = `
ObjC.import('Foundation');
ObjC.import('PDFKit');
function variable(name) {
  return ObjC.unwrap($.NSProcessInfo.processInfo.environment.objectForKey(name));
}
function boxOf(rect) {
  const x = rect.origin.x, y = rect.origin.y;
  // Tenths of a point are enough to tell lines apart, and there is a box for every character.
  return [x, y, x + rect.size.width, y + rect.size.height].map((side) => Math.round(side * 10) / 10);
}
function fieldText(field) {
  const kind = String(ObjC.unwrap(field.type)).replace('/', '');
  if (kind === 'FreeText') return ObjC.unwrap(field.contents) || null;
  if (kind !== 'Widget' || field.isPasswordField) return null;
  const type = ObjC.unwrap(field.widgetFieldType);
  if (type === '/Btn') {
    if (Number(field.widgetControlType) === PUSH_BUTTON) return null;
    return Number(field.buttonWidgetState) === 1 ? '${TICKED}' : '${NOT_TICKED}';
  }
  if (type !== '/Tx' && type !== '/Ch') return null;
  return (ObjC.unwrap(field.widgetStringValue) || '').trim() || '${EMPTY_FIELD}';
}
const PUSH_BUTTON = 0;
function pageOf(page) {
  const text = ObjC.unwrap(page.string) || '';
  try {
    const fields = (ObjC.unwrap(page.annotations) || [])
      .filter((field) => field.shouldDisplay)
      .map((field) => ({ text: fieldText(field), box: boxOf(field.bounds) }))
      .filter((field) => field.text !== null);
    if (!fields.some((field) => !['${EMPTY_FIELD}', '${NOT_TICKED}'].includes(field.text))) return text;
    const boxes = Array.from({ length: text.length }, (_, at) => boxOf(page.characterBoundsAtIndex(at)));
    return { text: text, boxes: boxes, fields: fields, quarters: Number(page.rotation) / 90 };
  } catch (error) {
    // The page is worth having without its fields.
    return text;
  }
}
function readPages() {
  const path = variable('${PDF_PATH_VARIABLE}');
  const limit = Number(variable('${PDF_LIMIT_VARIABLE}'));
  if (!path || !$.NSFileManager.defaultManager.fileExistsAtPath(path)) return { ok: false, reason: 'file_missing' };
  const pdf = $.PDFDocument.alloc.initWithURL($.NSURL.fileURLWithPath(path));
  if (!pdf || pdf.isNil()) return { ok: false, reason: 'open_failed' };
  if (pdf.isLocked) return { ok: false, reason: 'encrypted' };
  const count = Number(pdf.pageCount);
  const pages = [];
  for (let chars = 0; pages.length < count && chars < limit; ) {
    const page = pdf.pageAtIndex(pages.length);
    const read = page.isNil() ? '' : pageOf(page);
    pages.push(read);
    chars += (read.text ?? read).length;
  }
  return { ok: true, count: count, pages: pages };
}
JSON.stringify(readPages());
`

/**
 * Left, bottom, right, top, in the order that `boxOf` in the script and `Placed` use.
 */
const boxSchema = z.tuple([z.number(), z.number(), z.number(), z.number()])
/**
 * The form in which the script sends a page with something filled in; other pages come as bare
 * strings. `quarters` is the rotation divided by 90, so 270 degrees arrive as 3, and a fraction or
 * a negative number makes the whole reply invalid.
 */
const filledPageSchema = z.object({
  text: z.string(),
  /** Of each UTF-16 unit of the text. */
  boxes: z.array(boxSchema),
  fields: z.array(z.object({ text: z.string(), box: boxSchema })),
  quarters: z.int().min(0),
})

type FilledPage = z.infer<typeof filledPageSchema>

/**
 * The script's other reasons, `file_missing` and `open_failed`, match neither branch, so they
 * surface as a failed extraction rather than as a refusal. A file with no pages fails the same
 * way, because `count` starts at 1.
 */
const replySchema = z.union([
  z.object({
    ok: z.literal(true),
    count: z.int().min(1),
    pages: z.array(z.union([z.string(), filledPageSchema])),
  }),
  z.object({ ok: z.literal(false), reason: z.literal('encrypted') }),
])

export function macosDocumentTools(runner: BoundedRunner): DocumentTools {
  return {
    pdfPages: (path, deadline, maxChars) => pdfKitPages(path, deadline, maxChars, runner),
    pdfWords: {
      tool: 'macos-pdfkit',
      limitation:
        'Read with macOS PDFKit: the text layer of every page; page layout is not interpreted, and images and charts only as page images for a seat that reads pictures.',
    },
    // textutil is not told the format, so the second argument has no influence on the command.
    documentText: (path, _format, deadline, maxBytes) => textutilText(path, deadline, maxBytes, runner),
    documentTextWords: {
      tool: 'macos-textutil',
      limitation:
        'Read with macOS textutil: the document text; images, comments, tracked changes and page layout are not interpreted.',
    },
  }
}

/**
 * Runs the script, checks its reply and only then turns pages into text. An encrypted file is a
 * refusal with its own code, while a reply that cannot be used throws an `ExtractionError`.
 */
async function pdfKitPages(
  path: string,
  deadline: number,
  maxChars: number,
  runner: BoundedRunner,
): Promise<PdfText> {
  // The script compares the characters read so far with `maxChars` before it fetches each page, so
  // the last page is delivered whole and may go past the limit. The byte allowance is therefore
  // wider than the limit: 8 bytes for each character and 1 MiB on top.
  const stdout = await runTool({
    executable: MACOS_PROGRAMS.osascript,
    args: ['-l', 'JavaScript', '-e', PDF_TEXT_SCRIPT],
    env: { [PDF_PATH_VARIABLE]: path, [PDF_LIMIT_VARIABLE]: String(maxChars) },
    maxOutputBytes: 8 * maxChars + 1_048_576,
    deadline,
    runner,
  })
  const reply = parseReply(stdout)
  if (!reply.ok) throw new ChatReadRefusal('encrypted')
  return await runInSlices(textsOf(reply.count, reply.pages))
}

/**
 * Gives way after each page, so that `runInSlices` can spread a long document over several turns.
 * `filledIn` is keyed by page number counted from 1: the lookup of `pages.length` comes after the
 * push, so what was filled in on a scanned second page lands under 2.
 */
function* textsOf(count: number, read: readonly (string | FilledPage)[]): Steps<PdfText> {
  const pages: string[] = []
  const filledIn: Record<number, string> = {}
  for (const each of read) {
    const page = typeof each === 'string' ? { text: each } : filledPageOf(each)
    // An unreadable page becomes an empty string instead of being dropped; otherwise the pages
    // after it would move to wrong numbers.
    pages.push(isReadable(page.text) ? kangxiToUnified(page.text) : '')
    if (page.filledIn) filledIn[pages.length] = page.filledIn
    yield
  }
  // `count` is the number of pages in the file, and `pages` is shorter when the limit ended the
  // reading early.
  return { count, pages, filledIn }
}

/**
 * Characters and fields are turned by the same number of quarters. If only one of them were
 * turned, the values of a rotated page would no longer lie beside their labels.
 */
function filledPageOf({ text, boxes, fields, quarters }: FilledPage): PageText {
  const asShown = ({ text, box }: Placed) => ({ text, box: turned(box, quarters) })
  // Box and character belong together by index, in UTF-16 units, so a character outside the basic
  // plane arrives as two halves with a box each. A box beyond the end of the text gets an empty
  // string.
  const characters = boxes.map((box, at) => asShown({ text: text[at] ?? '', box }))
  return filledPage(characters, fields.map(asShown))
}

/**
 * Broken JSON and JSON of the wrong shape end in the same error, which keeps the original one as
 * its cause.
 */
function parseReply(stdout: string): z.infer<typeof replySchema> {
  try {
    return replySchema.parse(JSON.parse(stdout.trim()))
  } catch (cause) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  }
}

/**
 * The converted text goes to stdout, so no output file has to be read back or removed.
 * `maxOutputBytes` is passed on unchanged, unlike the widened allowance for the PDF script.
 */
function textutilText(path: string, deadline: number, maxOutputBytes: number, runner: BoundedRunner) {
  const args = ['-noload', '-nostore', '-convert', 'txt', '-encoding', 'UTF-8', '-stdout', path]
  return runTool({ executable: MACOS_PROGRAMS.textutil, args, deadline, maxOutputBytes, runner })
}
