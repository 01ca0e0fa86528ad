/** What the start-up, the window, the shutdown and the exit observers know of each other's progress. */
import type { ShellWindow } from '../shell/shell'
import type { LastBreathWriter } from './observe/last-breath'

export type MainState = {
  /** Set by the first quit request. */
  shutdownStarted: boolean
  /** The next quit request goes through. */
  shutdownComplete: boolean
  /** Removes every request handler; null until they are registered. */
  removeIpc: (() => void) | null
  /** The window made last, until it closes. */
  mainWindow: ShellWindow | null
  /** Handlers and menu are in place, so a window can be made. */
  mainUiReady: boolean
  /** This run's last-breath file, when it could be opened. */
  lastBreath: LastBreathWriter | null
}

export const mainState: MainState = {
  shutdownStarted: false,
  shutdownComplete: false,
  removeIpc: null,
  mainWindow: null,
  mainUiReady: false,
  lastBreath: null,
}
