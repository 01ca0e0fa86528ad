/** Documents on every system but macOS: read by our own child. */
import type { DocumentTools } from '../reader-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { askChild } from './ask-child'

/**
 * Both readers share the given runner and differ in the job they name and its input. The child
 * finds a job by that name and reads its input as JSON, so only plain values belong in the object.
 */
export function portableDocumentTools(runner: BoundedRunner): DocumentTools {
  return {
    pdfPages: (path, deadline, maxChars) => askChild(runner, 'pdfText', { path, maxChars }, deadline),
    pdfWords: {
      tool: 'bundled-pdf',
      limitation:
        'Read with the bundled PDF reader: the text layer of every page, in tables about where it stands on the page; other layout is not interpreted, and images and charts only as page images for a seat that reads pictures.',
    },
    // The size limit travels inside the job's input, while the deadline is handed to askChild
    // separately.
    documentText: (path, format, deadline, maxBytes) =>
      askChild(runner, 'documentText', { path, format, maxBytes }, deadline),
    documentTextWords: {
      tool: 'bundled-text',
      limitation:
        'Read with the bundled text reader: the document text, with each header and footer once; images, comments, tracked changes and page layout are not interpreted.',
    },
  }
}
