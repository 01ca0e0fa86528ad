/**
 * What the page gets to see of the main process: the listed channels, and of a failure only what was written
 * for the user.
 */
import { isInvokeChannel, isPushChannel } from '../shared/ipc/channels'
import { sanitizeIpcError } from '../shared/ipc/failure'

/** What the shell gives the bridge script, in a world that the page cannot reach. */
export interface ShellBridge {
  invoke(channel: string, input: unknown): Promise<unknown>
  on(channel: string, listener: (payload: unknown) => void): () => void
  pathForFile(file: unknown): string
  expose(name: string, api: Readonly<Record<string, (...args: never[]) => unknown>>): void
}

/** `language` answers the page's language of the moment, in which a failure is told. */
export function createWindowBridge(shell: Omit<ShellBridge, 'expose'>, language: () => string) {
  return {
    async invoke(channel: string, input: unknown): Promise<unknown> {
      try {
        if (!isInvokeChannel(channel)) throw Object.assign(new Error(), { code: 'IPC_CHANNEL_UNKNOWN' })
        return await shell.invoke(channel, input)
      } catch (error) {
        throw sanitizeIpcError(error, language())
      }
    },

    on(channel: string, listener: (payload: unknown) => void): () => void {
      if (!isPushChannel(channel)) throw new Error('Unknown IPC push channel')
      // A function of its own, so that a listener subscribed twice is also removed one by one.
      return shell.on(channel, (payload) => listener(payload))
    },

    pathForFile(file: unknown): string {
      try {
        return shell.pathForFile(file)
      } catch {
        return ''
      }
    },
  }
}
