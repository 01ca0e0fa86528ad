/** `npm run demo`: opens the application on a throw-away profile, with scripted models in place of the vendors'. */
import { mkdtempSync, rmSync } from 'node:fs'
import { constants, tmpdir } from 'node:os'
import { join } from 'node:path'
import { runWithSuccessors } from './run-quietly.mjs'
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

const { runnerImport } = await import('vite')
const { module } = await runnerImport(join(root, 'test/support/app/demo.ts'), { configFile: false, root })
const main = join(root, 'dist/main/index.js')

// A signal must not end this process before it has removed the profile.
let signalled = null
const interrupted = new AbortController()
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
  process.on(signal, () => {
    signalled = signal
    interrupted.abort()
  })
}

const folder = mkdtempSync(join(tmpdir(), 'palimore-demo-'))
// The browser's crash reporter may still be writing for a moment.
process.on('exit', () => rmSync(folder, { recursive: true, force: true, maxRetries: 20 }))

const demo = await module.startDemo(folder)
const questions = await demo.prepareProfile(interrupted.signal).catch((error) => {
  // An interrupted preparation ends early.
  if (signalled === null) throw error
})
if (signalled !== null) process.exit(128 + constants.signals[signalled])

say('This is a demonstration. The window opens with finished questions, and these can be asked in it:')
for (const question of questions) say(`  ${question}`)
say('Ask the last one in the Deep tier, to see one reply made out of two.')
say('The models are scripted. No vendor or site is reached, and nothing is paid for.')
say(`Close the window to end it. What you do is kept in ${folder} until then.`)

const args = [`--user-data-dir=${demo.env.KESTRANE_E2E_USER_DATA}`, ...process.argv.slice(2)]
process.exitCode = await runWithSuccessors(module.processesWith, main, args, demo.env)
await demo.close()
