/** The requests by which the window reads, gives and withdraws the user's consent. */
import type { IpcAnswers } from '../../shared/ipc/answer-types'
import { type IpcInputs, parseInput } from '../../shared/ipc/inputs'
import type { Unsubscribe } from '../../shell/shell'
import { answerChannel, type RequestFrame } from '../ipc/answer-channel'
import type { ConsentHost } from './consent-host'

type ConsentChannel = 'consent.status' | 'consent.accept' | 'consent.revoke'

export type ConsentHandlerParts = RequestFrame & {
  readonly host: Pick<ConsentHost, 'status' | 'accept' | 'revoke'>
}

/**
 * Ties each of the three channels to one operation of the host, and answers a single function that
 * takes them all back.
 */
export function registerConsentHandlers({ host, assertTrusted, run }: ConsentHandlerParts): Unsubscribe {
  function register<Channel extends ConsentChannel>(
    channel: Channel,
    operation: (input: IpcInputs[Channel]) => IpcAnswers[Channel],
  ): Unsubscribe {
    // The whole answer is made inside `run`, so a refused sender, an input that does not parse and
    // an error of the host all surface there.
    return answerChannel(channel, ({ senderUrl }, raw) =>
      run(channel, () => {
        // Comes before the parsing: when this throws, the input is neither parsed nor handed to
        // the host.
        assertTrusted(senderUrl)
        return operation(parseInput(channel, raw))
      }),
    )
  }

  const removers = [
    register('consent.status', (input) => host.status(input)),
    register('consent.accept', (input) => host.accept(input)),
    register('consent.revoke', ({ provider }) => host.revoke(provider)),
  ]
  return () => {
    for (const remove of removers) remove()
  }
}
