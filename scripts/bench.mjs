/** `npm run bench`: measures speed and memory, and says where an aim is missed. */
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

const { runnerImport } = await import('vite')
for (const subject of ['application', 'seat-stream', 'answer-model']) {
  const { module } = await runnerImport(`${root}/test/bench/${subject}.ts`, { configFile: false, root })
  say(`\n${subject}`)
  for (const row of await module.run()) say(`  ${line(row)}`)
}

function line({ name, value, unit, limit }) {
  const shown = `${name.padEnd(40)} ${value.toFixed(value < 10 ? 2 : 0).padStart(7)} ${unit}`
  if (limit === undefined) return shown
  return `${shown.padEnd(56)} aim ${limit}${value > limit ? '  MISSED' : ''}`
}
