import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { ownProcessGroupId } from './own-group'
import {
  type SignalRefusalReport,
  setSignalDeliveryReporter,
  setSignalRefusalReporter,
} from './signal-reports'
import { processExists, signalProcessGroup } from './signals'

afterEach(() => {
  vi.restoreAllMocks()
  vi.useRealTimers()
})

test('a process exists until it has ended', async () => {
  const child = spawn(process.execPath, ['-e', 'setInterval(() => {}, 1000)'])
  await once(child, 'spawn')
  expect(processExists(child.pid)).toBe(true)
  child.kill()
  await once(child, 'exit')
  expect(processExists(child.pid)).toBe(false)
})

test('a process of another user exists; an answer beyond that is thrown', () => {
  const kill = vi.spyOn(process, 'kill')
  kill.mockImplementation(() => {
    throw Object.assign(new Error('no'), { code: 'EPERM' })
  })
  expect(processExists(4_000_000)).toBe(true)
  kill.mockImplementation(() => {
    throw Object.assign(new Error('odd'), { code: 'EINVAL' })
  })
  expect(() => processExists(4_000_000)).toThrow('odd')
})

test('what cannot be another process is refused without a signal and reported, unless it is absent', () => {
  const kill = vi.spyOn(process, 'kill')
  const reports: SignalRefusalReport[] = []
  const restore = setSignalRefusalReporter((report) => reports.push(report))
  const values = ['12', 1.5, 1, 0, -5, process.pid, null, undefined]
  expect(values.some((value) => processExists(value, 'test'))).toBe(false)
  restore()
  expect(kill).not.toHaveBeenCalled()
  expect(reports.map(({ value, reason }) => [value, reason])).toEqual([
    ['12', 'not_an_integer'],
    [1.5, 'not_an_integer'],
    [1, 'not_a_process_id'],
    [0, 'not_a_process_id'],
    [-5, 'not_a_process_id'],
    [process.pid, 'own_process'],
  ])
})

test('a group is signalled by its negative id, and never our own or everybody', async () => {
  const reports = vi.fn()
  onTestFinished(setSignalRefusalReporter(reports))
  onTestFinished(setSignalDeliveryReporter(reports))
  const own = ownProcessGroupId()
  for (const group of [own, 1, 0, -1]) expect(signalProcessGroup(group, 0)).toBe('refused')
  expect(reports.mock.calls[0]).toMatchObject([{ reason: 'own_process_group', ownProcessGroup: own }])

  reports.mockClear()
  const child = spawn('/bin/sleep', ['30'], { detached: true })
  expect(signalProcessGroup(child.pid, 0)).toBe('delivered')
  expect(signalProcessGroup(child.pid, 'SIGKILL', 'test')).toBe('delivered')
  await once(child, 'exit')
  expect(signalProcessGroup(child.pid, 0)).toBe('gone')
  expect(reports.mock.calls).toMatchObject([
    [{ scope: 'test', target: -Number(child.pid), signal: 'SIGKILL' }],
  ])
})

test('while the own group cannot be read no group is signalled, and it is asked again after half a minute', async () => {
  const ps = vi.fn().mockReturnValueOnce('\n').mockReturnValue(' 77\n')
  vi.resetModules()
  vi.doMock('node:child_process', () => ({ execFileSync: ps }))
  onTestFinished(() => void vi.doUnmock('node:child_process'))
  const fresh = { ...(await import('./signals')), ...(await import('./signal-reports')) }
  const faults = vi.fn()
  fresh.setProcessGroupFaultReporter(faults)
  fresh.setSignalRefusalReporter(() => {})
  vi.useFakeTimers()

  const check = () => fresh.processGroupSignalTarget(500, 'test')
  expect(check()).toEqual({ ok: false, reason: 'own_group_unknown' })
  vi.advanceTimersByTime(29_999)
  expect(check().ok).toBe(false)
  vi.advanceTimersByTime(1)
  expect([check().ok, check().ok]).toEqual([true, true])
  expect(ps).toHaveBeenCalledTimes(2)
  expect(faults.mock.calls).toMatchObject([[{ detail: 'unparseable ps output: (empty)' }]])
})
