/** What the application tells its desktop layer about itself. */
import type { Environment } from './system/outside-program'

export type ChromiumShellOptions = {
  readonly name: string
  readonly version: string
  /** The folder that holds the application's package.json. */
  readonly appPath: string
  readonly isPackaged: boolean
  /** Whether this is the build of the platform's application store. */
  readonly isStoreBuild: boolean
  /** The command line of the process, as in `process.argv`. */
  readonly argv: readonly string[]
  readonly env: Environment
}
