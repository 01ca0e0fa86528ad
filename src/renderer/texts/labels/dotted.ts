/** Several parts as one text. Those that are absent or empty are left out. */
import type { Translate } from '../i18n'

type Parts = readonly (string | false | null | undefined)[]

/** Short facts on one line, with a dot between them. */
export function dotted(t: Translate, parts: Parts): string {
  return parts.filter(Boolean).join(t('chat.dot'))
}

/** With semicolons between them, but none after a part that closes as a sentence does. */
export function clauses(t: Translate, parts: Parts): string {
  const semicolon = t('chat.semicolon')
  return parts
    .flatMap((part) => part || [])
    .map((part, place, all) => {
      if (place === all.length - 1) return part
      const isClosed = /[.!?…。！？]["”’」』)）]*$/.test(part)
      return part + (isClosed ? semicolon.slice(1) : semicolon)
    })
    .join('')
}
