/**
 * The vendors whose APIs the seats talk to: address, dialect, authentication. The table is checked when the
 * program loads, so that a wrong entry stops it before any key can leave the machine.
 */
import { z } from 'zod'
import { parseUrl } from '../../shared/basics/parse-url'
import { keysOf, tableOf } from '../../shared/basics/tables'
import { type SeatVendor, VENDORS } from '../../shared/seats/vendors'
import { VENDOR_AUTHS, VENDOR_DIALECTS, type VendorEndpoint } from './vendor-api'
import { modelRecordsOf, VENDOR_APIS } from './vendor-apis'

/** In the catalogue's order, which is not the order in which seats are offered. */
const IDS = keysOf(VENDORS)

/** By vendor, its other roots. No alias is accepted beside these. */
const EXISTING_ALIASES = tableOf(IDS, (id) => VENDOR_APIS[id].aliases)

/** Whether the text is an HTTPS address with a host and nothing behind it but one slash at most. */
export function httpsRoot(text: string): boolean {
  if (!/^https:\/\/[^/?#\\\s]+\/?$/.test(text)) return false
  const url = parseUrl(text)
  return url !== null && url.username === '' && url.password === ''
}

const httpsRootField = z.string().refine(httpsRoot, 'catalogue_https_root')

const modelSchema = z.strictObject({ id: z.string().min(1), label: z.string().min(1).optional() })

const vendorSchema = z
  .strictObject({
    id: z.enum(IDS),
    displayName: z.string().min(1),
    dialect: z.enum(VENDOR_DIALECTS),
    base: httpsRootField,
    path: z.string().regex(/^\/(?!\/)[^?#]*$/),
    auth: z.enum(VENDOR_AUTHS),
    credentialRef: z.enum(IDS),
    priceKey: z.enum(IDS).nullable(),
    reachUrls: z.array(httpsRootField).min(1),
    aliases: z.array(httpsRootField).default([]),
    models: z.array(modelSchema).min(1),
    capabilities: z.strictObject({
      webSearch: z.enum(['anthropic', 'openai']).nullable(),
      images: z.literal(false),
    }),
    experimental: z.boolean().default(true),
    offered: z.boolean(),
  })
  .superRefine((vendor, context) => {
    const report = (message: string, path: (string | number)[]) =>
      context.addIssue({ code: 'custom', path, message })

    if (vendor.credentialRef !== vendor.id) report('catalogue_credential_ref', ['credentialRef'])
    if (vendor.priceKey !== null && vendor.priceKey !== vendor.id) report('catalogue_price_key', ['priceKey'])

    // The fields have reported what is no root; hosts can only be compared once all of them are.
    const roots = [vendor.base, ...vendor.aliases]
    if (![...roots, ...vendor.reachUrls].every(httpsRoot)) return

    for (const [index, alias] of vendor.aliases.entries()) {
      if (!EXISTING_ALIASES[vendor.id].includes(alias)) report('catalogue_alias_unknown', ['aliases', index])
    }
    const hosts = new Set(roots.map(hostOf))
    for (const [index, address] of vendor.reachUrls.entries()) {
      if (!hosts.has(hostOf(address))) report('catalogue_reach_host', ['reachUrls', index])
    }
    if (new Set(vendor.models.map((model) => model.id)).size < vendor.models.length) {
      report('catalogue_model_duplicate', ['models'])
    }
  })

function hostOf(root: string): string {
  return new URL(root).host
}

const catalogueSchema = z
  .array(vendorSchema)
  .min(1)
  .superRefine((rows, context) => {
    const seen = new Set<SeatVendor>()
    for (const [index, { id }] of rows.entries()) {
      if (seen.has(id)) {
        context.addIssue({ code: 'custom', path: [index, 'id'], message: 'catalogue_id_duplicate' })
      }
      seen.add(id)
    }
  })

type VendorCatalogue = z.output<typeof catalogueSchema>

type VendorRow = z.input<typeof vendorSchema>

/** The models listed here are checked and carried; what a seat may choose stands in `STATIC_MODELS`. */
export const vendors: readonly VendorRow[] = IDS.map((id) => {
  const { displayName, dialect, base, path, auth, aliases, webSearch } = VENDOR_APIS[id]
  return {
    id,
    displayName,
    dialect,
    base,
    path,
    auth,
    credentialRef: id,
    priceKey: id,
    reachUrls: [...aliases, base],
    aliases: [...aliases],
    models: modelRecordsOf(id).flatMap(([model, { isUncatalogued }]) =>
      isUncatalogued ? [] : { id: model },
    ),
    capabilities: { webSearch, images: false },
    experimental: false,
    offered: true,
  }
})

/** The checked rows with defaults filled in. Throws the schema's error, with one issue for each fault. */
export function loadVendorCatalogue(data: unknown = vendors): VendorCatalogue {
  return catalogueSchema.parse(data)
}

/** The endpoint of every vendor that is offered, in the catalogue's order. */
export function endpointsOf(
  catalogue: VendorCatalogue,
): Readonly<Partial<Record<SeatVendor, VendorEndpoint>>> {
  return Object.freeze(
    Object.fromEntries(
      catalogue
        .filter((row) => row.offered)
        .map(({ id, base, path, dialect, auth }) => [id, Object.freeze({ base, path, dialect, auth })]),
    ),
  )
}

export const DEFAULT_ENDPOINTS = endpointsOf(loadVendorCatalogue())
