/** What the start-up, the window, the shutdown and the exit observers know of each other's progress. */
import type { ShellWindow } from '../shell/shell'
import type { LastBreathWriter } from './observe/exit/last-breath'
import type { MainServices } from './services-types'

type MainState = {
  /** Set by the first quit request. */
  shutdownStarted: boolean
  /** The next quit request goes through. */
  shutdownComplete: boolean
  /** Removes every request handler; null until they are registered. */
  removeIpc: (() => void) | null
  /** The window made last, until it closes. */
  mainWindow: ShellWindow | null
  /** Makes a window; null until handlers and menu are in place. */
  openWindow: (() => void) | null
  /** Null until every service was built. */
  services: MainServices | null
  /** This run's last-breath file, when it could be opened. */
  lastBreath: LastBreathWriter | null
}

export const mainState: MainState = {
  shutdownStarted: false,
  shutdownComplete: false,
  removeIpc: null,
  mainWindow: null,
  openWindow: null,
  services: null,
  lastBreath: null,
}

/** The services, when they were built; never builds them. */
export function currentServices(): MainServices | null {
  return mainState.services
}
