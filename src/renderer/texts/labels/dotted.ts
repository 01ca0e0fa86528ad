/** Several parts as one text. Those that are absent or empty are left out. */
import type { Translate } from '../i18n'

type Parts = readonly (string | false | null | undefined)[]

/** Short facts on one line, with a dot between them. */
export function dotted(t: Translate, parts: Parts): string {
  return parts.filter(Boolean).join(t('chat.dot'))
}

/** With semicolons between them, but none after a part that closes as a sentence does. */
export function clauses(t: Translate, parts: Parts): string {
  const [first = '', ...rest] = parts.flatMap((part) => part || [])
  return rest.reduce((text, part) => `${text}${gapAfter(text) ?? t('chat.semicolon')}${part}`, first)
}

/** Chinese sets no blank after its marks. */
function gapAfter(text: string): string | null {
  const [mark] = /[.!?…。！？](?=["”’」』)）]*$)/.exec(text) ?? []
  if (mark === undefined) return null
  return /[。！？]/.test(mark) ? '' : ' '
}
