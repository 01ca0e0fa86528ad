/** The main script: puts the application on the desktop and starts it. */
import { existsSync } from 'node:fs'
import { createRequire } from 'node:module'
import { join } from 'node:path'
import { EDITION, PRODUCT_NAME } from '../shared/product'
import { createChromiumShell } from '../shell/chromium/chromium-shell'
import { provideDesktop } from './desktop'
import { RELEASE_VARIANT } from './product'
import { startMain } from './startup'

for (const [marker, value] of [
  ['__Q5_EDITION__', EDITION],
  ['__Q5_RELEASE_VARIANT__', RELEASE_VARIANT],
] as const) {
  Object.defineProperty(globalThis, marker, { value })
}

const appPath = join(import.meta.dirname, '../..')
const { version }: { version: string } = createRequire(import.meta.url)('../../package.json')

provideDesktop(
  createChromiumShell({
    name: PRODUCT_NAME,
    version,
    appPath,
    // What is handed to people carries the built files only, not what they are built with.
    isPackaged: !existsSync(join(appPath, 'vite.config.ts')),
    isStoreBuild: false,
    argv: process.argv,
    env: process.env,
  }),
)
startMain({ observed: true })
