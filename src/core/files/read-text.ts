import { readFileSync } from 'node:fs'
import { errorCode } from '../../shared/basics/error-code'

/** The whole file as UTF-8 text, or null when there is no such file. Throws every other error unchanged. */
export function readTextIfExistsSync(path: string): string | null {
  try {
    return readFileSync(path, 'utf8')
  } catch (error) {
    if (errorCode(error) === 'ENOENT') return null
    throw error
  }
}
