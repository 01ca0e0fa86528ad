/** The environments of outside programs. None of them ever sees the whole of ours, which may hold secrets. */

type Environment = Readonly<Record<string, string>>

const SYSTEM_PATH = '/usr/bin:/bin'

const home = () => process.env['HOME'] ?? '/tmp'

/** Finds only the system's own programs, and makes them speak UTF-8. */
export function toolEnvironment(extra: Environment = {}): Environment {
  return { PATH: SYSTEM_PATH, HOME: home(), LANG: 'en_US.UTF-8', ...extra }
}

/** Our own search path and home, and nothing else. */
export function searchEnvironment(extra: Environment = {}): Environment {
  return { PATH: process.env['PATH'] ?? SYSTEM_PATH, HOME: home(), ...extra }
}
