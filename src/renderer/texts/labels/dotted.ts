/** Short facts on one line, with a dot between them. */
import type { Translate } from '../i18n'

/** Parts that are absent or empty are left out. */
export function dotted(t: Translate, parts: readonly (string | false | null | undefined)[]): string {
  return parts.filter(Boolean).join(t('chat.dot'))
}
