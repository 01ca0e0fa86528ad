/** The requests by which the window reads, gives and withdraws the user's consent. */
import type { ModelDiscovery } from '../../../core/seats/discovery/model-discovery'
import type { Unsubscribe } from '../../../shell/shell'
import { answerChannel, type RequestFrame } from '../../ipc/answer-channel'
import type { ConsentHost } from './consent-host'

type ConsentHandlerParts = RequestFrame & {
  readonly host: Pick<ConsentHost, 'status' | 'accept' | 'revoke'>
  readonly models: Pick<ModelDiscovery, 'refreshDue'>
}

export function registerConsentHandlers({ host, models, ...frame }: ConsentHandlerParts): Unsubscribe {
  const removers = [
    answerChannel(frame, 'consent.status', (input) => host.status(input)),
    answerChannel(frame, 'consent.accept', (input) => {
      const answer = host.accept(input)
      // A vendor whose key came before the consent has never been asked. This never rejects.
      if (answer.result === 'saved') void models.refreshDue()
      return answer
    }),
    answerChannel(frame, 'consent.revoke', ({ provider }) => host.revoke(provider)),
  ]
  return () => {
    for (const remove of removers) remove()
  }
}
