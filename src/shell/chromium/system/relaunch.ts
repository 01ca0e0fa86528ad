/** Starts a program once this process has ended. */
import { spawn } from 'node:child_process'
import type { Environment } from './outside-program'

/**
 * The waiter holds the other end of a pipe that only this process has open, so its `read` returns when this
 * process ends. The process id goes a moment later, after everything the process held, its locks too, is free;
 * the count ends the wait for a process that its parent never collects.
 */
const WAITER = `
read -r line
tries=0
while kill -0 "$1" 2>/dev/null && [ "$tries" -lt 100 ]; do
  sleep 0.05
  tries=$((tries + 1))
done
shift
exec "$@" </dev/null
`

export function startAfterExit(command: readonly string[], env: Environment): void {
  const waiter = spawn('/bin/sh', ['-c', WAITER, 'relaunch', String(process.pid), ...command], {
    detached: true,
    env,
    stdio: ['pipe', 'ignore', 'ignore'],
  })
  waiter.unref()
}
