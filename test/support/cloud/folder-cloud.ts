/** The stand-in cloud as a folder, with a helper executable for each device that uses it. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { build } from 'vite'
import type { HelperOp } from '../../../src/sync/protocol/messages'
import { scratchFolder } from '../scratch-folder'
import { folderStorage } from './folder-storage'
import type { HelperSetup } from './helper-program'
import { type CloudLimits, type Fault, type FaultOptions, StandInCloud } from './stand-in-cloud'

type StandInHelper = {
  /** The value for `KESTRANE_CLOUDHELPER_PATH`. */
  readonly path: string
  /** Of its latest start. */
  pid(): number | null
  env(): Readonly<Record<string, string>> | null
  /** What it has been asked for, over all its starts. */
  ops(): string[]
  /** Hits only this helper. */
  failNext(op: HelperOp | '*', fault: Fault, options?: FaultOptions): void
}

const PROGRAM = await bundledProgram()

export class FolderCloud extends StandInCloud {
  constructor(
    limits: CloudLimits = {},
    readonly folder = scratchFolder(),
  ) {
    super(folderStorage(folder), limits)
  }

  /** `device` is a folder of the helper's own. */
  helper(device = scratchFolder()): StandInHelper {
    const path = join(device, 'helper.cjs')
    const startFile = join(device, 'start.json')
    const opsFile = join(device, 'ops.txt')
    const setup: HelperSetup = { folder: this.folder, limits: this.limits, device, startFile, opsFile }
    writeFileSync(path, `#!${process.execPath}\nconst SETUP = ${JSON.stringify(setup)};\n${PROGRAM}`, {
      mode: 0o755,
    })
    const textOf = (file: string) => (existsSync(file) ? readFileSync(file, 'utf8') : '')
    const start = () => JSON.parse(textOf(startFile) || '{}')
    return {
      path,
      pid: () => start().pid ?? null,
      env: () => start().env ?? null,
      ops: () => textOf(opsFile).split('\n').slice(0, -1),
      failNext: (op, fault, options) => this.failNext(op, fault, { ...options, device }),
    }
  }
}

async function bundledProgram(): Promise<string> {
  const built = await build({
    configFile: false,
    logLevel: 'silent',
    build: {
      ssr: fileURLToPath(new URL('./helper-program.ts', import.meta.url)),
      write: false,
      rolldownOptions: { output: { format: 'cjs' } },
    },
  })
  if (!('output' in built)) throw new Error('The stand-in helper was not built into one file.')
  return built.output[0].code
}
