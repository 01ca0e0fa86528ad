/** Documents on a Mac: PDFKit, reached through a script, and textutil. */
import { z } from 'zod'
import { ChatReadRefusal, ExtractionError } from '../../read-errors'
import { kangxiToUnified } from '../radicals'
import type { DocumentTools, PdfText } from '../reader-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { runTool } from '../runners/run-tool'
import { MACOS_PROGRAMS } from './programs'

const PDF_PATH_VARIABLE = 'KESTRANE_CHAT_PDF_PATH'
const PDF_LIMIT_VARIABLE = 'KESTRANE_CHAT_PDF_MAX_CHARS'

/** JavaScript for Automation. The path comes by the environment, so that no file name is ever read as code. */
const PDF_TEXT_SCRIPT = `
ObjC.import('Foundation');
ObjC.import('PDFKit');
function variable(name) {
  return ObjC.unwrap($.NSProcessInfo.processInfo.environment.objectForKey(name));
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
    const text = page.isNil() ? '' : ObjC.unwrap(page.string) || '';
    pages.push(text);
    chars += text.length;
  }
  return { ok: true, count: count, pages: pages };
}
JSON.stringify(readPages());
`

const replySchema = z.union([
  z.object({ ok: z.literal(true), count: z.int().min(1), pages: z.array(z.string()) }),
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
    documentText: (path, _format, deadline, maxBytes) => textutilText(path, deadline, maxBytes, runner),
    documentTextWords: {
      tool: 'macos-textutil',
      limitation:
        'Read with macOS textutil: the document text; images, comments, tracked changes and page layout are not interpreted.',
    },
  }
}

async function pdfKitPages(
  path: string,
  deadline: number,
  maxChars: number,
  runner: BoundedRunner,
): Promise<PdfText> {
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
  return { count: reply.count, pages: reply.pages.map(kangxiToUnified) }
}

function parseReply(stdout: string): z.infer<typeof replySchema> {
  try {
    return replySchema.parse(JSON.parse(stdout.trim()))
  } catch (cause) {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  }
}

function textutilText(path: string, deadline: number, maxOutputBytes: number, runner: BoundedRunner) {
  const args = ['-noload', '-nostore', '-convert', 'txt', '-encoding', 'UTF-8', '-stdout', path]
  return runTool({ executable: MACOS_PROGRAMS.textutil, args, deadline, maxOutputBytes, runner })
}
