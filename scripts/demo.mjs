/** `npm run demo`: opens the application on a throw-away profile, with scripted models in place of the vendors'. */
import { mkdtempSync, rmSync } from 'node:fs'
import { constants, tmpdir } from 'node:os'
import { join } from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { runQuietly } from './run-quietly.mjs'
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

// Clearing all data restarts the application. The new process is no child of this one, but it keeps its arguments.
const ownSwitch = `--user-data-dir=${demo.env.KESTRANE_E2E_USER_DATA}`
process.exitCode = await runQuietly(main, [ownSwitch, ...process.argv.slice(2)], demo.env)
await seeOut(`${main} ${ownSwitch}`)
await demo.close()

/** Waits until no process has these words in its command line; passes on a signal that this one gets meanwhile. */
async function seeOut(words) {
  const told = new Set()
  for (let left = module.processesWith(words); left.length > 0; left = module.processesWith(words)) {
    for (const { pid } of left) {
      if (signalled === null || told.has(pid)) continue
      told.add(pid)
      askToEnd(pid)
    }
    await sleep(500)
  }
}

function askToEnd(pid) {
  try {
    process.kill(pid)
  } catch {
    // It has just ended by itself.
  }
}
