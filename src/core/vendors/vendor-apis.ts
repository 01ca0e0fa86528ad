/**
 * How each vendor is reached, and what its models cost, take in and see. What the window knows too stands in
 * `shared/seats/vendors.ts`.
 */
import type { SeatVendor } from '../../shared/seats/vendors'
import type { ModelRecord, VendorApi } from './vendor-api'

/**
 * The mapped type demands a record for each SeatVendor, and VendorApi one for each model that
 * VENDORS lists, so a model added there fails the type check until it has a price, a window and a
 * picture entry here. A null price passes only for a vendor marked experimental in VENDORS. The
 * catalogue copies address, dialect and authentication into its rows and checks them on loading,
 * so a base with a path behind its host throws there. A null contextWindow stays out of the map in
 * context-window.ts, which then assumes 200,000 tokens.
 */
export const VENDOR_APIS: { readonly [Vendor in SeatVendor]: VendorApi<Vendor> } = {
  deepseek: {
    displayName: 'DeepSeek',
    seatName: 'DeepSeek',
    base: 'https://api.deepseek.com',
    aliases: [],
    path: '/anthropic/v1/messages',
    dialect: 'anthropic-messages',
    auth: 'x-api-key',
    webSearch: null,
    pictures: 'none',
    modelList: {
      path: '/models',
      form: 'openai',
      ids: /^deepseek-/,
      olderModels: [
        'deepseek-chat',
        'deepseek-reasoner',
        'deepseek-v4-flash',
        'deepseek-v4-flash-vision-exp',
      ],
      excludedWords: [],
      // Entries hold unknown values, so the array test must come before length and index are read.
      // An entry without the field, or with something other than an array in it, counts as
      // offered; a list that does not report modalities therefore loses no model. Where there is
      // an array, it must be exactly one "text": ["text"] passes, while ["text", "image"],
      // ["image"] and the empty array do not. The length check is what keeps out a model that
      // gives text and something else besides.
      isOffered: ({ output_modalities: modalities }) =>
        !Array.isArray(modalities) || (modalities.length === 1 && modalities[0] === 'text'),
    },
    models: {
      'deepseek-v4-pro': {
        price: { input: 1.32, cachedInput: 0.044, output: 3.96 },
        contextWindow: 128_000,
        pictures: null,
      },
      'deepseek-flash': {
        price: { input: 0.3, cachedInput: 0.006, output: 1.2 },
        contextWindow: 128_000,
        pictures: 'unproven',
      },
    },
  },

  anthropic: {
    displayName: 'Anthropic',
    seatName: 'Claude',
    base: 'https://api.anthropic.com',
    aliases: [],
    path: '/v1/messages',
    dialect: 'anthropic-messages',
    auth: 'x-api-key',
    webSearch: 'anthropic',
    pictures: 'direct',
    modelList: {
      path: '/v1/models?limit=1000',
      form: 'anthropic',
      ids: /^claude-/,
      olderModels: [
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
      excludedWords: [],
      // Only a text can rule a model out here: a missing, null or otherwise typed lifecycle counts
      // as offered, so a list without the field keeps its models. Any text but the exact "active"
      // says no, which includes "Active", since the comparison heeds case, and also the empty
      // text. In that last point it differs from the OpenAI record, where an empty text in the
      // field it reads leaves the model offered.
      isOffered: ({ lifecycle }) => typeof lifecycle !== 'string' || lifecycle === 'active',
    },
    // The cache-write rate is the one for writes that are kept for five minutes.
    models: {
      'claude-fable-5-1': {
        price: { input: 10, cachedInput: 0.25, output: 50, cacheWrite: 12.5, snapshotsOnly: true },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'claude-opus-5-5': {
        price: { input: 4, cachedInput: 0.2, output: 20, cacheWrite: 5, snapshotsOnly: true },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'claude-sonnet-5-5': {
        price: { input: 2, cachedInput: 0.1, output: 10, cacheWrite: 2.5, snapshotsOnly: true },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'claude-haiku-5-5': {
        price: {
          input: 0.1,
          cachedInput: 0.01,
          output: 0.5,
          cacheWrite: 0.125,
          longPrompt: {
            aboveInputTokens: 100_000,
            input: 0.5,
            cachedInput: 0.05,
            output: 2.5,
            cacheWrite: 0.625,
          },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
    },
  },

  openai: {
    displayName: 'OpenAI',
    seatName: 'OpenAI',
    base: 'https://api.openai.com',
    aliases: ['https://chatgpt.com'],
    path: '/v1/responses',
    dialect: 'openai-responses',
    auth: 'bearer',
    webSearch: 'openai',
    pictures: 'direct',
    modelList: {
      path: '/v1/models',
      form: 'openai',
      ids: /^gpt-[0-9]/,
      olderModels: [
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
      excludedWords: [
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
      ],
      // The mere presence of a date decides, not its value: nothing is parsed or compared with the
      // clock, so a model whose shutdown lies months ahead is already treated as not offered, and
      // the answer for an entry does not change as time passes. A missing field, null and the
      // empty text all mean that no shutdown is announced, and the model stays. Taking out the
      // comparison with the empty text would drop entries that carry the field unfilled.
      isOffered: ({ shutdown_date }) => typeof shutdown_date !== 'string' || shutdown_date === '',
    },
    // From GPT-5.6 on, writing to the cache costs a quarter more than reading.
    models: {
      'gpt-6.1-sol': {
        price: {
          input: 2,
          cachedInput: 0.1,
          output: 10,
          cacheWrite: 2.5,
          longPrompt: { aboveInputTokens: 272_000, input: 4, cachedInput: 0.2, output: 15, cacheWrite: 5 },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-6-astra': {
        price: {
          input: 10,
          cachedInput: 1,
          output: 50,
          cacheWrite: 12.5,
          longPrompt: { aboveInputTokens: 272_000, input: 20, cachedInput: 2, output: 75, cacheWrite: 25 },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-6-sol': {
        price: {
          input: 2,
          cachedInput: 0.2,
          output: 10,
          cacheWrite: 2.5,
          longPrompt: { aboveInputTokens: 272_000, input: 4, cachedInput: 0.4, output: 15, cacheWrite: 5 },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-6-luna': {
        price: {
          input: 0.1,
          cachedInput: 0.01,
          output: 0.5,
          cacheWrite: 0.125,
          longPrompt: {
            aboveInputTokens: 272_000,
            input: 0.2,
            cachedInput: 0.02,
            output: 0.75,
            cacheWrite: 0.25,
          },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-5.6-sol': {
        price: { input: 4, cachedInput: 0.4, output: 20, cacheWrite: 5 },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-5.6-terra': {
        price: { input: 2, cachedInput: 0.2, output: 12, cacheWrite: 2.5 },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-5.6-luna': {
        price: { input: 0.2, cachedInput: 0.02, output: 1.2, cacheWrite: 0.25 },
        contextWindow: null,
        pictures: 'direct',
        takesCacheMark: true,
      },
      'gpt-5.3-codex': {
        price: { input: 1.75, cachedInput: 0.175, output: 14 },
        contextWindow: null,
        pictures: null,
      },
      'gpt-5.5': {
        price: {
          input: 5,
          cachedInput: 0.5,
          output: 30,
          longPrompt: { aboveInputTokens: 272_000, input: 10, cachedInput: 1, output: 45 },
          snapshotsOnly: true,
        },
        contextWindow: null,
        pictures: 'direct',
      },
    },
  },

  moonshot: {
    displayName: 'Kimi',
    seatName: 'Kimi',
    base: 'https://api.moonshot.ai',
    aliases: ['https://api.moonshot.cn'],
    path: '/anthropic/v1/messages',
    dialect: 'anthropic-messages',
    auth: 'bearer',
    webSearch: null,
    pictures: 'unproven',
    modelList: {
      path: '/v1/models',
      form: 'openai',
      ids: /^kimi-/,
      olderModels: [
        'kimi-k2.7-code-highspeed',
        'kimi-k2.5',
        'kimi-k2-0905-preview',
        'kimi-k2-0711-preview',
        'kimi-k2-turbo-preview',
        'kimi-k2-thinking',
        'kimi-k2-thinking-turbo',
        'kimi-thinking-preview',
      ],
      excludedWords: ['latest'],
      // ModelList requires this function, so a vendor whose entries are not judged by any field
      // still has to give one. The entry is ignored and the answer is the same for all of them,
      // which leaves the narrowing to the id alone: the pattern in ids asks for the beginning
      // "kimi-", and excludedWords names "latest", the second word of an id such as kimi-latest.
      isOffered: () => true,
    },
    models: {
      // The cache-write rate is the one for writes that are kept for five minutes.
      'kimi-k3': {
        price: { input: 3, cachedInput: 0.3, output: 15, cacheWrite: 3 },
        contextWindow: null,
        pictures: null,
      },
      'kimi-k2.7-code-highspeed': {
        price: { input: 1.9, cachedInput: 0.38, output: 8 },
        contextWindow: null,
        pictures: null,
      },
      'kimi-k2.7-code': {
        price: { input: 0.95, cachedInput: 0.19, output: 4 },
        contextWindow: null,
        pictures: null,
      },
      'kimi-k2.6': {
        price: { input: 0.95, cachedInput: 0.16, output: 4 },
        contextWindow: null,
        pictures: null,
      },
    },
  },

  minimax: {
    displayName: 'MiniMax',
    seatName: 'MiniMax',
    base: 'https://api.minimax.io',
    aliases: [],
    path: '/anthropic/v1/messages',
    dialect: 'anthropic-messages',
    auth: 'bearer',
    webSearch: null,
    pictures: 'unproven',
    modelList: null,
    models: {
      'MiniMax-M2.7-highspeed': {
        price: { input: 0.6, cachedInput: 0.06, output: 2.4 },
        contextWindow: 204_800,
        pictures: null,
      },
      'MiniMax-M2.7': {
        price: { input: 0.3, cachedInput: 0.06, output: 1.2 },
        contextWindow: 204_800,
        pictures: null,
      },
      'MiniMax-M3': {
        price: { input: 0.3, cachedInput: 0.06, output: 1.2 },
        contextWindow: 1_000_000,
        pictures: null,
      },
      'MiniMax-M3.1-Flash-Preview': { price: null, contextWindow: 1_000_000, pictures: null },
      'MiniMax-M2.5': { price: null, contextWindow: 204_800, pictures: null, isUncatalogued: true },
      'MiniMax-M2.1': { price: null, contextWindow: 204_800, pictures: null, isUncatalogued: true },
      'MiniMax-M2': { price: null, contextWindow: 204_800, pictures: null, isUncatalogued: true },
    },
  },
}

/** The vendor's models by their ids, in the order of its record. */
export function modelRecordsOf(
  vendor: SeatVendor,
): readonly (readonly [id: string, model: ModelRecord<SeatVendor>])[] {
  // Indexing with a vendor known only at run time gives a union of record types with different
  // keys. The annotation widens it without a cast to one type, whose price may be null, so callers
  // have to reckon with that. Object.entries keeps the written order because no id looks like an
  // integer; such keys would come first. For deepseek the pairs are deepseek-v4-pro, then
  // deepseek-flash. The array is new at each call, but the records in it are those of VENDOR_APIS.
  // Context-window.ts hands this function straight to flatMap, which also passes an index, so a
  // second parameter would receive that number.
  const models: Readonly<Record<string, ModelRecord<SeatVendor>>> = VENDOR_APIS[vendor].models
  return Object.entries(models)
}
