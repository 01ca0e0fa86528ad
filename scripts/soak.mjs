/** `npm run soak [seed [kills]]`: kills the application at random moments, fills its disk, and says what was lost. */
import { constants } from 'node:os'
import { join } from 'node:path'
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

const [seed = 1, kills = 200, ...more] = process.argv.slice(2).map(Number)
if (more.length > 0 || ![seed, kills].every((number) => Number.isSafeInteger(number) && number >= 0)) {
  say('Usage: npm run soak [seed [kills]], both whole numbers')
  process.exit(2)
}

ensurePackages()
ensureBrowser()
ensureBuild()

// The applications, the profiles and the small disk are removed when this process exits, which a signal would skip.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => process.exit(128 + constants.signals[signal]))
}

const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'test/soak/soak.ts'), { configFile: false, root })
process.exit((await module.soak({ seed, kills, say })) ? 0 : 1)
