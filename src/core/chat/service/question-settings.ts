/** What the user's settings and the service's boundaries make of one question. */
import type { ChatBudget } from '../../../shared/question/budget'
import type { QuestionTier, WebAccess } from '../../../shared/question/vocabulary'
import type { SeatVendor } from '../../../shared/seats/seat-providers'
import { type SeatSearchLimits, seatSearchLimits } from '../../../shared/seats/seat-search'
import {
  API_SPEND_CAP_BY_VENDOR_SETTING_KEY,
  API_SPEND_CAP_SETTING_KEY,
  apiSpendCapUsdFor,
  CHAT_WEB_SOURCES_SETTING_KEY,
  chatSeatWebSearchEnabled,
  chatWebSourcesEnabled,
} from '../../../shared/settings'
import type { SettingsReader } from '../../seats/seat-choices'
import { budgetFor, hardCapOf, withBoundaries } from '../runner/budget'
import type { ChatServiceDeps } from './deps'

export function budget(
  { stopAfterMs = 0, hardCapMs = 0 }: Pick<ChatServiceDeps, 'stopAfterMs' | 'hardCapMs'>,
  tier: QuestionTier,
): ChatBudget {
  const base = budgetFor(tier)
  const soft = stopAfterMs > 0 ? stopAfterMs : base.stopAfterMs
  const hard = hardCapMs > 0 ? Math.min(hardCapMs, hardCapOf(base)) : hardCapOf(base)
  return soft === base.stopAfterMs && hard === base.hardCapMs ? base : withBoundaries(base, soft, hard)
}

export function webAccessFrom(settings: SettingsReader): WebAccess {
  return chatWebSourcesEnabled(settings.get(CHAT_WEB_SOURCES_SETTING_KEY)) ? 'on' : 'off'
}

/** Null when the seats may not search. */
export function seatSearchFor(web: WebAccess, setting: unknown, tier: QuestionTier): SeatSearchLimits | null {
  return web === 'on' && chatSeatWebSearchEnabled(setting) ? seatSearchLimits(tier) : null
}

/** Reads the settings at every call, so that a changed line counts for a question that is running. */
export function spendCapUsdFrom(settings: SettingsReader): (vendor: SeatVendor) => number {
  return (vendor) =>
    apiSpendCapUsdFor(
      settings.get(API_SPEND_CAP_SETTING_KEY),
      settings.get(API_SPEND_CAP_BY_VENDOR_SETTING_KEY),
      vendor,
    )
}
