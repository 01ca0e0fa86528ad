/** `npm run bench [subject …]`: measures speed and memory, and says where an aim is missed. */
import { readdirSync } from 'node:fs'
import { ensureBrowser, ensureBuild, ensurePackages, root, say } from './steps.mjs'

ensurePackages()
ensureBrowser()
ensureBuild()

const { runnerImport } = await import('vite')
const all = readdirSync(`${root}/test/bench`).flatMap((name) => /^(.+)\.bench\.ts$/.exec(name)?.[1] ?? [])
const named = process.argv.slice(2)
for (const subject of named.length > 0 ? named : all) {
  const { module } = await runnerImport(`${root}/test/bench/${subject}.bench.ts`, { configFile: false, root })
  say(`\n${subject}`)
  for (const row of await module.run()) say(`  ${line(row)}`)
}

function line({ name, value, unit, limit }) {
  const shown = `${name.padEnd(40)} ${value.toFixed(value < 10 ? 2 : 0).padStart(7)} ${unit}`
  if (limit === undefined) return shown
  return `${shown.padEnd(56)} aim ${limit}${value > limit ? '  MISSED' : ''}`
}
