/**
 * What the page's first frame shows is asked for here, while the browser still reads the page's script, so that
 * the answers are there as soon as the page asks.
 */
import type { IpcInvokeChannel } from '../shared/ipc/channels'
import type { IpcInputs } from '../shared/ipc/inputs'
import { CHAT_PAGE_SIZE } from '../shared/library'
import { APPEARANCE_SETTING_KEY, CHAT_WEB_SOURCES_SETTING_KEY } from '../shared/settings'

type Invoke = (channel: string, input: unknown) => Promise<unknown>

type Request = {
  [Channel in IpcInvokeChannel]: readonly [Channel, IpcInputs[Channel]]
}[IpcInvokeChannel]

/** In the page's own words: an answer only serves a request that is the same to the letter. */
export const FIRST_REQUESTS: readonly Request[] = [
  ['chat.listPage', { limit: CHAT_PAGE_SIZE }],
  ['settings.get', { key: APPEARANCE_SETTING_KEY }],
  ['chat.folderList', {}],
  ['chat.seats', {}],
  ['settings.get', { key: CHAT_WEB_SOURCES_SETTING_KEY }],
  ['credentials.status', {}],
]

/**
 * Asks at once, and gives the page these answers if it asks the same before `over` is called. What changes in between is
 * pushed once the page has loaded.
 */
export function withEarlyAnswers(
  invoke: Invoke,
  requests: readonly (readonly [string, unknown])[] = FIRST_REQUESTS,
): { readonly invoke: Invoke; readonly over: () => void } {
  const answers = new Map<string, Promise<unknown>>()
  for (const [channel, input] of requests) {
    const answer = invoke(channel, input)
    // The page may never ask.
    answer.catch(() => {})
    answers.set(JSON.stringify([channel, input]), answer)
  }
  return {
    invoke: (channel, input) => {
      const early = answers.size === 0 ? undefined : answers.get(JSON.stringify([channel, input]))
      return early ?? invoke(channel, input)
    },
    over: () => answers.clear(),
  }
}
