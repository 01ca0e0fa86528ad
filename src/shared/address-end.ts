/** Where a web address in a text ends and the sentence goes on. */

const LETTER = /[\p{L}\p{M}\p{N}_]/u
const SIGN = /[-.~:/?#!$&*+,;=%@]/
/** Chinese, Japanese and Korean leave no blank behind an address. */
const UNSPACED = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}\p{Script=Hangul}ー]/u
/** What ties the parts of a word or a name together. Elsewhere these end the address. */
const TIES = "'’–·・\u200c\u200d"
/** What an address may hold, but at its end is the sentence's own, or ends bold text. */
const END_MARKS = `.,;:!?*${TIES}`

const CLOSING: Readonly<Record<string, string>> = { '(': ')', '[': ']', '{': '}' }
/** Brackets without an end are read again behind each of them, so their number is bounded. */
const MAX_OPEN = 4
/** The numbers of sources behind an address. One in it has more behind it, as in "?f[0]=a". */
const CITES = /(?:\[[SM]?\d{1,4}\]){1,9}(?!=|\[|\.\w)/y

/** The end of the address whose host ends at `hostEnd`. */
export function addressEnd(text: string, hostEnd: number): number {
  let end = /[/?#]/.test(text.charAt(hostEnd)) ? pathEnd(text, hostEnd) : hostEnd
  while (END_MARKS.includes(text.charAt(end - 1))) end -= 1
  return end
}

function pathEnd(text: string, start: number): number {
  const open: string[] = []
  let end = start
  let before = ''
  let isUnspacedPart = false
  for (let at = start; at < text.length && open.length <= MAX_OPEN; at += before.length) {
    const char = characterAt(text, at)
    const closing = CLOSING[char]
    if (closing !== undefined) {
      CITES.lastIndex = at
      if (CITES.test(text)) break
      open.push(closing)
    } else if (char === open.at(-1)) {
      open.pop()
    } else if (UNSPACED.test(char)) {
      isUnspacedPart ||= at > start + 1 && /[/=]/.test(before)
      if (!isUnspacedPart) break
    } else if (TIES.includes(char)) {
      if (!LETTER.test(before) || !LETTER.test(characterAt(text, at + 1))) break
    } else if (SIGN.test(char)) {
      if (/[/?#&=]/.test(char)) isUnspacedPart = false
    } else if (!LETTER.test(char)) break
    before = char
    if (open.length === 0) end = at + char.length
  }
  return end
}

function characterAt(text: string, at: number): string {
  const point = text.codePointAt(at)
  return point === undefined ? '' : String.fromCodePoint(point)
}
