/** Finds the encoding of an attached text file, which seldom says what it is in. */
import { isUtf8 } from 'node:buffer'
import { decodeText, fileCharset, markedCharset, statedCharset, supportedCharset } from '../../html/charset'
import { runInSlices, type Steps } from '../../tasks/steps'

export type TextEncoding = {
  /** A name that `fileCharset` gives. */
  readonly charset: string
  /** Neither the file nor the form of its bytes proves it. */
  readonly guessed: boolean
}

/** Tells by the words of a sample in which encoding it makes sense; null when in none. */
export type EncodingGuess = (sample: Uint8Array) => Promise<string | null>

const XML_ENCODING = /^\s*<\?xml[^>]*\sencoding\s*=\s*["']([\w.:-]+)/
const IN_USE = /[\t-\u06ff\u1e00-\u26ff\u3000-\u30ff\u4e00-\u9fff\uac00-\ud7a3\uff00-\uffef]+/g

const HEAD_BYTES = 4_096
const SAMPLE_BYTES = 32_768
const BYTES_PER_STEP = 1_048_576
/** How much plain text is taken around characters beyond ASCII. */
const CONTEXT_BYTES = 60
const LINE_FEED = 0x0a
/** More characters than one in so many are never damaged in a text that was read in its own encoding. */
const SOUND_PER_DAMAGED = 5

/** Null for bytes that are no text in any encoding. */
export async function encodingOf(bytes: Buffer, guess: EncodingGuess): Promise<TextEncoding | null> {
  const certain =
    markedCharset(bytes) ?? (bytes.includes(0) ? utf16Order(bytes) : isUtf8(bytes) ? 'utf-8' : undefined)
  if (certain === null) return null
  if (certain !== undefined) return { charset: certain, guessed: false }

  const sample = await runInSlices(wordsBeyondAscii(bytes))
  const declared = declaredCharset(bytes)
  const stated = [declared, 'utf-8'].find((charset) => charset && isMostlySound(sample, charset))
  if (stated) return { charset: stated, guessed: false }
  const charset = fileCharset(await guess(sample))
  return charset === null ? null : { charset, guessed: true }
}

/** What markup says of itself. Any other text may well speak of an encoding without being in it. */
function declaredCharset(bytes: Buffer): string | null {
  const start = bytes.toString('latin1', 0, HEAD_BYTES)
  if (!start.trimStart().startsWith('<')) return null
  return supportedCharset(XML_ENCODING.exec(start)?.[1]) ?? statedCharset(null, bytes)
}

/**
 * Blanks, digits and line ends stand in every text, and tell which byte of a pair comes first. Any data makes
 * characters of every kind; a text keeps to the few alphabets that are in use.
 */
function utf16Order(bytes: Buffer): 'utf-16le' | 'utf-16be' | null {
  const sample = bytes.subarray(0, SAMPLE_BYTES)
  let little = 0
  let big = 0
  for (let at = 0; at + 1 < sample.length; at += 2) {
    const [first = 0, second = 0] = [sample[at], sample[at + 1]]
    if (second === 0 && isPlain(first)) little += 1
    if (first === 0 && isPlain(second)) big += 1
  }
  // Letters of single bytes with a zero among them would pass for Chinese.
  const isPlainText = isUtf8(sample) && 4 * Math.max(little, big) <= sample.length
  if (little === big || isPlainText) return null
  const charset = little > big ? 'utf-16le' : 'utf-16be'
  const text = decodeText(sample, charset)
  return text.replace(IN_USE, '').length < text.length / 10 ? charset : null
}

function isPlain(byte: number): boolean {
  return byte === LINE_FEED || (byte >= 0x20 && byte < 0x7f)
}

/** All that a guess can go by. The rest of a price list is digits, and the rest of a page is markup. */
function* wordsBeyondAscii(bytes: Buffer): Steps<Buffer> {
  const words: Buffer[] = []
  let room = SAMPLE_BYTES
  for (let at = 0; at < bytes.length && room > 0; ) {
    yield
    const stretch = bytes.subarray(at, at + BYTES_PER_STEP)
    const offset = stretch.findIndex((byte) => byte > 0x7f)
    if (offset === -1) {
      at += stretch.length
      continue
    }
    const start = Math.max(at, at + offset - CONTEXT_BYTES)
    let end = at + offset
    while (end < start + room && bytes.subarray(end, end + CONTEXT_BYTES).some((byte) => byte > 0x7f)) {
      end += CONTEXT_BYTES
    }
    // The last character may end with a byte of ASCII.
    end += 1
    words.push(Buffer.of(LINE_FEED), bytes.subarray(start, end))
    room -= end - start
    at = end
  }
  return Buffer.concat(words)
}

function isMostlySound(sample: Uint8Array, charset: string): boolean {
  const beyondAscii = decodeText(sample, charset).replace(/[\0-\x7f]+/g, '')
  const damaged = beyondAscii.split('\ufffd').length - 1
  return beyondAscii.length - damaged > SOUND_PER_DAMAGED * damaged
}
