/** Where the platform wants an application to keep its files. */
import { homedir } from 'node:os'
import { isAbsolute, join } from 'node:path'
import type { Environment } from './outside-program'

type SystemFolders = {
  readonly home: string
  readonly userData: string
  /** On macOS the application's own log folder; elsewhere the one that all applications share. */
  readonly logs: string
  /** For what belongs to the user and the machine but not to one user-data folder. */
  readonly machineData: string
}

export function systemFolders(name: string, env: Environment, platform = process.platform): SystemFolders {
  const home = env.HOME || homedir()
  if (platform === 'darwin') {
    const library = join(home, 'Library')
    return {
      home,
      userData: join(library, 'Application Support', name),
      logs: join(library, 'Logs', name),
      machineData: join(library, 'Application Support', `${name} Machine`),
    }
  }
  const base = (variable: string, usual: string): string => {
    const value = env[variable]
    // The rules for these variables say that a relative path is to be ignored.
    return value !== undefined && isAbsolute(value) ? value : join(home, usual)
  }
  return {
    home,
    userData: join(base('XDG_CONFIG_HOME', '.config'), name),
    logs: base('XDG_STATE_HOME', join('.local', 'state')),
    machineData: join(base('XDG_DATA_HOME', join('.local', 'share')), name),
  }
}
