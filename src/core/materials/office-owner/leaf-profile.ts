/** The macOS sandbox profile under which the helper runs the leaf: all is denied but what is named here. */
import { dirname, resolve } from 'node:path'

const SYSTEM_ROOTS = ['/System', '/usr', '/bin', '/Library', '/private/etc', '/private/var/db']
const HOMEBREW_ROOT = '/opt/homebrew'
const READABLE_FILES = ['/', '/dev/null', '/dev/random', '/dev/urandom']

const BASE_SERVICES = [
  'com.apple.cfprefsd.daemon',
  'com.apple.cfprefsd.agent',
  'com.apple.FontObjectsServer',
  'com.apple.FontWorker',
  'com.apple.system.logger',
  'com.apple.logd',
]

const APPLICATION_SERVICES = [
  'com.apple.windowserver.active',
  'com.apple.coreservices.launchservicesd',
  'com.apple.CoreServices.coreservicesd',
  'com.apple.distributed_notifications@Uv3',
  'com.apple.tccd',
  'com.apple.tccd.system',
  'com.apple.CARenderServer',
  'com.apple.hiservices-xpcservice',
  'com.apple.lsd.mapdb',
]

/** The office program inside its application bundle, which needs more of the system than a plain tool. */
export function isOfficeApplication(leaf: string): boolean {
  return leaf.endsWith('/Contents/MacOS/soffice')
}

export function officeLeafProfile(
  leaf: string,
  helper: string,
  ownedRoot?: string,
  ipcFolder?: string,
): string {
  const isApplication = isOfficeApplication(leaf)
  const codeRoots = [
    ...SYSTEM_ROOTS,
    isApplication ? resolve(dirname(leaf), '../..') : dirname(leaf),
    dirname(helper),
    ...(leaf.startsWith(`${HOMEBREW_ROOT}/`) ? [HOMEBREW_ROOT] : []),
  ]
  const readRoots = ownedRoot ? [...codeRoots, ownedRoot] : codeRoots
  const writeRoots = [ownedRoot, ipcFolder].flatMap((folder) => folder ?? [])
  const services = isApplication ? [...BASE_SERVICES, ...APPLICATION_SERVICES] : BASE_SERVICES
  // The office program opens each folder above a path when it resolves aliases.
  const ancestors = [...new Set(readRoots.flatMap(ancestorsOf))]

  return [
    '(version 1)',
    '(deny default)',
    allow('process-exec', literal(helper), literal(leaf)),
    allow('sysctl-read'),
    allow('process-info*'),
    allow('file-read-metadata'),
    allow(
      'file-read-data',
      ...ancestors.map((folder) => `(require-all ${literal(folder)} (vnode-type DIRECTORY))`),
    ),
    ...(isApplication ? [allow('mach-register')] : []),
    allow('file-read*', ...READABLE_FILES.map(literal), ...readRoots.map(subpath)),
    // Never the owned root: what the leaf can write, it must not be able to load as code.
    allow('file-map-executable', ...codeRoots.map(subpath)),
    allow('file-write*', literal('/dev/null'), ...writeRoots.map(subpath)),
    ...(ipcFolder
      ? [allow('network-bind network-inbound network-outbound', `(local unix-socket ${subpath(ipcFolder)})`)]
      : []),
    allow('mach-lookup', ...services.map((name) => `(global-name ${JSON.stringify(name)})`)),
  ].join('\n')
}

/** Without a filter the operation is granted for everything. */
function allow(operations: string, ...filters: readonly string[]): string {
  return `(${['allow', operations, ...filters].join(' ')})`
}

function literal(path: string): string {
  return `(literal ${JSON.stringify(path)})`
}

function subpath(path: string): string {
  return `(subpath ${JSON.stringify(path)})`
}

/** Every folder above a path but the root. */
function ancestorsOf(path: string): string[] {
  const parent = dirname(path)
  return parent === dirname(parent) ? [] : [parent, ...ancestorsOf(parent)]
}
