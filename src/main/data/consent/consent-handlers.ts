/** The requests by which the window reads, gives and withdraws the user's consent. */
import type { ModelDiscovery } from '../../../core/seats/discovery/model-discovery'
import type { HandleRequest } from '../../ipc/answer-channel'
import type { ConsentHost } from './consent-host'

export function registerConsentHandlers(
  handle: HandleRequest,
  host: Pick<ConsentHost, 'status' | 'accept' | 'revoke'>,
  models: Pick<ModelDiscovery, 'refreshDue'>,
): void {
  handle('consent.status', (input) => host.status(input))
  handle('consent.accept', (input) => {
    const answer = host.accept(input)
    // A vendor whose key came before the consent has never been asked. This never rejects.
    if (answer.result === 'saved') void models.refreshDue()
    return answer
  })
  handle('consent.revoke', ({ provider }) => host.revoke(provider))
}
