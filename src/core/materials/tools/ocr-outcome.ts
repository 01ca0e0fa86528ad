/** What both engines of text recognition share: the look at the path, the clock, and the form of the outcome. */
import { isAbsolute } from 'node:path'
import type { OcrFailure, OcrOutcome, OcrQueue, PictureTools } from './picture-tools'

const HOST_OCR_TIMEOUT_MS = 20_000

export type Recognition = { readonly durationMs: number } & (
  | { readonly lines: readonly string[] }
  | { readonly reason: OcrFailure; readonly detail?: string }
)

export function recognizerOf(
  engine: string,
  recognize: (path: string, timeoutMs: number, queue: OcrQueue) => Promise<Recognition>,
): PictureTools['recognizeText'] {
  return async (path, timeoutMs = HOST_OCR_TIMEOUT_MS, queue = 'usual') => {
    const isUsable = isAbsolute(path) && !/[\0\r\n]/.test(path)
    return outcomeOf(
      engine,
      isUsable ? await recognize(path, timeoutMs, queue) : { reason: 'file_missing', durationMs: 0 },
    )
  }
}

function outcomeOf(engine: string, recognition: Recognition): OcrOutcome {
  if ('reason' in recognition) return { status: 'unavailable', engine, ...recognition }
  const text = hostOcrText(recognition.lines)
  return text === ''
    ? { status: 'unavailable', engine, reason: 'recognition_failed', durationMs: recognition.durationMs }
    : { status: 'complete', engine, text, ...recognition }
}

/** The blanks before a line tell which cell of a table it begins with. */
export function hostOcrText(lines: readonly string[]): string {
  return lines
    .map((line) => line.trimEnd())
    .filter((line) => line !== '')
    .join('\n')
}
