/** The data control over the real services of the main process. */
import { randomUUID } from 'node:crypto'
import { existsSync, mkdtempSync, readdirSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { loadFrame } from '../../../test/support/shell/frame'
import type { ShellRequest } from '../../shell/shell'
import type { DataWiringDeps } from './wiring'

const REQUEST: ShellRequest = { window: null }

/**
 * Builds the wiring over services that come from the same frame, so a test sees the gates that the
 * wiring puts into them. `changes` is spread last and so replaces a default of the same name.
 */
async function wired(changes: Partial<DataWiringDeps> = {}) {
  const frame = await loadFrame(async () => ({
    ...(await import('../services')),
    ...(await import('./layout')),
    ...(await import('./wiring')),
  }))
  const services = frame.getServices()
  onTestFinished(services.closeLogger)
  const { host } = frame.createDataWiring({
    // The stand-in's home lies inside its user data, which a clear would refuse.
    layout: { ...frame.dataLayout(frame.stand.folders.logs), homeDir: '/home/somebody' },
    services,
    chatStopStalled: () => false,
    lastBreath: null,
    // Answers a box with response 1 and a ticked checkbox, which is what lets a clear run through
    // to `done` in these tests.
    confirm: async () => ({ response: 1, checkboxChecked: true }),
    pickSavePath: async () => null,
    clearWebStorage: async () => {},
    relaunch: () => {},
    quit: () => {},
    now: Date.now,
    randomId: randomUUID,
    stopSync: async () => {},
    ...changes,
  })
  return { host, services, userData: frame.stand.folders.userData }
}

test('after a clear no live service can put anything back', async () => {
  const [record, stop] = [vi.fn(), vi.fn()]
  const lastBreath = { file: '', record, stop }
  const { host, services, userData } = await wired({ lastBreath })
  const { settings, credentials, folders, consent } = services
  credentials.set('openai', 'sk-0123456789')
  consent.accept({ provider: 'openai', copyVersion: consent.status().copyVersion, epoch: 0 })
  lastBreath.record('before')
  // This folder lies in the system's temporary directory, outside the user data, and carries the
  // id of this process in its name. The clear must reach it as well.
  const copyOfAFile = mkdtempSync(join(tmpdir(), `kestrane-extract-${process.pid}-`))

  expect(await host.clearAll(REQUEST)).toMatchObject({ status: 'done', keysDeleted: true })
  // The calls are wrapped in functions because `toThrow` has to make them itself. Reading a key
  // stands among the writes: after a clear it is refused in the same way.
  for (const write of [
    () => settings.set('a', 1),
    () => settings.patch('a', {}),
    () => credentials.set('openai', 'sk-0123456789'),
    () => credentials.clear('openai'),
    () => credentials.get('openai'),
    () => folders.create('Work'),
  ]) {
    expect(write).toThrow('DataWriteFrozen')
  }
  expect(existsSync(copyOfAFile)).toBe(false)
  await expect(services.chat.prepareMaterials([])).rejects.toThrow('service_disposing')
  lastBreath.record('after')
  // The mock saw `before` but not `after`, although both went through `lastBreath.record`, so the
  // gate sits on the object that was passed in. The inner `[[]]` means that `stop` was called
  // once, without arguments.
  expect([record.mock.calls, stop.mock.calls]).toEqual([[['before']], [[]]])
  expect(consent.check('openai')).toEqual({ ok: false, reason: 'needed' })
  // Unlike a key, a setting can still be read once writing is frozen.
  expect(settings.get('apiSpendCapUsd')).toBe(2)
  expect(readdirSync(userData, { withFileTypes: true }).filter((entry) => entry.isFile())).toEqual([])
})

test('while the save panel is open, in the language of the moment, nothing else begins', async () => {
  // The promise below puts its own `resolve` in here when the panel opens, so the test decides
  // when the panel closes.
  let close = (_path: null) => {}
  const pickSavePath = vi.fn<DataWiringDeps['pickSavePath']>(
    () => new Promise((resolve) => (close = resolve)),
  )
  const { host, services } = await wired({ pickSavePath })
  services.settings.patch('appearance', { language: 'zh' })
  const exporting = host.exportAll(REQUEST)
  // Nothing is awaited since `exportAll` was called, so the panel must open in the same turn. The
  // language was changed after the wiring was made, which shows that labels are looked up at the
  // time of use.
  expect(pickSavePath.mock.lastCall?.[0].title).toBe('导出我的数据')
  expect(await host.exportAll(REQUEST)).toMatchObject({ phase: 'busy', reason: 'export_running' })
  expect(await host.clearAll(REQUEST)).toMatchObject({ phase: 'busy' })
  close(null)
  expect(await exporting).toEqual({ status: 'canceled' })
  expect(await host.clearAll(REQUEST)).toMatchObject({ status: 'done' })
})

test('once a run has outlived the stop, this clear and every later one are refused', async () => {
  let stalled = false
  const confirm = vi.fn(async () => ({ response: 1, checkboxChecked: true }))
  // The run becomes stalled only while the first clear is stopping things, so that clear passes
  // the host's check at the front and is refused by the one at its end.
  const stopSync = async () => {
    stalled = true
  }
  const { host, userData } = await wired({ confirm, stopSync, chatStopStalled: () => stalled })
  const refusal = { phase: 'precondition', items: [{ id: 'chat', reason: 'stop_timed_out' }] }
  expect(await host.clearAll(REQUEST)).toMatchObject(refusal)
  expect(await host.clearAll(REQUEST)).toMatchObject(refusal)
  // Both boxes belong to the first clear. The second is refused before the control is asked, so it
  // shows none.
  expect(confirm).toHaveBeenCalledTimes(2)
  expect(readdirSync(userData)).toContain('settings.json')
})
