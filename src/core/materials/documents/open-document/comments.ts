/** Gathers the comments on a cell or a slide. One on a cell stands inside it, in front of its text. */
import type { XmlToken } from '../../containers/xml-tokens'

/** Office suites have a name of their own for one on a slide. */
const COMMENT = /^office(?:ooo)?:annotation$/
/** What is shown of one. There may be the initials of its author, too. */
const PARTS = new Set(['dc:creator', 'dc:date', 'text:p', 'text:h'])
const DATE_CHARS = '2026-11-02'.length
/** Day 0 of a spreadsheet stands for a date that is not known. */
const NO_DATE = '1899-12-30'
/** What is more than one blank. Each blank of a long comment would take far longer. */
const SPACING = /\s{2,}|[^\S ]/g

export class Comments {
  private finished: string[] = []
  /** The text of the open one. */
  private text: string | undefined
  private part = ''

  get isOpen(): boolean {
    return this.text !== undefined
  }

  /** To be told of everything. */
  meet({ name, close, self, text }: XmlToken): void {
    if (COMMENT.test(name)) {
      const words = this.text?.replace(SPACING, ' ').trim()
      if (words) this.finished.push(`[comment: ${words}]`)
      this.text = close || self ? undefined : ''
    } else if (this.text === undefined) return
    else if (PARTS.has(name)) {
      this.part = close || self ? '' : name
      if (this.part) this.text += ' '
    } else if (this.part === 'dc:date') this.text += text.slice(0, DATE_CHARS).replace(NO_DATE, '')
    // Blanks and line breaks are tags without a content.
    else if (this.part) this.text += self ? ' ' : text
  }

  /** Those since the last time; empty when there were none. */
  take(): string {
    const { finished } = this
    this.finished = []
    return finished.join(' ')
  }
}
