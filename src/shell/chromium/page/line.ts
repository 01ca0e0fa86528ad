/// <reference lib="dom" />
/** The line from a script world of the browser to this process; see `ScriptWorld` for its other end. */

export type Line<Sent, Received> = {
  send(message: Sent): void
  receive(listener: (message: Received) => void): void
}

/** Takes the world's sender off its global scope, so that only the caller has it. */
export function openLine<Sent, Received>(): Line<Sent, Received> {
  const world = globalThis as unknown as {
    shellSend?: (text: string) => void
    shellReceive?: (slice: string, isLast: boolean) => void
  }
  const { shellSend } = world
  delete world.shellSend
  return {
    send: (message) => shellSend?.(JSON.stringify(message)),
    receive(listener) {
      const slices: string[] = []
      world.shellReceive = (slice, isLast) => {
        slices.push(slice)
        if (isLast) listener(JSON.parse(slices.splice(0).join('')))
      }
    },
  }
}
