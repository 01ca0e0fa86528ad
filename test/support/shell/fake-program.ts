/** A program that only writes down how it was called, to stand in for one of the system's. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

type ProgramCall = { readonly args: readonly string[]; readonly env: Readonly<Record<string, string>> }

/**
 * Creates the program in `folder`, which the caller puts on the PATH. `calls` reads what it has been called
 * with so far.
 */
export function fakeProgram(folder: string, name: string, exitCode = 0): { calls(): readonly ProgramCall[] } {
  const log = join(folder, `${name}.calls`)
  const body = `
    const { appendFileSync } = require('node:fs')
    const call = { args: process.argv.slice(2), env: process.env }
    appendFileSync(${JSON.stringify(log)}, JSON.stringify(call) + '\\n')
    process.exit(${exitCode})`
  writeFileSync(join(folder, name), `#!${process.execPath}\n${body}`, { mode: 0o755 })
  return {
    calls: () =>
      existsSync(log)
        ? readFileSync(log, 'utf8')
            .split('\n')
            .slice(0, -1)
            .map((line): ProgramCall => JSON.parse(line))
        : [],
  }
}
