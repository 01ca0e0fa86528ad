/**
 * The models that this build offers for each vendor, best choice first. A seat whose chosen model is not
 * listed falls back to the first. Ids go to the vendor exactly as written here.
 */
import { ownValue } from '../basics/own-value'

type StaticModel = {
  readonly id: string
  readonly displayName: string
  readonly efforts: readonly string[]
}

export const CLAUDE_CODE_EFFORTS: readonly string[] = Object.freeze(['low', 'medium', 'high'])

/** By vendor and access, joined by a colon. */
export const STATIC_MODELS: Readonly<Record<string, readonly StaticModel[]>> = Object.freeze({
  'anthropic:api': models([
    ['claude-sonnet-5-5', 'Claude Sonnet 5.5'],
    ['claude-fable-5-1', 'Claude Fable 5.1'],
    ['claude-opus-5-5', 'Claude Opus 5.5'],
    ['claude-haiku-5-5', 'Claude Haiku 5.5'],
  ]),
  'openai:api': models([
    ['gpt-6.1-sol', 'GPT-6.1 Sol'],
    ['gpt-6-astra', 'GPT-6 Astra'],
    ['gpt-6-sol', 'GPT-6 Sol'],
    ['gpt-6-luna', 'GPT-6 Luna'],
    ['gpt-5.6-sol', 'GPT-5.6 Sol'],
    ['gpt-5.6-terra', 'GPT-5.6 Terra'],
    ['gpt-5.6-luna', 'GPT-5.6 Luna'],
    ['gpt-5.5', 'GPT-5.5'],
  ]),
  'deepseek:api': models([
    ['deepseek-v4-pro', 'DeepSeek V4 Pro'],
    ['deepseek-flash', 'DeepSeek Flash'],
  ]),
  'moonshot:api': models([
    ['kimi-k3', 'Kimi K3'],
    ['kimi-k2.7-code', 'Kimi K2.7 Code'],
    ['kimi-k2.6', 'Kimi K2.6'],
  ]),
  'minimax:api': models([
    ['MiniMax-M3', 'MiniMax M3'],
    ['MiniMax-M2.7', 'MiniMax M2.7'],
    ['MiniMax-M2.7-highspeed', 'MiniMax M2.7 Highspeed'],
    ['MiniMax-M2.5', 'MiniMax M2.5'],
    ['MiniMax-M2.1', 'MiniMax M2.1'],
    ['MiniMax-M2', 'MiniMax M2'],
  ]),
})

function models(rows: readonly (readonly [id: string, displayName: string])[]): readonly StaticModel[] {
  return Object.freeze(
    rows.map(([id, displayName]) => Object.freeze({ id, displayName, efforts: CLAUDE_CODE_EFFORTS })),
  )
}

/** The models of a seat's vendor and access; empty where this build knows none. */
export function seatCatalogModels(seat: {
  readonly vendor: string
  readonly access: string
}): readonly StaticModel[] {
  return ownValue(STATIC_MODELS, `${seat.vendor}:${seat.access}`) ?? []
}
