/** Ends a process together with everything that it has started. */
import { execFile } from 'node:child_process'
import { setTimeout as sleep } from 'node:timers/promises'
import { promisify } from 'node:util'
import { childrenInProcFiles, procFilesCanStandIn } from './proc-files'
import { processExists, signalProcess } from './signals'
import { toolEnvironment } from './tool-environment'

type ChildLister = (pid: number) => Promise<readonly number[]>

type KillOptions = {
  readonly listChildren?: ChildLister
  /** Whether a tree too deep to be listed whole is an error. */
  readonly strict?: boolean
  /** The time between asking a process to end and ending it. */
  readonly graceMs?: number
  /** Tells that the root has been reaped; from then on its number may be somebody else's. */
  readonly rootEnded?: () => boolean
}

const SCOPE = 'officeRender.killProcessTree'
const LIMITS = Object.freeze({ graceMs: 1_000, depth: 8, pgrepMs: 2_000 })

/** Gives the processes that it aimed at: the root, then its descendants, depth first. */
export async function killProcessTree(pid: number, options: KillOptions = {}): Promise<readonly number[]> {
  const { listChildren = pgrepChildren, strict = false, graceMs = LIMITS.graceMs, rootEnded } = options

  async function descendants(parent: number, depth: number): Promise<number[]> {
    if (depth > LIMITS.depth) {
      if (strict) throw new Error('OfficeDescendantDepthUnconfirmed')
      return []
    }
    const found: number[] = []
    for (const child of await listChildren(parent))
      found.push(child, ...(await descendants(child, depth + 1)))
    return found
  }

  const targets = rootEnded?.() ? [pid] : [pid, ...(await descendants(pid, 0))]
  const ours = () => (rootEnded?.() ? targets.slice(1) : targets)
  for (const target of ours()) signalProcess(target, 'SIGTERM', SCOPE)
  await sleep(graceMs)
  for (const target of ours()) if (processExists(target, SCOPE)) signalProcess(target, 'SIGKILL', SCOPE)
  return targets
}

/** Throws unless the list is certain. */
export async function strictPgrepChildren(pid: number): Promise<readonly number[]> {
  const children = (await pgrep(pid)).map(Number)
  if (children.every((child) => Number.isSafeInteger(child) && child > 1)) return children
  throw new Error('OfficeDescendantListInvalid')
}

/** Does its best: children that cannot be listed count as none. */
export async function pgrepChildren(pid: number): Promise<readonly number[]> {
  const words = await pgrep(pid).catch(() => [])
  return words.map((word) => Number.parseInt(word, 10)).filter((child) => child > 0)
}

async function pgrep(parent: number): Promise<readonly string[]> {
  try {
    const options = { timeout: LIMITS.pgrepMs, env: toolEnvironment() }
    const { stdout } = await promisify(execFile)('pgrep', ['-P', String(parent)], options)
    return stdout.match(/\S+/g) ?? []
  } catch (error) {
    const foundNone = error instanceof Error && 'code' in error && error.code === 1
    if (foundNone) return []
    if (procFilesCanStandIn(error)) return childrenInProcFiles(parent)
    throw error
  }
}
