import { desktop } from '../desktop'
import { logExitInitiator } from '../observe/exit/exit-path'

/** Ends the process at once, without the shutdown's steps, and starts the application again. */
export function relaunchApp(): void {
  logExitInitiator('user-requested relaunch')
  desktop().app.relaunch()
  desktop().app.exit(0)
}
