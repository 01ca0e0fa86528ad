/*
 * Checks how the bridge ties a host's switch to the setting, takes everything down in order, picks
 * the helper and reports an unavailable one. Each test builds its bridge with `bridged`, which
 * collects log lines and the after-host hook in one list, so that a single comparison proves both
 * content and order. The time limits of the teardown run on a hand-driven clock.
 */
import { expect, onTestFinished, test } from 'vitest'
import { FolderCloud } from '../../../test/support/cloud/folder-cloud'
import { eventually } from '../../../test/support/eventually'
import { HandClock } from '../../../test/support/hand-clock'
import { HELPER_PATH_VARIABLE } from './helper-child'
import { createSyncBridge, type SyncBridgeOptions } from './sync-bridge'

/**
 * `options` is spread last, so a test can replace any default. `told` holds each log call as an
 * array of its arguments.
 */
function bridged(options: Partial<SyncBridgeOptions> = {}) {
  const listeners = new Set<(key: string, value: unknown) => void>()
  const told: unknown[] = []
  const bridge = createSyncBridge({
    settings: {
      get: () => undefined,
      subscribe(listener) {
        listeners.add(listener)
        return () => listeners.delete(listener)
      },
    },
    log: (...line) => told.push(line),
    afterHostStopped: () => told.push('index closed'),
    packaged: false,
    inProcess: false,
    env: {},
    ...options,
  })
  // Tests that have disposed the bridge themselves are not disturbed, since later calls share the
  // first teardown.
  onTestFinished(bridge.dispose)
  const set = (key: string, value: unknown) => {
    for (const listener of listeners) listener(key, value)
  }
  return { bridge, told, set }
}

// The unset setting gives the first false, and the second `attach` adds nothing. The string "true"
// switches off, for only the boolean true switches on. The host throws within the call, so its log
// line stands before the next switch. Only error names are logged, not the text "a path". The
// change after the teardown finds no listener.
test('the first host follows the setting until the teardown, and a refused switch is only logged', async () => {
  const { bridge, told, set } = bridged()
  const host = {
    setEnabled(on: boolean) {
      told.push(on)
      if (on) throw new RangeError('a path')
    },
    dispose: () => Promise.reject(new Error('a path')),
  }
  bridge.attach(host)
  bridge.attach(host)
  set('syncEnabled', true)
  set('appearance', true)
  set('syncEnabled', 'true')
  await bridge.dispose()
  set('syncEnabled', true)
  expect(told).toEqual([
    false,
    true,
    ['sync switch not applied', { reason: 'RangeError' }],
    false,
    ['sync host not closed cleanly', { reason: 'Error' }],
    'index closed',
  ])
})

// The host's promise stays pending, so only the limit of 10,000 ms lets the teardown go on to the
// hook and the helper.
test('a host that does not stop holds the teardown for ten seconds only', async () => {
  const clock = new HandClock()
  const { bridge, told } = bridged({ after: clock.after })
  bridge.attach({ setEnabled: () => {}, dispose: () => new Promise(() => {}) })
  const teardown = bridge.dispose()
  await clock.armed(10_000)
  expect(told).toEqual([])
  clock.advance(10_000)
  await teardown
  await expect(bridge.cloud.listZones()).rejects.toThrow('disposed')
  expect(told).toEqual([
    ['sync host did not stop in time', { kind: 'timeout', reason: 'hostStop' }],
    'index closed',
  ])
})

// The host waits for the pull and the pull hangs, so neither would end alone. After 1000 ms the
// bridge disposes the cloud, the pull fails with "disposed" and the host can finish. That failure
// is not reported, hence the single entry.
test('a request that hangs holds the teardown for one second only', async () => {
  const clock = new HandClock()
  const helper = new FolderCloud().helper()
  const { bridge, told } = bridged({ helperPath: helper.path, after: clock.after })
  helper.failNext('pull', 'hang')
  const cycle = expect(bridge.cloud.pull(null)).rejects.toThrow('disposed')
  bridge.attach({ setEnabled: () => {}, dispose: () => cycle })
  await eventually(() => expect(helper.ops()).toEqual(['pull']))
  const teardown = bridge.dispose()
  // No wait is needed before this: `dispose` arms its timers in the same turn.
  clock.advance(1000)
  await teardown
  expect(told).toEqual(['index closed'])
})

// The variable is set in each row but decides only the first. The given `spawn` notes the path and
// throws, so no helper is started.
test.each([
  [{}, '/from/variable'],
  [{ packaged: true }, '/App/Contents/Helpers/CloudHelper.app/Contents/MacOS/CloudHelper'],
  [{ inProcess: true }, '/App/Contents/Resources/CloudHelper.node'],
])('with %j the helper is %s', async (build, path) => {
  const started: string[] = []
  const { bridge } = bridged({
    ...build,
    env: { [HELPER_PATH_VARIABLE]: '/from/variable' },
    resourcesPath: '/App/Contents/Resources',
    spawn(given) {
      started.push(given)
      throw new Error('not here')
    },
  })
  await expect(bridge.cloud.listZones()).rejects.toThrow('spawnFailed')
  expect(started).toEqual([path])
})

// The first failure is of kind "network" and is passed over, the second is logged, and the crash
// comes after the one report allowed. A message outside the known reasons becomes "other", which
// keeps the path out of the log.
test.each([
  ['missingEntitlement', 'missingEntitlement'],
  ['/Users/somebody', 'other'],
])('an unavailable helper that says %s is logged once, as %s', async (message, reason) => {
  const helper = new FolderCloud().helper()
  const { bridge, told } = bridged({ helperPath: helper.path })
  helper.failNext('*', { kind: 'network' })
  helper.failNext('*', { kind: 'helperUnavailable', message })
  helper.failNext('*', 'crash')
  // One after the other, so the failures are met in the order they were set. The port for
  // generation 2 shares the same single report.
  for (const port of [bridge.cloud, bridge.portFor(2), bridge.cloud])
    await expect(port.pull(null)).rejects.toThrow()
  expect(told).toEqual([['sync helper unavailable', { kind: 'helperUnavailable', reason }]])
})
