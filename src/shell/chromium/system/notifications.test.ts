/*
 * Checks both kinds of notification against fake programs in a fresh temporary folder, which is
 * the whole PATH. Since show and post return before their program has run, the tests wait until
 * the expected number of calls is recorded.
 */
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { beforeEach, expect, test } from 'vitest'
import { eventually } from '../../../../test/support/eventually'
import { fakeProgram } from '../../../../test/support/shell/fake-program'
import { createLocalNotifications, createNotifications } from './notifications'

/**
 * The body starts with hyphens and holds quotes and a shell substitution, so it arrives unchanged
 * only as an argument of its own.
 */
const notice = { title: 'Sample', body: '--help" & "$(id)' }

let folder: string

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'notifications-'))
})

test('on Linux the texts go to notify-send, where there is one', async () => {
  const notifications = createNotifications({ env: { PATH: folder } }, 'linux')
  expect(notifications.isSupported()).toBe(false)
  notifications.show(notice)

  // The program appears after the notifications object was made: isSupported searches PATH anew at
  // each call.
  const program = fakeProgram(folder, 'notify-send')
  expect(notifications.isSupported()).toBe(true)
  notifications.show(notice)
  await eventually(() => expect(program.calls()).toHaveLength(1))
  expect(program.calls()[0]?.args).toEqual(['--', notice.title, notice.body])
})

test('on macOS texts stay outside the script, and local notifications keep their order', async () => {
  const program = fakeProgram(folder, 'osascript')
  createNotifications({ env: { PATH: folder } }, 'darwin').show(notice)
  await eventually(() => expect(program.calls()).toHaveLength(1))
  expect(program.calls()[0]?.args.slice(2)).toEqual(['show', notice.title, notice.body])

  const local = createLocalNotifications({ env: { PATH: folder } }, 'darwin')
  local?.post('First', { path: "/it's" })
  local?.post('Second', {})
  await eventually(() => expect(program.calls()).toHaveLength(3))
  // Skips the call made by show, then drops the language option, "-e" and the script, which leaves
  // the arguments that the script receives.
  expect(
    program
      .calls()
      .slice(1)
      .map(({ args }) => args.slice(4)),
  ).toEqual([
    ['post', 'First', '{"path":"/it\'s"}'],
    ['post', 'Second', '{}'],
  ])
  expect(createLocalNotifications({ env: {} }, 'linux')).toBeUndefined()
})
