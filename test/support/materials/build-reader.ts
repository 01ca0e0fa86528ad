/** Runs before the unit tests: builds the reader child from the sources as they are now, for this run alone. */
import { mkdirSync, mkdtempSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { createBuilder } from 'vite'
import type { TestProject } from 'vitest/node'

export default async function buildReader(project: TestProject): Promise<() => void> {
  // Inside the project, where the child finds its packages.
  const cache = join(project.config.root, '.cache')
  mkdirSync(cache, { recursive: true })
  const outDir = mkdtempSync(join(cache, 'reader-'))
  process.env['KESTRANE_E2E_READER_BUILD'] = outDir

  const build = async () => {
    const { NODE_ENV } = process.env
    const builder = await createBuilder({
      logLevel: 'error',
      environments: { reader: { build: { outDir } } },
    })
    const { reader } = builder.environments
    // Without the child its own tests fail, and all the others can still run.
    if (reader) await builder.build(reader).catch((error) => project.vitest.logger.error(String(error)))
    // The build has set its own, which the tests would inherit.
    process.env.NODE_ENV = NODE_ENV
  }
  await build()
  project.onTestsRerun(build)
  return () => rmSync(outDir, { recursive: true, force: true })
}
