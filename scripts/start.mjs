/** `npm start`: sets up what is missing and opens the application. */
import { join } from 'node:path'
import { runQuietly } from './run-quietly.mjs'
import { ensureBrowser, ensureBuild, ensurePackages, root } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()
process.exitCode = await runQuietly(join(root, 'dist/main/index.js'), process.argv.slice(2))
