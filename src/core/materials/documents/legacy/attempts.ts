/** Counts the ways of reading a file that were tried, for readers that go on to the next when one fails. */
import { failedWith } from '../../read-errors'

export class Attempts {
  #tried = 0
  #missing = 0

  /** Null when the way failed. Only a lack of time passes on, since no other way would have any either. */
  async run<Result>(read: () => Promise<Result>): Promise<Result | null> {
    this.#tried += 1
    try {
      return await read()
    } catch (error) {
      if (failedWith(error, 'ATTACHMENT_EXTRACTION_TIMEOUT')) throw error
      if (failedWith(error, 'ATTACHMENT_EXTRACTOR_UNAVAILABLE')) this.#missing += 1
      return null
    }
  }

  /** Something was tried, and every time its tool was missing. */
  get allMissing(): boolean {
    return this.#tried > 0 && this.#missing === this.#tried
  }
}
