/** The one object through which the page reaches the main process. */
import type { IpcAnswers } from './answer-types'
import type { IpcInvokeChannel, IpcPushChannel } from './channels'
import type { IpcInputs } from './inputs'
import type { IpcPushes } from './pushes'

export interface WindowBridge {
  /** Resolves with the main process's answer; rejects with an `IpcUserFailure`, never with an error object. */
  invoke<Channel extends IpcInvokeChannel>(
    channel: Channel,
    input: IpcInputs[Channel],
  ): Promise<IpcAnswers[Channel]>
  /**
   * Calls the listener with the payload of each push. Returns the function that ends this subscription. Throws
   * for a channel that nothing is pushed on.
   */
  on<Channel extends IpcPushChannel>(
    channel: Channel,
    listener: (payload: IpcPushes[Channel]) => void,
  ): () => void
  /** The path of a file that the user dropped or chose; the empty text for anything else. */
  pathForFile(file: unknown): string
}
