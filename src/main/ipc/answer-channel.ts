/** How a request channel is answered: every one through the same frame, whatever area it belongs to. */
import type { IpcAnswers } from '../../shared/ipc/answer-types'
import type { IpcInvokeChannel } from '../../shared/ipc/channels'
import { type IpcInputs, parseInput } from '../../shared/ipc/inputs'
import type { ShellRequest, Unsubscribe } from '../../shell/shell'
import { desktop } from '../desktop'

export type RequestFrame = {
  /** Throws unless a request from this address may be answered. */
  readonly assertTrusted: (senderUrl: string | undefined) => void
  readonly run: <Answer>(channel: IpcInvokeChannel, action: () => Answer | Promise<Answer>) => Promise<Answer>
}

/** What a script that was taken over could do harm with, even by the window's own bridge. */
const ONLY_BY_USER: ReadonlySet<IpcInvokeChannel> = new Set(['shell.open', 'consent.accept'])

type Operation<Channel extends IpcInvokeChannel> = (
  input: IpcInputs[Channel],
  request: ShellRequest,
) => IpcAnswers[Channel] | Promise<IpcAnswers[Channel]>

/**
 * Answers a channel in place of the operation that answered it before. The operation runs only for a trusted sender and a
 * checked input, and for some channels only right after the user did something. Returns the function that ends it.
 */
export function answerChannel<Channel extends IpcInvokeChannel>(
  { assertTrusted, run }: RequestFrame,
  channel: Channel,
  operation: Operation<Channel>,
): Unsubscribe {
  const { ipc } = desktop()
  ipc.removeHandler(channel)
  ipc.handle(channel, (request, raw) =>
    run(channel, () => {
      assertTrusted(request.senderUrl)
      if (ONLY_BY_USER.has(channel) && !request.byUser) throw new Error('IPC rejected: not asked by the user')
      return operation(parseInput(channel, raw), request)
    }),
  )
  return () => ipc.removeHandler(channel)
}

/** `answerChannel` with the frame in it: the channels of all areas end together. */
export type HandleRequest = <Channel extends IpcInvokeChannel>(
  channel: Channel,
  operation: Operation<Channel>,
) => void
