/**
 * What the composition root holds of the cloud: the port over the right helper, the tie between the setting and
 * the host's switch, and the order in which all of it is taken down. Building it starts nothing.
 */
import { afterMs, resultWithin } from '../../core/tasks/after'
import { SYNC_ENABLED_SETTING_KEY } from '../../shared/settings'
import { errorKindOf } from '../error-kind'
import { neverThrowing, type SyncLog } from '../log'
import { CloudError } from '../protocol/cloud-error'
import type { ZonedCloudPort } from '../protocol/cloud-port'
import { HelperCloudPort, type HelperCloudPortOptions } from './helper-cloud-port'
import { inProcessSpawn, nativeStarter, resolveInProcessHelperPath } from './in-process'
import { noticing } from './noticing'
import { UNAVAILABLE_REASONS } from './unavailable'

const INITIAL_CLEAR_GENERATION = 0
const HOST_STOP_TIMEOUT_MS = 10_000
/** How long a stopping host may go on asking the cloud. What is cut off then is done again in the next run. */
const REQUEST_GRACE_MS = 1_000

type BridgedHost = {
  /** May throw or reject. */
  setEnabled(on: boolean): unknown
  dispose(): Promise<void>
}

export type SyncBridgeOptions = Partial<Omit<HelperCloudPortOptions, 'zone' | 'log'>> & {
  readonly settings: {
    get(key: string): unknown
    subscribe(listener: (key: string, value: unknown) => void): () => void
  }
  readonly log: SyncLog
  readonly packaged: boolean
  /** Whether the helper is a library inside this process. */
  readonly inProcess: boolean
  readonly hostStopTimeoutMs?: number
  readonly afterHostStopped?: () => unknown
}

export type SyncBridge = {
  readonly cloud: ZonedCloudPort
  readonly portFor: (generation: number) => ZonedCloudPort
  /** From now on the host's switch follows the setting. Only the first call counts. */
  readonly attach: (host: BridgedHost) => void
  /** Stops the host, runs `afterHostStopped` and ends the helper. Callers share one run, which never fails. */
  readonly dispose: () => Promise<void>
}

export function createSyncBridge(options: SyncBridgeOptions): SyncBridge {
  const { settings, hostStopTimeoutMs = HOST_STOP_TIMEOUT_MS, after = afterMs } = options
  const log = neverThrowing(options.log)
  const cloud = noticing(HelperCloudPort.create(portOptions(options)), loggingOnce(log))
  let attached: { readonly host: BridgedHost; readonly unsubscribe: () => void } | null = null
  let disposed: Promise<void> | null = null

  async function attempt(failureMessage: string, work: () => unknown): Promise<void> {
    try {
      await work()
    } catch (error) {
      log(failureMessage, { reason: error instanceof CloudError ? error.kind : errorKindOf(error) })
    }
  }

  function attach(host: BridgedHost): void {
    if (attached !== null || disposed !== null) return
    const apply = (value: unknown) =>
      void attempt('sync switch not applied', () => host.setEnabled(value === true))
    apply(settings.get(SYNC_ENABLED_SETTING_KEY))
    const unsubscribe = settings.subscribe((key, value) => {
      if (key === SYNC_ENABLED_SETTING_KEY) apply(value)
    })
    attached = { host, unsubscribe }
  }

  async function stopHost(host: BridgedHost): Promise<void> {
    const stop = attempt('sync host not closed cleanly', () => host.dispose())
    // A request may hang for minutes, and a quit waits for the user's "Sync now". The last step tells a failure.
    const cancelCut = after(REQUEST_GRACE_MS, () => void cloud.dispose().catch(() => {}))
    if ((await resultWithin(hostStopTimeoutMs, stop, after)) === null) {
      log('sync host did not stop in time', { kind: 'timeout', reason: 'hostStop' })
    }
    cancelCut()
  }

  async function tearDown(): Promise<void> {
    if (attached !== null) {
      // Not awaited: the quit does not wait for the teardown, so the host's stop begins in this very turn.
      void attempt('sync settings unsubscribe failed', attached.unsubscribe)
      await stopHost(attached.host)
    }
    await attempt('sync after-host hook failed', () => options.afterHostStopped?.())
    await attempt('sync helper not closed cleanly', () => cloud.dispose())
  }

  return {
    cloud,
    portFor: (generation) => cloud.zonePort(generation),
    attach,
    dispose: () => {
      disposed ??= tearDown()
      return disposed
    },
  }
}

/** Without a log: the helper's events repeat at every attempt, and its error text can hold paths and names. */
function portOptions(options: SyncBridgeOptions): HelperCloudPortOptions {
  const { helperPath, resourcesPath, spawn, timing, now, after } = options
  const { getClearGeneration = () => INITIAL_CLEAR_GENERATION } = options
  const common = { getClearGeneration, timing, now, after }
  if (options.inProcess && helperPath === undefined) {
    const library = resolveInProcessHelperPath(resourcesPath)
    return { ...common, helperPath: library, spawn: spawn ?? inProcessSpawn(nativeStarter()) }
  }
  // No variable may make a packaged build start another program.
  const env = options.packaged ? {} : options.env
  return { ...common, helperPath, resourcesPath, spawn, env }
}

function loggingOnce(log: SyncLog): (error: CloudError) => void {
  let logged = false
  return ({ kind, message }) => {
    if (logged) return
    logged = true
    log('sync helper unavailable', {
      kind,
      reason: UNAVAILABLE_REASONS.find((word) => word === message) ?? 'other',
    })
  }
}
