/**
 * In the App Store build the helper is a native library inside this process. It hands over three descriptors,
 * and here they are made to look like a child process.
 */
import { EventEmitter } from 'node:events'
import { closeSync, existsSync } from 'node:fs'
import { Socket } from 'node:net'
import { join } from 'node:path'
import type { Duplex } from 'node:stream'
import { z } from 'zod'
import { isRecord } from '../../shared/basics/is-record'
import type { HelperChild, HelperStreams, SpawnHelper } from './helper-child'

type Role = keyof HelperStreams

export type NativeAccess = {
  readonly exists: (path: string) => boolean
  /** Gives the library's exports. */
  readonly load: (path: string) => unknown
  readonly streamOf: (descriptor: number, role: Role) => Duplex
  readonly close: (descriptor: number) => void
}

const systemAccess: NativeAccess = {
  exists: existsSync,
  load(path) {
    const library = { exports: {} }
    process.dlopen(library, path)
    return library.exports
  },
  streamOf: (fd, role) => new Socket({ fd, readable: role !== 'stdin', writable: role === 'stdin' }),
  close: closeSync,
}

const descriptor = z.int().nonnegative()
const descriptorsSchema = z.object({ stdin: descriptor, stdout: descriptor, stderr: descriptor })

export function resolveInProcessHelperPath(resourcesPath: string | undefined): string | null {
  return resourcesPath ? join(resourcesPath, 'CloudHelper.node') : null
}

/** Starts one run of the library at that path. */
type NativeStarter = (path: string) => HelperStreams

export function nativeStarter(replaced: Partial<NativeAccess> = {}): NativeStarter {
  const access = { ...systemAccess, ...replaced }
  const entries = new Map<string, () => unknown>()
  return (path) => {
    const start = entries.get(path) ?? loadAddon(path, access)
    entries.set(path, start)
    const descriptors = descriptorsSchema.safeParse(start())
    if (!descriptors.success) throw badAddon()
    return streamsOf(descriptors.data, access)
  }
}

/** The library shares this process's environment, so arguments and options have no use. */
export function inProcessSpawn(start: NativeStarter): SpawnHelper {
  return (path) => new InProcessChild(start(path))
}

function loadAddon(path: string, access: NativeAccess): () => unknown {
  if (!access.exists(path)) throw Object.assign(new Error('notInstalled'), { code: 'ENOENT' })
  const addon = access.load(path)
  if (!isRecord(addon) || typeof addon.start !== 'function') throw badAddon()
  return addon.start.bind(addon)
}

function badAddon(): Error {
  return Object.assign(new Error('badAddon'), { code: 'EBADADDON' })
}

function streamsOf(descriptors: Readonly<Record<Role, number>>, access: NativeAccess): HelperStreams {
  const made = new Map<Role, Duplex>()
  const wrap = (role: Role) => {
    const stream = access.streamOf(descriptors[role], role)
    made.set(role, stream)
    return stream
  }
  try {
    return { stdin: wrap('stdin'), stdout: wrap('stdout'), stderr: wrap('stderr') }
  } catch (error) {
    for (const role of ['stdin', 'stdout', 'stderr'] as const) {
      try {
        if (made.has(role)) made.get(role)?.destroy()
        else access.close(descriptors[role])
      } catch {
        // The first failure is the one to tell.
      }
    }
    throw error
  }
}

class InProcessChild extends EventEmitter implements HelperChild {
  readonly pid = process.pid
  readonly stdin: HelperStreams['stdin']
  readonly stdout: HelperStreams['stdout']
  readonly stderr: HelperStreams['stderr']
  private openOutputs = 2
  private killedWith: NodeJS.Signals | null = null

  constructor(streams: HelperStreams) {
    super()
    this.stdin = streams.stdin
    this.stdout = streams.stdout
    this.stderr = streams.stderr
    for (const output of [this.stdout, this.stderr]) {
      // A failed output closes, and that is told.
      output.on('error', () => {})
      output.once('close', () => this.onOutputClosed())
    }
  }

  /** No signal is sent, for the process is our own: the library loses its streams. */
  kill(signal: NodeJS.Signals = 'SIGTERM'): boolean {
    if (this.openOutputs === 0 || this.killedWith !== null) return false
    this.killedWith = signal
    for (const stream of [this.stdin, this.stdout, this.stderr]) stream.destroy()
    return true
  }

  private onOutputClosed(): void {
    this.openOutputs -= 1
    if (this.openOutputs > 0) return
    this.stdin.destroy()
    const code = this.killedWith === null ? 0 : null
    this.emit('exit', code, this.killedWith)
    this.emit('close', code, this.killedWith)
  }
}
