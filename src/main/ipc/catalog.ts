/** The requests about newly published models. */
import type { ModelDiscovery } from '../../core/seats/discovery/model-discovery'
import type { ModelCatalogView } from '../../shared/seats/model-catalog-view'
import type { HandleRequest } from './answer-channel'

export function registerModelCatalogIpc(handle: HandleRequest, models: ModelDiscovery | undefined): void {
  // Asked anew for each request. Without a discovery service the window still gets a complete,
  // empty view instead of an error.
  const view = (): ModelCatalogView => models?.view() ?? emptyModelCatalog()

  handle('modelCatalog.state', view)
  handle('modelCatalog.check', async () => {
    // The view is taken after the wait, so the answer shows what the check has found. A rejected
    // check fails the request.
    await models?.refreshDue()
    return view()
  })
  handle('modelCatalog.acknowledge', view)
}

export function emptyModelCatalog(): ModelCatalogView {
  return {
    checking: false,
    sources: [],
    diffs: [],
    clis: [],
    signed: { bundled: 'rejected', remote: 'disabled' },
    notice: false,
  }
}
