/**
 * What the window and the core both know of each vendor. How a vendor is reached, and what its models cost and take in,
 * only the core knows (`core/vendors/vendor-apis.ts`). Whatever lists or names vendors is made from these records.
 */
import type { Language } from '../question/vocabulary'

/** In the order in which seats are offered. */
export const SEAT_VENDORS = ['anthropic', 'openai', 'moonshot', 'deepseek', 'minimax'] as const
export type SeatVendor = (typeof SEAT_VENDORS)[number]

/** The vendor as the user agrees to it. The addresses are the vendors' own; nobody has checked them from this build. */
type ConsentWording = Readonly<Record<Language, string>> & { readonly policyUrl: string }

/** Where the user gets a key, and where the requests go if the vendor speaks another one's dialect. */
type KeyHint = { readonly platform: string; readonly endpoint?: string }

type VendorRecord = {
  /** The company word names a vendor; the product word names its seat. */
  readonly label: { readonly company: string; readonly product: string }
  /** The name of its colour in the window's tokens. */
  readonly colour: string
  /** The names of the models to choose from by their ids, best choice first. The vendor gets the ids exactly so. */
  readonly models: Readonly<Record<string, string>>
} & (
  | { readonly experimental: false; readonly consent: ConsentWording; readonly keyHint: KeyHint }
  /** Offered only on demand. Without wording nothing can be allowed for the vendor. */
  | { readonly experimental: true; readonly consent: ConsentWording | null; readonly keyHint: null }
)

/** In the order of the fields for their keys. */
export const VENDORS = Object.freeze({
  anthropic: {
    label: { company: 'Anthropic', product: 'Claude' },
    colour: 'claude',
    experimental: false,
    consent: {
      en: 'Anthropic',
      zh: 'Anthropic',
      policyUrl: 'https://www.anthropic.com/legal/privacy',
    },
    keyHint: { platform: 'console.anthropic.com' },
    models: {
      'claude-sonnet-5-5': 'Claude Sonnet 5.5',
      'claude-fable-5-1': 'Claude Fable 5.1',
      'claude-opus-5-5': 'Claude Opus 5.5',
      'claude-haiku-5-5': 'Claude Haiku 5.5',
    },
  },

  openai: {
    label: { company: 'OpenAI', product: 'GPT' },
    colour: 'codex',
    experimental: false,
    consent: {
      en: 'OpenAI',
      zh: 'OpenAI',
      policyUrl: 'https://openai.com/policies/privacy-policy/',
    },
    keyHint: { platform: 'platform.openai.com' },
    models: {
      'gpt-6.1-sol': 'GPT-6.1 Sol',
      'gpt-6-astra': 'GPT-6 Astra',
      'gpt-6-sol': 'GPT-6 Sol',
      'gpt-6-luna': 'GPT-6 Luna',
      'gpt-5.6-sol': 'GPT-5.6 Sol',
      'gpt-5.6-terra': 'GPT-5.6 Terra',
      'gpt-5.6-luna': 'GPT-5.6 Luna',
      'gpt-5.5': 'GPT-5.5',
    },
  },

  deepseek: {
    label: { company: 'DeepSeek', product: 'DeepSeek' },
    colour: 'deepseek',
    experimental: false,
    consent: {
      en: 'DeepSeek',
      zh: 'DeepSeek',
      policyUrl: 'https://cdn.deepseek.com/policies/en-US/deepseek-privacy-policy.html',
    },
    keyHint: { endpoint: 'api.deepseek.com', platform: 'platform.deepseek.com' },
    models: {
      'deepseek-v4-pro': 'DeepSeek V4 Pro',
      'deepseek-flash': 'DeepSeek Flash',
    },
  },

  moonshot: {
    label: { company: 'Moonshot', product: 'Kimi' },
    colour: 'kimi',
    experimental: false,
    consent: {
      en: 'Moonshot AI (Kimi)',
      zh: 'Moonshot AI（Kimi）',
      policyUrl: 'https://platform.moonshot.ai/docs/agreement/userprivacy',
    },
    keyHint: { endpoint: 'api.moonshot.ai', platform: 'platform.moonshot.ai' },
    models: {
      'kimi-k3': 'Kimi K3',
      'kimi-k2.7-code': 'Kimi K2.7 Code',
      'kimi-k2.6': 'Kimi K2.6',
    },
  },

  minimax: {
    label: { company: 'MiniMax', product: 'MiniMax' },
    colour: 'minimax',
    experimental: true,
    consent: null,
    keyHint: null,
    models: {
      'MiniMax-M3': 'MiniMax M3',
      'MiniMax-M2.7': 'MiniMax M2.7',
      'MiniMax-M2.7-highspeed': 'MiniMax M2.7 Highspeed',
      'MiniMax-M2.5': 'MiniMax M2.5',
      'MiniMax-M2.1': 'MiniMax M2.1',
      'MiniMax-M2': 'MiniMax M2',
    },
  },
} as const satisfies Readonly<Record<SeatVendor, VendorRecord>>)
