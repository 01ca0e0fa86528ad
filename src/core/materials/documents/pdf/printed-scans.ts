/**
 * Recognises scans that have a text layer, since a scanner application, a court or a signing service printed a line on
 * each. Whatever fails here costs only the scan: its text layer is read in any case.
 */
import { foldSpace } from '../../../../shared/basics/fold-space'
import { TaskSlots } from '../../../../shared/basics/task-slots'
import { timeLeft } from '../../deadline'
import type { ReaderTools } from '../../tools/reader-tools'

/** The longest text layer of a page that is still looked at. */
const PRINTED_CHARS = 150
/** So many are drawn at a time. Where they say nothing new, the rest are photos with a caption, or certificates. */
const CHUNK_PAGES = 4
/** A chunk is not begun with less time left. */
const RESERVE_MS = 4_000
const RECOGNISED_AT_ONCE = 2
/** Fewer are misread letters of the text layer, or a pattern in a photo. */
const NEW_WORDS = 3
const WORDS = /[\p{L}\p{M}\p{N}]{3,}/gu

export type PrintedScans = {
  /** With what was printed on them. */
  readonly texts: ReadonlyMap<number, string>
  /** Those that could not be drawn, or not recognised in time. */
  readonly unread: readonly number[]
  /** Those that were passed over, since the ones before them said nothing new. */
  readonly skipped: readonly number[]
}

type Tools = Pick<ReaderTools, 'scansAmong' | 'drawScans' | 'recognizeText'>

/** `layers`: the text layer of each page. `keptBack`: the time that what comes after needs, in ms. */
export async function readPrintedScans(
  pdf: string,
  layers: readonly string[],
  tools: Tools,
  deadline: number,
  keptBack: number,
): Promise<PrintedScans> {
  const short = layers.flatMap((text, at) => (isShort(text) ? [at + 1] : []))
  const scans = short.length === 0 ? [] : await tools.scansAmong(pdf, short, deadline).catch(() => [])
  const texts = new Map<number, string>()
  const unread: number[] = []
  const known = new Set<string>()
  for (let at = 0; at < scans.length; at += CHUNK_PAGES) {
    const chunk = scans.slice(at, at + CHUNK_PAGES)
    const read = await textsOf(pdf, chunk, tools, deadline - keptBack)
    let isInVain = true
    for (const [of, page] of chunk.entries()) {
      const text = read[of] ?? null
      const layer = wordsOf(layers[page - 1] ?? '')
      const words = [...wordsOf(text ?? '')].filter((word) => !layer.has(word))
      if (text === null) unread.push(page)
      else if (words.length >= NEW_WORDS) texts.set(page, text)
      if (text === null || words.filter((word) => !known.has(word)).length >= NEW_WORDS) isInVain = false
      for (const word of words) known.add(word)
    }
    if (isInVain) return { texts, unread, skipped: scans.slice(at + CHUNK_PAGES) }
  }
  return { texts, unread, skipped: [] }
}

function isShort(text: string): boolean {
  return text !== '' && foldSpace(text).length <= PRINTED_CHARS
}

function wordsOf(text: string): ReadonlySet<string> {
  return new Set(text.match(WORDS))
}

/** Null for a page that is not recognised in time. */
async function textsOf(
  pdf: string,
  pages: readonly number[],
  tools: Tools,
  deadline: number,
): Promise<readonly (string | null)[]> {
  const hasTime = timeLeft(deadline) >= RESERVE_MS
  const pictures = hasTime ? await tools.drawScans(pdf, pages, deadline).catch(() => null) : null
  if (pictures === null) return pages.map(() => null)
  const slots = new TaskSlots(RECOGNISED_AT_ONCE)
  return await Promise.all(
    pictures.map(async (png) => {
      if (png === null) return ''
      const outcome = await slots.run(() => tools.recognizeText(png, timeLeft(deadline)))
      if (outcome.status === 'complete') return outcome.text
      return outcome.reason === 'recognition_failed' ? '' : null
    }),
  )
}
