/** A name for this computer that does not travel with a copy of the user's files. */
import { execFileSync } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { sha256Hex } from '../../../core/files/sha256'

/** Null when the system does not tell. Hashed, since the id itself is nobody else's business. */
export function machineName(): string | null {
  try {
    const id = process.platform === 'darwin' ? hardwareId() : readFileSync('/etc/machine-id', 'utf8').trim()
    return id ? sha256Hex(id) : null
  } catch {
    return null
  }
}

function hardwareId(): string | undefined {
  const listing = execFileSync('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'], {
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
    timeout: 1_000,
  })
  return /"IOPlatformUUID" = "([^"]+)"/.exec(listing)?.[1]
}
