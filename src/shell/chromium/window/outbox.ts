/**
 * Takes messages to a script world, in order. A long one goes in slices, each on a turn of its own and no faster
 * than the page takes them, so that neither this process nor the page is held up by it.
 */
import { setImmediate as nextTurn } from 'node:timers/promises'
import type { Session } from '../browser/protocol'
import { messageSlices } from './message-slices'

type Outbox = {
  /** `to` is the unique id of one document's copy of the world. Throws when the message is no data. */
  post(to: string, message: unknown, userGesture: boolean): void
  /** Settles once a later command reaches the browser after everything posted so far. */
  posted(to: string): Promise<void>
}

export function createOutbox(session: Session): Outbox {
  /** One for each document: a page that hangs must not hold up the one that takes its place. */
  const queues = new Map<string, Promise<void>>()

  const hand = (to: string, slice: string, isLast: boolean, userGesture: boolean) =>
    session
      .send('Runtime.evaluate', {
        // The arguments of a function call take the page's thread several times as long as a literal.
        expression: `shellReceive(${JSON.stringify(slice)}, ${isLast})`,
        uniqueContextId: to,
        userGesture,
      })
      .then(
        () => 'taken' as const,
        () => 'gone' as const,
      )

  const handInSlices = async (to: string, slices: Iterable<string>, userGesture: boolean) => {
    // Reading the message has used up this turn.
    await nextTurn()
    let previous: Promise<'taken' | 'gone'> | null = null
    for (const slice of slices) {
      // One slice travels while the page reads the one before it.
      const current = hand(to, slice, false, userGesture)
      if ((await (previous ?? nextTurn())) === 'gone') return
      previous = current
    }
    void hand(to, '', true, userGesture)
  }

  return {
    post(to, message, userGesture) {
      const slices = messageSlices(message)
      const isShort = typeof slices === 'string'
      const before = queues.get(to)
      if (before === undefined && isShort) {
        void hand(to, slices, true, userGesture)
        return
      }
      const queue = Promise.resolve(before).then(async () => {
        await handInSlices(to, isShort ? [slices] : slices, userGesture)
        if (queues.get(to) === queue) queues.delete(to)
      })
      queues.set(to, queue)
    },
    posted: async (to) => queues.get(to),
  }
}
