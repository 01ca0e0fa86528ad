/**
 * `npm run explain FILE`: prints what has become of each change that the two AIs proposed in a stored `question.json`, and
 * where the user reads of it.
 */
import { readFileSync } from 'node:fs'
import { resolve } from 'node:path'
import { ensurePackages, root, say } from './steps.mjs'

const [file] = process.argv.slice(2)
if (file === undefined) {
  say('Which file? npm run explain path/to/question.json')
  process.exit(1)
}
ensurePackages()
const { runnerImport } = await import('vite')
const { module } = await runnerImport(`${root}/test/support/questions/explained.ts`, {
  configFile: false,
  root,
})
try {
  const question = JSON.parse(readFileSync(resolve(process.env.INIT_CWD ?? '', file), 'utf8'))
  if (!Array.isArray(question?.versions)) throw new Error('it holds no question')
  say(module.explained(question))
} catch (error) {
  say(`${file} cannot be explained: ${error.message}`)
  process.exit(1)
}
