/** Which model ids of a vendor's list can be new: the rest are built in, old, dated, or made for another task. */
import { seatCatalogModels } from '../../../shared/seats/static-models'
import { CEILING_VENDORS } from '../../pricing/ceiling-price'
import { LISTED_PRICES_BY_VENDOR } from '../../pricing/price-table'

/** Who is asked for models. A new model of any other vendor would have no price. */
export const DISCOVERY_VENDORS = CEILING_VENDORS
export type DiscoveryVendor = (typeof DISCOVERY_VENDORS)[number]

type ByVendor<Value> = Readonly<Record<DiscoveryVendor, Value>>

const VALID_ID = /^[A-Za-z0-9._-]{1,128}$/

const VENDOR_ID: ByVendor<RegExp> = Object.freeze({
  anthropic: /^claude-/,
  openai: /^gpt-[0-9]/,
  deepseek: /^deepseek-/,
  moonshot: /^kimi-/,
})

/** A model as it was on one day. */
const SNAPSHOT = /-(?:\d{8}|\d{4}-\d{2}-\d{2})$/

const KNOWN_OLDER_MODELS: ByVendor<readonly string[]> = Object.freeze({
  anthropic: [
    'claude-mythos-5-1',
    'claude-mythos-5',
    'claude-mythos-preview',
    'claude-fable-5',
    'claude-opus-5',
    'claude-sonnet-5',
    'claude-opus-4-8',
    'claude-opus-4-7',
    'claude-opus-4-6',
    'claude-sonnet-4-6',
  ],
  openai: [
    'gpt-5.5-pro',
    'gpt-5.4',
    'gpt-5.4-pro',
    'gpt-5.4-mini',
    'gpt-5.2',
    'gpt-5.2-pro',
    'gpt-5',
    'gpt-5-mini',
    'gpt-5-nano',
    'gpt-5-pro',
    'gpt-5.6-cyber',
  ],
  deepseek: ['deepseek-chat', 'deepseek-reasoner', 'deepseek-v4-flash', 'deepseek-v4-flash-vision-exp'],
  moonshot: [
    'kimi-k2.7-code-highspeed',
    'kimi-k2.5',
    'kimi-k2-0905-preview',
    'kimi-k2-0711-preview',
    'kimi-k2-turbo-preview',
    'kimi-k2-thinking',
    'kimi-k2-thinking-turbo',
    'kimi-thinking-preview',
  ],
})

/** Models whose listed price also holds for every id that begins with theirs: those are variants, not new. */
const PREFIX_PRICED_KEYS: ByVendor<readonly string[]> = Object.freeze({
  anthropic: prefixPricedKeys('anthropic'),
  openai: prefixPricedKeys('openai'),
  deepseek: prefixPricedKeys('deepseek'),
  moonshot: prefixPricedKeys('moonshot'),
})

function prefixPricedKeys(vendor: DiscoveryVendor): readonly string[] {
  return Object.entries(LISTED_PRICES_BY_VENDOR[vendor])
    .filter(([, { snapshotsOnly }]) => snapshotsOnly !== true)
    .map(([model]) => model)
}

const OPENAI_EXCLUDED_SEGMENTS: readonly string[] = Object.freeze([
  'audio',
  'realtime',
  'transcribe',
  'tts',
  'image',
  'search',
  'embedding',
  'moderation',
  'instruct',
  'computer',
  'codex',
  'research',
  'cyber',
  'pro',
  'oss',
  'latest',
])

const MOONSHOT_EXCLUDED_SEGMENTS: readonly string[] = Object.freeze(['latest'])

/** Words that tell, between the hyphens of an id, that no seat can use the model. */
const EXCLUDED_SEGMENTS: ByVendor<readonly string[]> = Object.freeze({
  anthropic: [],
  openai: OPENAI_EXCLUDED_SEGMENTS,
  deepseek: [],
  moonshot: MOONSHOT_EXCLUDED_SEGMENTS,
})

export function builtInIds(vendor: DiscoveryVendor): readonly string[] {
  return seatCatalogModels({ vendor, access: 'api' }).map((model) => model.id)
}

/** Whether a model of that id would be new. */
export function eligible(vendor: DiscoveryVendor, id: string, builtIn: readonly string[]): boolean {
  return (
    VALID_ID.test(id) &&
    VENDOR_ID[vendor].test(id) &&
    !SNAPSHOT.test(id) &&
    !builtIn.includes(id) &&
    !KNOWN_OLDER_MODELS[vendor].includes(id) &&
    !PREFIX_PRICED_KEYS[vendor].some((model) => id.startsWith(`${model}-`)) &&
    !id.split('-').some((segment) => EXCLUDED_SEGMENTS[vendor].includes(segment))
  )
}
