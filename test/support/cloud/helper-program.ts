/** The stand-in for the native cloud helper: the line protocol on the standard streams, over a folder. */
import { appendFileSync, writeFileSync } from 'node:fs'
import { createInterface } from 'node:readline'
import { MAX_LINE_BYTES, PROTOCOL_VERSION } from '../../../src/sync/protocol/limits'
import { folderStorage } from './folder-storage'
import { type CloudLimits, StandInCloud, type WireRequest } from './stand-in-cloud'

export type HelperSetup = {
  readonly folder: string
  readonly limits: CloudLimits
  readonly device: string
  /** Where it writes down its process id and environment, and the operations that it was asked for. */
  readonly startFile: string
  readonly opsFile: string
}

/** Written into the executable, which gets neither arguments nor variables. */
declare const SETUP: HelperSetup

const cloud = new StandInCloud(folderStorage(SETUP.folder), SETUP.limits)

function say(message: object): void {
  process.stdout.write(`${JSON.stringify({ v: PROTOCOL_VERSION, ...message })}\n`)
}

function answer(line: string): void {
  const request: WireRequest & { id: string; clearGeneration: number } = JSON.parse(line)
  const { id, clearGeneration } = request
  const served = cloud.serve(request, SETUP.device)
  appendFileSync(SETUP.opsFile, `${request.op}\n`)
  if ('result' in served) {
    say({ id, clearGeneration, ok: true, result: served.result })
  } else if (served.fault === 'crash') {
    process.exit(1)
  } else if (served.fault === 'badFrame') {
    // As many as it takes to be given up.
    process.stdout.write('not JSON\n'.repeat(3))
  } else if (served.fault !== 'hang') {
    say({
      id,
      clearGeneration,
      ok: false,
      error: { ...served.fault, message: served.fault.message ?? served.fault.kind },
    })
  }
}

writeFileSync(SETUP.startFile, JSON.stringify({ pid: process.pid, env: process.env }))
say({
  type: 'hello',
  helper: 'stand-in',
  helperVersion: '1',
  pid: process.pid,
  maxLineBytes: MAX_LINE_BYTES,
  bundleId: null,
  container: null,
  environment: null,
  entitlementsReadable: false,
})
createInterface({ input: process.stdin }).on('line', answer)
