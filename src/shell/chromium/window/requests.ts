/** The handlers of the pages' requests, and the form in which their failures travel. */
import type { ShellIpc, ShellRequest } from '../../shell'

export type RequestResult =
  { readonly kind: 'reply'; readonly value: unknown } | { readonly kind: 'failure'; readonly text: string }

export type RequestHandlers = {
  readonly ipc: ShellIpc
  /** Never rejects. */
  answer(channel: string, request: ShellRequest, input: unknown): Promise<RequestResult>
}

export function createRequestHandlers(): RequestHandlers {
  const handlers = new Map<string, Parameters<ShellIpc['handle']>[1]>()
  return {
    ipc: {
      handle(channel, handler) {
        if (handlers.has(channel)) throw new Error(`The channel "${channel}" already has a handler`)
        handlers.set(channel, handler)
      },
      removeHandler(channel) {
        handlers.delete(channel)
      },
    },
    async answer(channel, request, input) {
      try {
        const handler = handlers.get(channel)
        if (handler === undefined) throw new Error('nobody answers this channel')
        return { kind: 'reply', value: await handler(request, input) }
      } catch (error) {
        return { kind: 'failure', text: failureText(channel, error) }
      }
    },
  }
}

export function failureText(channel: string, error: unknown): string {
  return `Error invoking remote method '${channel}': ${describe(error)}`
}

function describe(error: unknown): string {
  if (!(error instanceof Error)) return String(error)
  // The message of a failed schema check is the list of its issues, and stands alone.
  return 'issues' in error ? error.message : `${error.name}: ${error.message}`
}
