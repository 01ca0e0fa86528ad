/** The requests by which the window reads, gives and withdraws the user's consent. */
import type { Unsubscribe } from '../../../shell/shell'
import { answerChannel, type RequestFrame } from '../../ipc/answer-channel'
import type { ConsentHost } from './consent-host'

type ConsentHandlerParts = RequestFrame & {
  readonly host: Pick<ConsentHost, 'status' | 'accept' | 'revoke'>
}

export function registerConsentHandlers({ host, ...frame }: ConsentHandlerParts): Unsubscribe {
  const removers = [
    answerChannel(frame, 'consent.status', (input) => host.status(input)),
    answerChannel(frame, 'consent.accept', (input) => host.accept(input)),
    answerChannel(frame, 'consent.revoke', ({ provider }) => host.revoke(provider)),
  ]
  return () => {
    for (const remove of removers) remove()
  }
}
