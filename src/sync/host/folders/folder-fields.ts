/** Where the folder file and the cloud spell one thing differently. */
import { FOLDER_NAME_MAX } from '../../../shared/library'
import type { Stamp } from '../../../shared/stamps'

/** The folder file's "never written" has a device, which the zero stamp has not. */
export function isUnwritten({ ms, counter }: Stamp): boolean {
  return ms === 0 && counter === 0
}

/** A name that the folder file takes, or null when nothing is left of the text. */
export function normalizeFolderName(text: string): string | null {
  const plain = text
    .toWellFormed()
    .replace(/[\p{Cc}\u2028\u2029]/gu, ' ')
    .trim()
  const name = [...plain.slice(0, 2 * FOLDER_NAME_MAX)].slice(0, FOLDER_NAME_MAX).join('').trimEnd()
  return name === '' ? null : name
}
