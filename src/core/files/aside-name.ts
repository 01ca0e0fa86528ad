import { randomUUID } from 'node:crypto'
import { existsSync } from 'node:fs'

/** The name that a damaged file is moved to: its own and the time, and when that is taken, a random part too. */
export function asideNameOf(path: string, at: Date, isTaken: (path: string) => boolean = existsSync): string {
  const name = `${path}.corrupt-${at.toISOString().replace(/[:.]/g, '-')}`
  return isTaken(name) ? `${name}-${randomUUID()}` : name
}
