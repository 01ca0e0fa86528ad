/**
 * A world of scripts beside the page's own, in the same document: it sees the page's elements but none of its
 * values, and the page sees nothing of it. `page/line.ts` is the other end of the line.
 */
import type { Session } from '../browser/protocol'
import { createOutbox } from './outbox'

/** One document's copy of the world. A message to a copy that is gone reaches nobody. */
export type WorldCopy = string

export type ScriptWorld<Sent> = {
  /** Settles once every later document gets its copy. */
  readonly installed: Promise<unknown>
  /** Messages arrive in order. Throws when the message holds something that is no data. */
  send(to: WorldCopy, message: Sent): void
  /** The same, with the rights of a user's click: the file chooser, for one, opens for nothing less. */
  sendAsUser(to: WorldCopy, message: Sent): void
  /** Settles once every message so far has left; a long one takes its time. */
  sent(to: WorldCopy): Promise<void>
  /** Evaluates an expression there and answers the paths of the files in the list that it gives. */
  filePaths(from: WorldCopy, expression: string): Promise<readonly string[]>
}

type ScriptWorldOptions<Received> = {
  readonly name: string
  readonly script: string
  /** Whether the script also runs in the document that stands there now. */
  readonly atOnce: boolean
  isMainFrame(frameId: string | undefined): boolean
  receive(message: Received, from: WorldCopy): void
  /** Hears of the script's own faults, which would show nowhere else. */
  warn(line: string): void
}

export function openScriptWorld<Received, Sent>(
  session: Session,
  options: ScriptWorldOptions<Received>,
): ScriptWorld<Sent> {
  const copies = new Map<number, WorldCopy>()

  session.on('Runtime.executionContextCreated', ({ context }) => {
    const { id, name, uniqueId, auxData } = context
    if (name === options.name && options.isMainFrame(auxData?.frameId)) copies.set(id, uniqueId)
    else copies.delete(id)
  })
  session.on('Runtime.bindingCalled', ({ executionContextId, payload }) => {
    const from = copies.get(executionContextId)
    if (from !== undefined) options.receive(JSON.parse(payload) as Received, from)
  })

  session.on('Runtime.exceptionThrown', ({ exceptionDetails: { executionContextId, exception, text } }) => {
    if (executionContextId === undefined || !copies.has(executionContextId)) return
    options.warn(`${options.name}: ${exception?.description ?? text}`)
  })

  const installed = Promise.all([
    session.send('Runtime.addBinding', { name: 'shellSend', executionContextName: options.name }),
    session.send('Page.addScriptToEvaluateOnNewDocument', {
      source: options.script,
      worldName: options.name,
      runImmediately: options.atOnce,
    }),
  ])

  const outbox = createOutbox(session)

  return {
    installed,
    send: (to, message) => outbox.post(to, message, false),
    sendAsUser: (to, message) => outbox.post(to, message, true),
    sent: outbox.posted,
    async filePaths(from, expression) {
      const { result } = await session.send('Runtime.evaluate', { expression, uniqueContextId: from })
      if (result.objectId === undefined) return []
      const { result: items } = await session.send('Runtime.getProperties', {
        objectId: result.objectId,
        ownProperties: true,
      })
      const files = items.flatMap(({ name, value }) =>
        /^\d+$/.test(name) && value?.objectId !== undefined ? [value.objectId] : [],
      )
      return Promise.all(
        files.map(async (objectId) => {
          const { path } = await session.send('DOM.getFileInfo', { objectId })
          session.tell('Runtime.releaseObject', { objectId })
          return path
        }),
      )
    },
  }
}
