import { writeFileSync } from 'node:fs'

const STANDARD_ERROR = 2

/**
 * The way of a record that has no log to go to: one line on the standard error stream, written when this
 * returns. Never throws.
 */
export function writeLogFallback(line: string): void {
  try {
    writeFileSync(STANDARD_ERROR, line.endsWith('\n') ? line : `${line}\n`)
  } catch {
    // Nowhere is left to tell it.
  }
}
