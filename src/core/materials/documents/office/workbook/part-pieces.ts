/** A part of any size, read no further than its reader wants: workbooks of a million rows are ordinary. */
import type { Steps } from '../../../../tasks/steps'
import { parseUntil } from '../../../containers/parse-until'
import { ANY_PREFIX } from '../../../containers/xml-elements'
import { assertNoDoctype, xmlCharset } from '../../../containers/xml-text'
import type { ZipArchive } from '../../../containers/zip'
import { MIB } from '../../../containers/zip-format'
import { ExtractionError } from '../../../read-errors'
import { strictDecoder } from '../../../strict-text'

/** The most that is unpacked of the sheets together, and again of the strings. */
const MAX_BYTES = 64 * MIB
/** The most that one element, such as a row, may hold. */
const MAX_ELEMENT = 16 * MIB

export class PartPieces {
  private unpacked = 0

  constructor(
    private readonly archive: ZipArchive,
    private readonly deadline: number,
  ) {}

  /**
   * Gives the part to `take`, piece by piece, until that answers that it has enough. Each piece but the last ends
   * with the end tag of an `element`. False when the part goes on beyond what may be unpacked.
   */
  async read(part: string, element: string, take: (xml: string) => Steps<boolean>): Promise<boolean> {
    let decode: ReturnType<typeof strictDecoder> | undefined
    let rest = ''
    const give = (xml: string) => parseUntil(this.deadline, checked(xml, part, take))
    for await (const bytes of this.archive.pieces(part)) {
      this.unpacked += bytes.length
      if (this.unpacked > MAX_BYTES) return false
      decode ??= strictDecoder(xmlCharset(bytes))
      const text = decode(bytes, false)
      if (text === null) throw new ExtractionError('ATTACHMENT_EXTRACTION_FAILED')
      const end = endOfLast(text, element)
      if (end >= 0) {
        if (await give(rest + text.slice(0, end))) return true
        rest = text.slice(end)
      } else if (rest.length + text.length > MAX_ELEMENT) {
        throw new ExtractionError('ATTACHMENT_EXTRACTION_LIMIT')
      } else rest += text
    }
    await give(rest)
    return true
  }
}

function* checked(xml: string, part: string, take: (xml: string) => Steps<boolean>): Steps<boolean> {
  yield* assertNoDoctype(xml, part)
  return yield* take(xml)
}

/** The position behind the last end tag of this name, or -1. */
function endOfLast(xml: string, element: string): number {
  const tags = new RegExp(`</${ANY_PREFIX}${element}>`, 'g')
  let end = -1
  while (tags.exec(xml)) end = tags.lastIndex
  return end
}
