/** The picture tools of every system but macOS: libraries that run in our own child. */
import { access, readFile } from 'node:fs/promises'
import { availableParallelism } from 'node:os'
import { TaskSlots } from '../../../../shared/basics/task-slots'
import { CHAT_MATERIAL_IMAGE_EXTENSIONS } from '../../../../shared/material-limits'
import { sniffImage } from '../../pictures/sniff-image'
import { ExtractionError, failedWith } from '../../read-errors'
import { recognizerOf } from '../ocr-outcome'
import type { OcrFailure, PictureSize, PictureTools } from '../picture-tools'
import type { BoundedRunner } from '../runners/bounded-run'
import { askChild } from './ask-child'

const OCR_ENGINE = 'bundled-ocr'

const SVG_WORDS = Object.freeze({
  tool: 'svg-text+bundled-svg',
  rendered:
    'The picture was rendered by the bundled renderer from a copy with scripts, external references and DOCTYPE removed.',
  notRendered: 'The SVG could not be rendered as a picture; only its text is used.',
})

/**
 * A recognition takes a whole core and some hundred megabytes. With one at a time, though, the files of a batch would
 * wait for each other until their time is up.
 */
const AT_ONCE = Math.max(1, Math.min(3, Math.floor(availableParallelism() / 3)))
const recognitions = Object.freeze({ usual: new TaskSlots(AT_ONCE), aside: new TaskSlots(AT_ONCE) })

export function portablePictureTools(runner: BoundedRunner): PictureTools {
  return {
    pictureSize: async (path, deadline) =>
      (await sizeInHeader(path)) ?? (await askChild(runner, 'pictureSize', { path }, deadline)),

    async convertPictures(conversions, deadline) {
      await askChild(runner, 'convertPictures', { conversions }, deadline)
    },

    async decodePicture(source, output, deadline) {
      await askChild(runner, 'decodePicture', { source, output }, deadline)
    },

    cutPicture: (source, deadline) => askChild(runner, 'cutPicture', { source }, deadline),

    // The decoders come with the application, one for every kind of picture that it accepts.
    systemDecodes: async (extension) => CHAT_MATERIAL_IMAGE_EXTENSIONS.includes(extension.toLowerCase()),

    recognizeText: recognizerOf(OCR_ENGINE, async (path, timeoutMs, queue) => {
      const start = Date.now()
      const recognition = await recognize(runner, path, start + timeoutMs, recognitions[queue])
      return { ...recognition, durationMs: Date.now() - start }
    }),

    previews: null,
    ocrTool: OCR_ENGINE,
    previewPdfTool: 'stored-preview-pdf',
    svgWords: SVG_WORDS,
  }
}

/** Spares the two commonest formats the start of a child. */
async function sizeInHeader(path: string): Promise<PictureSize | null> {
  const bytes = await readFile(path).catch((cause: unknown) => {
    throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED', { cause })
  })
  const { width = 0, height = 0 } = sniffImage(bytes) ?? {}
  return width > 0 && height > 0 ? { width, height } : null
}

async function recognize(
  runner: BoundedRunner,
  path: string,
  deadline: number,
  slots: TaskSlots,
): Promise<
  { readonly lines: readonly string[] } | { readonly reason: OcrFailure; readonly detail?: string }
> {
  try {
    await access(path)
  } catch {
    return { reason: 'file_missing' }
  }
  try {
    return {
      lines: await inTurn(slots, () => askChild(runner, 'recognizeText', { path }, deadline), deadline),
    }
  } catch (error) {
    if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT')) return { reason: 'timeout' }
    if (failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE'))
      return { reason: 'spawn_failed', detail: String(error) }
    // Not "recognition_failed": that would pass an engine that broke down for a picture without text.
    return { reason: 'unreadable_output' }
  }
}

/** Waits for the engine no longer than the deadline; a task whose turn comes after that starts no child. */
function inTurn<Result>(slots: TaskSlots, task: () => Promise<Result>, deadline: number): Promise<Result> {
  return new Promise((resolve, reject) => {
    const giveUp = () => reject(new ExtractionError('ATTACHMENT_EXTRACTION_TIMEOUT'))
    const waiting = setTimeout(giveUp, deadline - Date.now())
    slots
      .run(() => {
        clearTimeout(waiting)
        return task()
      })
      .then(resolve, reject)
  })
}
