/** The words for a version that ended without an answer: how far it came, why it stopped, what going on would do. */
import { ownValue } from '../../../shared/basics/own-value'
import type { SpendHold, VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { seatProduct, templateSeatName } from '../../answer/model/seats'
import type { StopItem } from '../../selectors/findings'
import { slotSpend, spentOf } from '../../selectors/spend'
import type { StopKind } from '../../selectors/stages'
import { hardCapOfView, isFullyChecked } from '../../selectors/version'
import { modelDisplayName } from '../../state/catalog/model-names'
import type { Translate } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { grouped } from '../../texts/labels/figures'
import { limitText } from '../../texts/labels/limits'
import { tierName } from '../../texts/labels/progress'
import { seatName } from '../../texts/labels/seat-names'
import { spentText } from '../../texts/labels/usage'

/**
 * Keys below `chat.stream`, by stop kind and tier. Interrupted and full-disk stops have no row
 * because `noteText` returns before it looks here.
 */
const NOTE_KEYS = Object.freeze({
  boundary: { deep: 'capDeep', other: 'cap' },
  spend: { deep: 'spend', other: 'spend' },
  user: { deep: 'userDeep', other: 'user' },
  unknown: { deep: 'genericDeep', other: 'generic' },
} as const)

/**
 * Reasons that a refused wrap-up can carry, with their text keys: `running` leads to
 * `chat.stream.wrapUpRunning`.
 */
const WRAP_UP_REFUSALS = Object.freeze({
  committed: 'wrapUpCommitted',
  running: 'wrapUpRunning',
  not_waiting: 'wrapUpNotWaiting',
  gone: 'wrapUpGone',
} as const)

/**
 * The order decides. The two outside causes come first, then the furthest step reached: a deep
 * version with its checks complete but no synthesis gets `leadOrganize`, while one with a
 * synthesis gets `leadReview`.
 */
export function leadText(t: Translate, stop: StopKind, version: VersionState): string {
  if (stop === 'interrupted') return t('chat.stop.leadInterrupted')
  if (stop === 'diskFull') return t('chat.stop.leadDiskFull')
  if (version.synthesis !== null) return t('chat.stop.leadReview')
  if (!isFullyChecked(version)) return t('chat.stop.lead')
  return t(version.snapshot.tier === 'deep' ? 'chat.stop.leadOrganize' : 'chat.stop.leadDetails')
}

export function itemText(t: Translate, view: QuestionView, version: VersionState, item: StopItem): string {
  if (item.kind === 'initial')
    return t('chat.stop.items.initial', { seat: templateSeatName(view, version, item.slot) })
  // The remaining kinds are themselves the last part of the text key, so a new kind needs a text
  // of that name under `chat.stop.items`.
  if (item.kind !== 'check' && item.kind !== 'decision') return t(`chat.stop.items.${item.kind}`)
  const seats = {
    rev: seatProduct(view, version, item.reviewer, 'check'),
    target: seatProduct(view, version, item.target),
  }
  if (item.kind === 'decision') return t('chat.stop.items.decision', seats)
  // A count of 0 is treated like a missing one and gets the plain wording, without a number.
  return item.found
    ? t('chat.stop.items.checkFound', { ...seats, n: item.found })
    : t('chat.stop.items.check', seats)
}

/** Null after a restart, where the lead has said it all. */
export function noteText(t: Translate, view: QuestionView, stop: Exclude<StopKind, 'failed'>): string | null {
  // These two returns also narrow `stop` to the keys of NOTE_KEYS, which the lookup below relies
  // on.
  if (stop === 'interrupted') return null
  if (stop === 'diskFull') return t('chat.stop.noteDiskFull')
  return t(`chat.stream.${NOTE_KEYS[stop][view.tier === 'deep' ? 'deep' : 'other']}`, {
    tier: tierName(t, view.tier),
    limit: limitText(t, hardCapOfView(view)),
  })
}

export function spendUsedText(t: Translate, view: QuestionView, version: VersionState): string {
  const { usd, output } = spentOf(view, version)
  return t('chat.stream.spendUsed', { spent: spentText(t, usd), tokens: grouped(output) })
}

/** What a seat has spent of its line. The line is that of its place, so a seat that it replaced counts too. */
export function spendHoldText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, spentUsd, capUsd, metering }: SpendHold,
): string {
  // `payees` are those paid for work in this slot, and may include a seat that has since been
  // replaced, or lack the present one.
  const { payees, atMost } = slotSpend(view, version, slot)
  const seat = seatName(view, slot)
  // Display names are compared, not model ids, so a model paid several times is named once. The
  // present seat is filtered out by the same spelling.
  const names = new Set(payees.map((payee) => modelDisplayName({ id: payee.requestedModelId })))
  const earlier = dotted(
    t,
    [...names].filter((name) => name !== seat),
  )
  // Nobody earlier: the seat alone is named. If GPT was paid and DeepSeek now sits there unpaid,
  // the "replaced" wording is used; once both have been paid, it is "together".
  const spender =
    earlier === ''
      ? seat
      : t(names.has(seat) ? 'chat.stream.spendHoldTogether' : 'chat.stream.spendHoldReplaced', {
          seat,
          earlier,
        })
  // Ceiling metering takes precedence below, so "at most" is said only without it.
  const listed = atMost ? 'spendHoldAtMost' : 'spendHold'
  return t(`chat.stream.${metering === 'ceiling' ? 'spendHoldCeiling' : listed}`, {
    seat: spender,
    spent: spentUsd.toFixed(2),
    cap: capUsd.toFixed(2),
  })
}

/** Why a wrap-up did not happen. */
export function refusedText(t: Translate, reason: string | undefined): string {
  // A missing or unlisted reason falls back to the general failure text, which also serves
  // requests that failed outright.
  return t(`chat.stream.${ownValue(WRAP_UP_REFUSALS, reason ?? '') ?? 'spendHoldWrapUpFailed'}`)
}
