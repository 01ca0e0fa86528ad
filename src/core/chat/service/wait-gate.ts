/** The gate of a version that would wait for the network. It never waits: offline, the version stops for the user. */
import type { ChatWaitGate } from '../engine/auto/wait-gate'

export function createChatWaitGate({ online }: { readonly online?: () => boolean } = {}): ChatWaitGate {
  return { wait: async () => (online?.() === false ? 'aborted' : 'clear') }
}
