/** The proxy that leads to the vendors: the one that the environment names, else on a Mac the one of its settings. */
import { type Environment, runProgram } from '../system/outside-program'

/** Empty texts stand for none. */
export type ProxySettings = {
  readonly httpProxy: string
  readonly httpsProxy: string
  /** Hosts that are reached directly, with commas between them. */
  readonly noProxy: string
}

const SCUTIL = '/usr/sbin/scutil'
const READ_DEADLINE_MS = 2_000

export async function proxySettings(
  env: Environment,
  platform = process.platform,
  readMac: (env: Environment) => Promise<string> = readMacSettings,
): Promise<ProxySettings> {
  const httpProxy = proxyAddress(env['http_proxy'] ?? env['HTTP_PROXY'])
  const httpsProxy = proxyAddress(env['https_proxy'] ?? env['HTTPS_PROXY'])
  const noProxy = env['no_proxy'] ?? env['NO_PROXY'] ?? ''
  if (platform !== 'darwin' || httpProxy !== '' || httpsProxy !== '')
    return { httpProxy, httpsProxy, noProxy }
  // Without an answer the vendors are tried directly, which tells the user more than a request that never leaves.
  return macProxy(await readMac(env).catch(() => ''))
}

function readMacSettings(env: Environment): Promise<string> {
  return runProgram(SCUTIL, ['--proxy'], { env, deadlineMs: READ_DEADLINE_MS })
}

/** Reads lines such as "  HTTPSProxy : proxy.example", and "    0 : *.local" in the list of exceptions. */
function macProxy(printed: string): ProxySettings {
  const entries = new Map(
    [...printed.matchAll(/^\s*(\w+) : (.+?)\s*$/gm)].map(([, name = '', value = '']) => [name, value]),
  )
  const host = entries.get('HTTPSEnable') === '1' ? entries.get('HTTPSProxy') : undefined
  const port = entries.get('HTTPSPort')
  const exceptions = /ExceptionsList : <array> \{([^}]*)\}/.exec(printed)?.[1] ?? ''
  return {
    httpProxy: '',
    httpsProxy: host === undefined ? '' : proxyAddress(port === undefined ? host : `${host}:${port}`),
    noProxy: [...exceptions.matchAll(/: (\S+)/g)].map(([, entry]) => entry).join(),
  }
}

/** A proxy is often given without its scheme, such as "127.0.0.1:8080". */
function proxyAddress(value: string | undefined): string {
  if (value === undefined || value === '') return ''
  return value.includes('://') ? value : `http://${value}`
}
