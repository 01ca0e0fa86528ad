/**
 * The system's notifications to the user, and the local notifications between programs of one machine. Both go
 * through the system's own programs. Texts are arguments of a fixed script, never a part of it.
 */
import { TaskSlots } from '../../../shared/basics/task-slots'
import type { ShellLocalNotifications, ShellNotifications } from '../../shell'
import type { ChromiumShellOptions } from '../options'
import { isProgram, placesInPath, runProgram } from './outside-program'

const DEADLINE_MS = 10_000

type Options = Pick<ChromiumShellOptions, 'env'>

const SHOW = `on run argv
  display notification (item 3 of argv) with title (item 2 of argv)
end run`

const POST = `function run(argv) {
  ObjC.import('Foundation')
  $.NSDistributedNotificationCenter.defaultCenter.postNotificationNameObjectUserInfoDeliverImmediately(
    $(argv[1]), $(), $(JSON.parse(argv[2])), true)
}`

/** On Linux notifications are supported where "notify-send" is installed. */
export function createNotifications({ env }: Options, platform = process.platform): ShellNotifications {
  const mac = platform === 'darwin'
  return {
    isSupported: () => mac || placesInPath('notify-send', env).some(isProgram),
    show({ title, body }) {
      // The first word ends the options of osascript, so that a text may begin with a hyphen.
      const shown = mac
        ? runProgram('osascript', ['-e', SHOW, 'show', title, body], { env, deadlineMs: DEADLINE_MS })
        : runProgram('notify-send', ['--', title, body], { env, deadlineMs: DEADLINE_MS })
      shown.catch(ignoreFailure)
    },
  }
}

/** Only macOS has such notifications. They are posted in the order of the calls. */
export function createLocalNotifications(
  { env }: Options,
  platform = process.platform,
): ShellLocalNotifications | undefined {
  if (platform !== 'darwin') return undefined
  const queue = new TaskSlots(1)
  return {
    post(name, userInfo) {
      const args = ['-l', 'JavaScript', '-e', POST, 'post', name, JSON.stringify(userInfo)]
      queue.run(() => runProgram('osascript', args, { env, deadlineMs: DEADLINE_MS })).catch(ignoreFailure)
    },
  }
}

/** Nothing depends on a notification, and its sender cannot do anything about one that was not shown. */
function ignoreFailure(): void {}
