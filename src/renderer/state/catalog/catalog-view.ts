/** What the window reads out of the catalogue of models that the vendors have published. */
import { isRecord } from '../../../shared/basics/is-record'
import type { CatalogModel, ModelCatalogView } from '../../../shared/seats/model-catalog-view'
import { KIND_VENDOR, selectableSeatVendors } from '../../../shared/seats/seat-providers'

/** The lists that the window recognises, by vendor and access. Any other is ignored. */
const MODEL_CATALOG_SOURCES: readonly string[] = Object.freeze([
  ...Object.values(KIND_VENDOR).map((vendor) => `${vendor}:subscription`),
  ...selectableSeatVendors(false).map((vendor) => `${vendor}:api`),
])

/** The origin of a list that only repeats the one built into this version. */
const BUILT_IN: string = 'builtin'

export function isCatalogView(value: unknown): value is ModelCatalogView {
  return (
    isRecord(value) &&
    [value['sources'], value['clis'], value['diffs']].every(Array.isArray) &&
    typeof value['notice'] === 'boolean'
  )
}

export function catalogSourceKey(vendor: string, access: string): string | undefined {
  const key = `${vendor}:${access}`
  return MODEL_CATALOG_SOURCES.includes(key) ? key : undefined
}

/** The models that the vendor itself lists; undefined where the built-in list has to do. */
export function liveCatalogModels(
  view: ModelCatalogView | undefined,
  vendor: string,
  access: string,
): readonly CatalogModel[] | undefined {
  const key = catalogSourceKey(vendor, access)
  const source = view?.sources.find((each) => each.key === key)
  return source !== undefined && source.origin !== BUILT_IN && source.models.length > 0
    ? source.models
    : undefined
}

/** The models that the vendor lists and this version does not. */
export function freshModelIds(
  view: ModelCatalogView | undefined,
  vendor: string,
  access: string,
): ReadonlySet<string> {
  const key = catalogSourceKey(vendor, access)
  return new Set(view?.diffs.find((each) => each.key === key)?.added)
}

export function freshTagFor(
  view: ModelCatalogView | undefined,
  option: { readonly vendor: string; readonly access: string; readonly model: string },
  newTag: string,
): string | undefined {
  return freshModelIds(view, option.vendor, option.access).has(option.model) ? newTag : undefined
}

/** Changes exactly when the lists' keys, origins or model ids do. */
export function catalogListsKey(view: ModelCatalogView | undefined): string {
  return (view?.sources ?? [])
    .map(({ key, origin, models }) => `${key}:${origin}:${models.map(({ id }) => id).join(',')}`)
    .sort()
    .join('|')
}
