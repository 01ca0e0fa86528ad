/** A time limit in words: minutes when it is a whole number of them, else seconds. */
import type { Translate } from '../i18n'

export const MINUTE = 60_000

export function limitText(t: Translate, ms: number): string {
  return ms % MINUTE === 0
    ? t('chat.stream.minutes', { n: ms / MINUTE })
    : t('chat.stream.seconds', { n: Math.round(ms / 1000) })
}
