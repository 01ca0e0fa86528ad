/** The child's deadline is kept by the process that started it. When that is killed, nobody else would end it. */
import { Worker } from 'node:worker_threads'

const LOOK_EVERY_MS = 500

/** On a thread of its own, since a library that hangs never gives the main one back. An orphan gets a new parent. */
export function endWithParent(): void {
  const watch = `setInterval(() => {
    if (process.ppid !== ${process.ppid}) process.kill(process.pid, 'SIGKILL')
  }, ${LOOK_EVERY_MS})`
  new Worker(watch, { eval: true }).unref()
}
