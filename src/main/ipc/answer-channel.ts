/** How the main process takes over a request channel, and what the code of one area is given for it. */
import type { IpcAnswers } from '../../shared/ipc/answer-types'
import type { IpcInvokeChannel } from '../../shared/ipc/channels'
import type { IpcInputs } from '../../shared/ipc/inputs'
import type { ShellRequest, Unsubscribe } from '../../shell/shell'
import { desktop } from '../desktop'

/** Answers a channel in place of whoever answered it before. Returns the function that ends it. */
export function answerChannel(
  channel: IpcInvokeChannel,
  handler: (request: ShellRequest, raw: unknown) => unknown,
): Unsubscribe {
  const { ipc } = desktop()
  ipc.removeHandler(channel)
  ipc.handle(channel, handler)
  return () => ipc.removeHandler(channel)
}

/** Registers the operation behind a channel; it runs only for a trusted sender and a checked input. */
export type HandleRequest = <Channel extends IpcInvokeChannel>(
  channel: Channel,
  operation: (
    input: IpcInputs[Channel],
    request: ShellRequest,
  ) => IpcAnswers[Channel] | Promise<IpcAnswers[Channel]>,
) => void

/** For the areas that check the sender and the input in an action of their own. */
export type RequestFrame = {
  /** Throws unless a request from this address may be answered. */
  readonly assertTrusted: (senderUrl: string | undefined) => void
  readonly run: <Answer>(channel: IpcInvokeChannel, action: () => Answer | Promise<Answer>) => Promise<Answer>
}
