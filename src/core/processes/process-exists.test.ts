import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { afterEach, expect, test, vi } from 'vitest'
import { processExists, type SignalRefusalReport, setSignalRefusalReporter } from './process-exists'

afterEach(() => {
  vi.restoreAllMocks()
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
