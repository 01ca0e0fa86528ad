/**
 * The vendors whose APIs the seats talk to: address, dialect, authentication. The table is checked when the
 * program loads, so that a wrong entry stops it before any key can leave the machine.
 */
import { z } from 'zod'
import { parseUrl } from '../../../shared/basics/parse-url'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import { API_BASES, EXISTING_ALIASES } from './endpoints'

/** In the catalogue's order, which is not the order in which seats are offered. */
const IDS = [
  'anthropic',
  'openai',
  'deepseek',
  'moonshot',
  'minimax',
] as const satisfies readonly SeatVendor[]

const VENDOR_DIALECTS = ['anthropic-messages', 'openai-responses'] as const
export type VendorDialect = (typeof VENDOR_DIALECTS)[number]

const VENDOR_AUTHS = ['x-api-key', 'bearer'] as const
type VendorAuth = (typeof VENDOR_AUTHS)[number]

/** Where and how a seat of one vendor sends its requests. */
export type VendorEndpoint = {
  readonly base: string
  readonly path: string
  readonly dialect: VendorDialect
  readonly auth: VendorAuth
}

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

    const knownAliases = EXISTING_ALIASES[vendor.id] ?? []
    for (const [index, alias] of vendor.aliases.entries()) {
      if (!knownAliases.includes(alias)) report('catalogue_alias_unknown', ['aliases', index])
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
export const vendors: readonly VendorRow[] = [
  vendor('anthropic', 'Anthropic', {
    dialect: 'anthropic-messages',
    path: '/v1/messages',
    auth: 'x-api-key',
    webSearch: 'anthropic',
    models: ['claude-fable-5-1', 'claude-opus-5-5', 'claude-sonnet-5-5', 'claude-haiku-5-5'],
  }),
  vendor('openai', 'OpenAI', {
    dialect: 'openai-responses',
    path: '/v1/responses',
    auth: 'bearer',
    webSearch: 'openai',
    models: [
      'gpt-6.1-sol',
      'gpt-6-astra',
      'gpt-6-sol',
      'gpt-6-luna',
      'gpt-5.6-sol',
      'gpt-5.6-terra',
      'gpt-5.6-luna',
      'gpt-5.3-codex',
      'gpt-5.5',
    ],
  }),
  vendor('deepseek', 'DeepSeek', {
    dialect: 'anthropic-messages',
    path: '/anthropic/v1/messages',
    auth: 'x-api-key',
    webSearch: null,
    models: ['deepseek-v4-pro', 'deepseek-flash'],
  }),
  vendor('moonshot', 'Kimi', {
    dialect: 'anthropic-messages',
    path: '/anthropic/v1/messages',
    auth: 'bearer',
    webSearch: null,
    models: ['kimi-k3', 'kimi-k2.7-code-highspeed', 'kimi-k2.7-code', 'kimi-k2.6'],
  }),
  vendor('minimax', 'MiniMax', {
    dialect: 'anthropic-messages',
    path: '/anthropic/v1/messages',
    auth: 'bearer',
    webSearch: null,
    models: ['MiniMax-M2.7-highspeed', 'MiniMax-M2.7', 'MiniMax-M3', 'MiniMax-M3.1-Flash-Preview'],
  }),
]

function vendor(
  id: SeatVendor,
  displayName: string,
  api: Pick<VendorRow, 'dialect' | 'path' | 'auth'> & {
    readonly webSearch: VendorRow['capabilities']['webSearch']
    readonly models: readonly string[]
  },
): VendorRow {
  const base = API_BASES[id]
  const aliases = EXISTING_ALIASES[id] ?? []
  return {
    id,
    displayName,
    dialect: api.dialect,
    base,
    path: api.path,
    auth: api.auth,
    credentialRef: id,
    priceKey: id,
    reachUrls: [...aliases, base],
    aliases: [...aliases],
    models: api.models.map((model) => ({ id: model })),
    capabilities: { webSearch: api.webSearch, images: false },
    experimental: false,
    offered: true,
  }
}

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
