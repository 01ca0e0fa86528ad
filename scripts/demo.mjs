/** `npm run demo`: opens the application on a throw-away profile, with scripted models in place of the vendors'. */
import { mkdtempSync, rmSync } from 'node:fs'
import { constants, tmpdir } from 'node:os'
import { join } from 'node:path'
import { runQuietly } from './run-quietly.mjs'
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'test/support/demo.ts'), { configFile: false, root })
const main = join(root, 'dist/main/index.js')

// A signal must not end this process before it has removed the profile.
let signalled = null
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => (signalled = signal))

const folder = mkdtempSync(join(tmpdir(), 'palimore-demo-'))
// The browser's crash reporter may still be writing for a moment.
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 }))

const demo = await module.startDemo(folder)
await module.prepareProfile(main, demo.env).catch((error) => {
  // Ctrl+C reaches the hidden run too, which then ends early.
  if (signalled === null) throw error
})
if (signalled !== null) process.exit(128 + constants.signals[signalled])

say('This is a demonstration. The models are scripted: whatever you ask, they answer this question,')
for (const question of module.QUESTIONS) say(`  ${question}`)
say('with made-up figures and sources. No vendor or site is reached, and nothing is paid for.')
say(`Close the window to end it. What you do is kept in ${folder} until then.`)

process.exitCode = await runQuietly(main, process.argv.slice(2), demo.env)
await demo.close()
