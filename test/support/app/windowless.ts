/** Starts the application's services without a window, and speaks with them over a channel of their own. */
import { fork } from 'node:child_process'
import { join } from 'node:path'
import type { WindowBridge } from '../../../src/shared/ipc/window-bridge'
import { REPOSITORY } from './launch'
import type { SentAnswer, SentRequest } from './windowless-program'

type Windowless = {
  readonly invoke: WindowBridge['invoke']
  /** Resolves when the process is gone and has written everything. */
  end(): Promise<void>
}

/** As built: from there the services find the programs that read files. */
const PROGRAM = join(REPOSITORY, 'dist/demo/windowless-program.js')

/**
 * Sets the clock of the services back, since a window warns of a recent draft that was wrong. Nobody has read the drafts of the
 * questions that are made here.
 */
const HALF_A_DAY_AGO = `data:text/javascript,${encodeURIComponent(
  'const { now } = Date; Date.now = () => now() - 12 * 60 * 60 * 1000',
)}`

/** `interrupted` ends the process at once. */
export function startWindowless(env: NodeJS.ProcessEnv, interrupted?: AbortSignal): Windowless {
  const child = fork(PROGRAM, {
    env,
    execArgv: ['--import', HALF_A_DAY_AGO],
    stdio: ['ignore', 'ignore', 'pipe', 'ipc'],
  })
  let stderr = ''
  child.stderr?.setEncoding('utf8').on('data', (text: string) => {
    stderr += text
  })
  // After a disconnect there is no "close".
  const ended = new Promise<void>((resolve) => child.once('exit', () => resolve()))
  const endedEarly = ended.then((): never => {
    throw new Error(`The services ended early:\n${stderr}`)
  })
  // Told to whoever waits for an answer.
  endedEarly.catch(() => {})
  interrupted?.addEventListener('abort', () => child.kill())

  let sent = 0
  const ask = (channel: string, input: unknown) => {
    const request: SentRequest = { id: ++sent, channel, input }
    const answered = new Promise<unknown>((resolve, reject) => {
      const hear = (message: unknown) => {
        const reply = message as SentAnswer
        if (reply.id !== request.id) return
        child.off('message', hear)
        if ('failure' in reply) reject(new Error(reply.failure))
        else resolve(reply.answer)
      }
      child.on('message', hear)
    })
    child.send(request, () => {})
    return Promise.race([answered, endedEarly])
  }
  return {
    // The tie between a channel and its answer does not survive the way there and back.
    invoke: ask as WindowBridge['invoke'],
    end() {
      if (child.connected) child.disconnect()
      return ended
    },
  }
}
