/** Who uses the application, and which build of it. */
import { execFile } from 'node:child_process'
import { readFileSync } from 'node:fs'
import { userInfo } from 'node:os'
import { dirname, join } from 'node:path'
import { promisify } from 'node:util'
import { isRecord } from '../../shared/basics/is-record'
import { parseJson } from '../../shared/basics/parse-json'
import type { SystemIdentity } from '../../shared/ipc/answer-types'
import { desktop } from '../desktop'

type IdentityRuntime = {
  readonly platform: NodeJS.Platform
  readonly username: () => string
  /** Runs a program without a shell; resolves with its standard output. */
  readonly exec: (path: string, args: readonly string[], options: typeof EXEC_OPTIONS) => Promise<string>
}

const EXEC_OPTIONS = Object.freeze({ encoding: 'utf8', maxBuffer: 64 * 1024, timeout: 3_000 } as const)

const systemRuntime: IdentityRuntime = {
  platform: process.platform,
  username: () => userInfo().username,
  exec: async (path, args, options) => (await promisify(execFile)(path, args, options)).stdout,
}

export async function getSystemIdentity(
  version: string,
  build: string,
  runtime: IdentityRuntime = systemRuntime,
): Promise<Omit<SystemIdentity, 'keyPlace'>> {
  const login = runtime.username()
  const fullName = runtime.platform === 'darwin' ? await macFullName(login, runtime) : ''
  return { osFullName: fullName || login, appVersion: version, appBuild: build }
}

/** The full name that macOS keeps for a login; empty when it has none or cannot be asked. */
async function macFullName(login: string, { exec }: IdentityRuntime): Promise<string> {
  const output = async (path: string, ...args: string[]): Promise<string> => {
    try {
      return await exec(path, args, EXEC_OPTIONS)
    } catch {
      return ''
    }
  }
  const name = (await output('/usr/bin/id', '-F', login)).trim()
  return name || parseDsclRealName(await output('/usr/bin/dscl', '.', '-read', `/Users/${login}`, 'RealName'))
}

/** The name in "RealName: Ada Lovelace"; a long name stands on lines of its own below "RealName:". */
export function parseDsclRealName(output: string): string {
  const label = /^[^:\n]*:/.exec(output)?.[0] ?? ''
  if (label.slice(0, -1).trim() !== 'RealName') return ''
  const lines = output.slice(label.length).split('\n')
  return lines
    .map((line) => line.trim())
    .filter((line) => line !== '')
    .join(' ')
}

export function appVersion(): string {
  const { app } = desktop()
  if (app.isPackaged) return app.version
  const text = readText(join(app.appPath, 'package.json'))
  const description = parseJson(text)
  if (isRecord(description) && typeof description['version'] === 'string') return description['version']
  // An application folder without a readable description: the shell knows a version too.
  return app.version
}

export function appBuild(): string {
  const { app } = desktop()
  if (!app.isPackaged) return readText(join(app.appPath, 'BUILD')).trim()
  const properties = readText(join(dirname(app.resourcesPath), 'Info.plist'))
  const build = /<key>CFBundleVersion<\/key>\s*<string>([^<]*)<\/string>/.exec(properties)?.[1] ?? ''
  return build.trim()
}

function readText(path: string): string {
  try {
    return readFileSync(path, 'utf8')
  } catch {
    return ''
  }
}
