/** Shows the new models: to the windows as the catalogue view, to the seats as a list of ids. */
import type { ModelCatalogView } from '../../../shared/seats/model-catalog-view'
import { seatCatalogModels } from '../../../shared/seats/static-models'
import type { SeatVendor } from '../../../shared/seats/vendors'
import { builtInIds, DISCOVERY_VENDORS } from './eligible-models'
import type { DiscoveryEntry, DiscoveryState } from './state-file'

export function catalogView(state: DiscoveryState, checking: boolean): ModelCatalogView {
  const successes = [...state.values()].flatMap(({ succeededAt }) => succeededAt ?? [])
  const found = withNewModels(state)
  return {
    ...(successes.length === 0 ? {} : { checkedAt: Math.max(...successes) }),
    checking,
    sources: found.map(([vendor, { models, succeededAt, attemptedAt }]) => ({
      key: `${vendor}:api`,
      origin: 'vendor-api',
      models: [
        ...seatCatalogModels({ vendor, access: 'api' }).map(({ id, displayName }) => ({ id, displayName })),
        ...models.map(({ id, name }) => ({ id, displayName: name })),
      ],
      checkedAt: succeededAt ?? attemptedAt ?? 0,
    })),
    diffs: found.map(([vendor, { models }]) => ({
      key: `${vendor}:api`,
      added: models.map(({ id }) => id),
      removed: [],
    })),
    clis: [],
    signed: { bundled: 'rejected', remote: 'disabled' },
    notice: false,
  }
}

/** The built-in ids and the new ones behind them; undefined where there is none that is new. */
export function catalogIds(
  state: DiscoveryState,
  vendor: string,
  access: string,
): readonly string[] | undefined {
  const found = access === 'api' ? withNewModels(state).find(([each]) => each === vendor) : undefined
  if (found === undefined) return undefined
  const [known, { models }] = found
  return [...builtInIds(known), ...models.map(({ id }) => id)]
}

function withNewModels(state: DiscoveryState): readonly (readonly [SeatVendor, DiscoveryEntry])[] {
  return DISCOVERY_VENDORS.flatMap((vendor) => {
    const entry = state.get(vendor)
    return entry === undefined || entry.models.length === 0 ? [] : [[vendor, entry] as const]
  })
}
