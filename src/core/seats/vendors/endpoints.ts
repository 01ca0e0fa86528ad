/**
 * Configuration: the HTTPS roots at which the vendors are reached. The path of an API stands in the vendor
 * catalogue.
 */
import type { SeatVendor } from '../../../shared/seats/seat-providers'

export const API_BASES: Readonly<Record<SeatVendor, string>> = Object.freeze({
  anthropic: 'https://api.anthropic.com',
  openai: 'https://api.openai.com',
  deepseek: 'https://api.deepseek.com',
  moonshot: 'https://api.moonshot.ai',
  minimax: 'https://api.minimax.io',
})

/** Other roots of a vendor. The catalogue accepts no alias beside these. */
export const EXISTING_ALIASES: Readonly<Partial<Record<SeatVendor, readonly string[]>>> = Object.freeze({
  openai: ['https://chatgpt.com'],
  moonshot: ['https://api.moonshot.cn'],
})
