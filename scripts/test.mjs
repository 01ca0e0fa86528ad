/**
 * `npm test`: sets up what is missing, then runs the checks, the unit tests and the end-to-end tests. `npm test -- unit`
 * runs the unit tests alone.
 */
import { spawnSync } from 'node:child_process'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ensureBrowser, ensureBuild, ensurePackages, root, run, say } from './steps.mjs'

const unitAlone = process.argv[2] === 'unit'

ensurePackages()
if (!unitAlone) {
  ensureBrowser()
  say('Checking types and style …')
  run(process.execPath, ['node_modules/typescript/bin/tsc', '-b', '--stopBuildOnErrors'])
  run(process.execPath, ['node_modules/@biomejs/biome/bin/biome', 'check', '--error-on-warnings', '.'])
  ensureBuild()
}

// The tests' own folders lie in one that goes with them.
const scratch = mkdtempSync(join(tmpdir(), 'palimore-'))
const results = (unitAlone ? ['unit'] : ['unit', 'components', 'e2e']).map(runTests)
rmSync(scratch, { recursive: true, force: true })
// Each run's own report is long: what went wrong is told again where one looks for it.
for (const fault of results.flatMap(({ faults }) => faults)) say(`${fault}\n`)
const sum = (count) => results.reduce((total, result) => total + result[count], 0)
say(`${sum('passed')} passed, ${sum('failed')} failed`)
process.exit(results.every(({ succeeded }) => succeeded) && sum('passed') > 0 ? 0 : 1)

function runTests(project) {
  const report = join(root, '.cache', `${project}.json`)
  mkdirSync(join(root, '.cache'), { recursive: true })
  rmSync(report, { force: true })
  const reporters = ['--reporter=default', '--reporter=json', `--outputFile.json=${report}`]
  const { status } = spawnSync(
    process.execPath,
    ['node_modules/vitest/vitest.mjs', 'run', '--project', project, ...reporters],
    { cwd: root, stdio: 'inherit', env: { ...process.env, TMPDIR: scratch } },
  )
  try {
    const { numPassedTests, numFailedTests, testResults } = JSON.parse(readFileSync(report, 'utf8'))
    const faults = testResults.flatMap((file) => [
      ...(file.message ? [`FAILED: ${file.name}\n${file.message}`] : []),
      ...file.assertionResults.flatMap(({ status, fullName, failureMessages }) => {
        if (failureMessages.length === 0) return []
        const outcome = status === 'failed' ? 'FAILED' : 'PASSED ONLY WHEN TRIED AGAIN'
        return [`${outcome}: ${file.name}\n${fullName}\n${failureMessages[0]}`]
      }),
    ])
    return { succeeded: status === 0, passed: numPassedTests, failed: numFailedTests, faults }
  } catch {
    return { succeeded: false, passed: 0, failed: 0, faults: [`FAILED: no report of "${project}"`] }
  }
}
