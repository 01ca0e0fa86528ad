/** The bullets that carry an answer. Without them "✓ Breakfast" and "✗ Parking" would both read as included. */
import type { Steps } from '../../../../tasks/steps'
import { typedSigns } from '../../symbol-font'
import { attributeOf, TagScan, tagPattern } from './tag-scan'

/** Some emojis end in a sign that says what they are. */
const ANSWER = /^[✓✔✅☑🗸🗹√✗✘✕✖❌❎☒×xX☐□◻⬜+＋➕]\ufe0f?$/u
/** The last one is that of the Symbol font. */
const PLUS = /^[+＋➕\uf02b]$/
const DASH = /^[-‐–—−➖]$/
const BULLETS = tagPattern(['buChar'])

/** `besidePlus`: a dash stands for minus. */
export function answerBullet(written: string, font: string | undefined, besidePlus = false): string {
  const sign = typedSigns(written, font).trim()
  return ANSWER.test(sign) || (besidePlus && DASH.test(sign)) ? sign : ''
}

export function isPlusBullet(written = ''): boolean {
  return PLUS.test(written)
}

/** Each paragraph of a slide has its own, so that a dash may stand before the first "+". */
export function* hasPlusBullet(slide: string): Steps<boolean> {
  const tags = new TagScan(slide, BULLETS)
  for (let tag = yield* tags.next(); tag; tag = yield* tags.next()) {
    if (isPlusBullet(attributeOf(tag, 'char'))) return true
  }
  return false
}
