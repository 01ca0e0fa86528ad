/** Tells in which encoding a zip file from East Asian Windows has its names, since such a file does not say it. */
import { isDiskFull } from '../../files/disk-full'
import { supportedCharset } from '../../html/charset'
import { runInSlices } from '../../tasks/steps'
import { undeclaredNames } from '../containers/zip-directory'
import type { EncodingGuess } from '../texts/text-encoding'

const SAMPLE_BYTES = 32_768
/** Only these are taken: Windows in the West has names in code pages that a guess takes for others. */
const EAST_ASIAN = ['gb18030', 'gbk', 'big5', 'shift_jis', 'euc-kr', 'euc-jp']

/** Undefined where the names are in UTF-8, or nobody can tell. */
export async function nameCharsetOf(zip: Buffer, guess: EncodingGuess): Promise<string | undefined> {
  const sample = sampleOf(await runInSlices(undeclaredNames(zip)))
  if (sample.length === 0) return undefined
  const charset = await guess(sample).catch((error: unknown) => {
    if (isDiskFull(error)) throw error
    return null
  })
  return EAST_ASIAN.find((each) => each === supportedCharset(charset))
}

/** Whole names, a line each: half a character at the end would mislead the guess. */
function sampleOf(names: readonly Buffer[]): Buffer {
  const lines: Buffer[] = []
  let room = SAMPLE_BYTES
  for (const name of names) {
    room -= name.length + 1
    if (room < 0) break
    lines.push(name, Buffer.from('\n'))
  }
  return Buffer.concat(lines)
}
