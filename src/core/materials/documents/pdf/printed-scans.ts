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
/** So many are drawn at a time. */
const CHUNK_PAGES = 4
/** Where so many in a row say nothing new, the rest are photos with a caption, or certificates. */
const MOST_IN_VAIN = 4
/** To find out that nothing is written on a page takes no more than this part of the time to recognise one. */
const LOOK = 0.1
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
  /** Those that were passed over, since they show no writing, or the ones before them said nothing new. */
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
  const skipped: number[] = []
  const known = new Set<string>()
  let inVain = 0
  for (let at = 0; at < scans.length; at += CHUNK_PAGES) {
    const pages = scans.slice(at, at + CHUNK_PAGES)
    const read = await textsOf(pdf, pages, tools, deadline - keptBack)
    for (const [page, text] of read) {
      if (text === null) {
        unread.push(page)
        continue
      }
      const layer = wordsOf(layers[page - 1] ?? '')
      const isTelling = [...wordsOf(text)].filter((word) => !layer.has(word)).length >= NEW_WORDS
      if (isTelling) texts.set(page, text)
      inVain = isTelling && !known.has(text) ? 0 : inVain + 1
      known.add(text)
    }
    skipped.push(...pages.filter((page) => !read.has(page)))
    inVain += LOOK * (pages.length - read.size)
    if (inVain >= MOST_IN_VAIN)
      return { texts, unread, skipped: [...skipped, ...scans.slice(at + CHUNK_PAGES)] }
  }
  return { texts, unread, skipped }
}

function isShort(text: string): boolean {
  return text !== '' && foldSpace(text).length <= PRINTED_CHARS
}

function wordsOf(text: string): ReadonlySet<string> {
  return new Set(text.match(WORDS))
}

/** Null for a page that is not recognised in time. Those on which nothing is written are left out. */
async function textsOf(
  pdf: string,
  pages: readonly number[],
  tools: Tools,
  deadline: number,
): Promise<ReadonlyMap<number, string | null>> {
  const hasTime = timeLeft(deadline) >= RESERVE_MS
  const pictures = hasTime ? await tools.drawScans(pdf, pages, deadline).catch(() => null) : null
  if (pictures === null) return new Map(pages.map((page) => [page, null]))
  const slots = new TaskSlots(RECOGNISED_AT_ONCE)
  const texts = pages.map(async (page, at) => {
    const png = pictures[at]
    if (!png) return []
    const outcome = await slots.run(() => tools.recognizeText(png, timeLeft(deadline), 'aside'))
    if (outcome.status === 'complete') return [[page, outcome.text] as const]
    return [[page, outcome.reason === 'recognition_failed' ? '' : null] as const]
  })
  return new Map((await Promise.all(texts)).flat())
}
