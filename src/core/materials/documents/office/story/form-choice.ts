/** What is ticked or chosen in an old form of Word. It stands in the properties of the field, and nowhere in the text. */
import { attributeOf, isOn, type Tag } from './tag-scan'

export const FORM_TAGS = ['checkBox', 'checked', 'ddList', 'result', 'listEntry', 'default'] as const

export class FormChoice {
  private ticked = false
  private chosen: number | undefined
  private entries: string[] = []

  /** The text that stands for a field, once its last tag is met. */
  meet(tag: Tag): string {
    const { local, step } = tag
    const value = attributeOf(tag, 'val')
    if (local === 'checkBox' || local === 'ddList') {
      const text = local === 'ddList' ? (this.entries[this.chosen ?? 0] ?? '') : this.ticked ? '☒' : '☐'
      this.ticked = false
      this.chosen = undefined
      this.entries = []
      return step > 0 ? '' : text
    }
    if (step < 0) return ''
    if (local === 'listEntry') this.entries.push(value ?? '')
    else {
      this.ticked = isOn(value)
      // The default comes after the choice that was made.
      this.chosen ??= Number(value) || 0
    }
    return ''
  }
}
