/** This process's end of the line to one window's bridge: requests, pushes, and the paths of the user's files. */
import type { Session } from '../browser/protocol'
import type { FromBridge, ToBridge } from '../page/bridge-messages'
import { bridgeScript } from './page-scripts'
import { failureText, type RequestResult } from './requests'
import { openScriptWorld, type ScriptWorld, type WorldCopy } from './script-world'

type Asked = Extract<FromBridge, { kind: 'request' }>

type BridgePorts = {
  /** The application's own script. */
  readonly script: string
  /** Never rejects. */
  answer(request: Asked): Promise<RequestResult>
  warn(line: string): void
}

type BridgeEnd = {
  /** Settles once the bridge comes with every later document. */
  connect(page: Session, isMainFrame: (frameId: string | undefined) => boolean): Promise<unknown>
  /** A page that is still loading gets its pushes afterwards. */
  push(channel: string, payload: unknown): void
  /** The page has left its document. */
  documentGone(): void
}

type Pushed = Extract<ToBridge, { kind: 'push' }>

export function createBridgeEnd(ports: BridgePorts): BridgeEnd {
  let waiting: Pushed[] = []
  let loaded: { readonly world: ScriptWorld<ToBridge>; readonly copy: WorldCopy } | null = null

  const answerRequest = async (asked: Asked, reply: (message: ToBridge) => void) => {
    const { id, channel } = asked
    const result = await ports.answer(asked)
    try {
      reply({ id, ...result })
    } catch (error) {
      // The answer holds something that is no data.
      reply({ id, kind: 'failure', text: failureText(channel, error) })
    }
  }

  return {
    connect(page, isMainFrame) {
      const receive = async (message: FromBridge, from: WorldCopy) => {
        const reply = (answer: ToBridge) => world.send(from, answer)
        switch (message.kind) {
          case 'request':
            return answerRequest(message, reply)
          case 'loaded':
            loaded = { world, copy: from }
            for (const push of waiting) reply(push)
            waiting = []
            return
          case 'files': {
            const paths = await world.filePaths(from, 'shellHeldFiles').catch(() => [])
            reply({ kind: 'paths', paths })
            await world.sent(from)
            if (message.drop !== undefined) dropAgain(page, message.drop, paths)
            return
          }
        }
      }
      const world = openScriptWorld<FromBridge, ToBridge>(page, {
        name: 'shell bridge',
        script: bridgeScript(ports.script),
        atOnce: false,
        isMainFrame,
        receive,
        warn: ports.warn,
      })
      return world.installed
    },
    push(channel, payload) {
      const push: Pushed = { kind: 'push', channel, payload }
      if (loaded !== null) loaded.world.send(loaded.copy, push)
      // As data from now on, whatever becomes of the payload until then.
      else waiting.push(JSON.parse(JSON.stringify(push)) as Pushed)
    },
    documentGone() {
      loaded = null
    },
  }
}

const COPIES = 1

/** Drops the same files on the same place, as the browser does it for the user. */
function dropAgain(page: Session, at: { x: number; y: number }, paths: readonly string[]): void {
  const data = { items: [], files: paths.filter((path) => path !== ''), dragOperationsMask: COPIES }
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const) {
    page.tell('Input.dispatchDragEvent', { type, ...at, data })
  }
}
