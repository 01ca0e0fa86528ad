/** What was asked of each seat: its vendor, its model, and how much it could search and read. */
import { DEFAULT_PAGE_ALLOWANCE } from '../../../../shared/question/budget'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionSeat, QuestionView } from '../../../../shared/question/view'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { searchRefused } from '../../../../shared/rules/search-refused'
import { SEAT_VENDOR_LABELS } from '../../../../shared/seats/seat-providers'
import { seatSearchLimits } from '../../../../shared/seats/seat-search'
import { seatSearches } from '../../../selectors/spend'
import { slotsOf } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { tierName } from '../../../texts/labels/progress'
import { seatShort } from '../../../texts/labels/seat-names'
import { ModelFallbacks, type VersionProps } from '../parts'

/**
 * One row of the table. The function is called once for each seat's column, so a row needs no
 * knowledge of how many seats there are.
 */
type ParamRow = readonly [label: string, textOf: (slot: SeatSlot) => string]

/**
 * Draws the seats as columns and the things asked of them as rows. Head and body walk the same
 * slots array, which keeps each cell under its own seat. The labels double as React keys, so no
 * two rows may have the same label text.
 */
export function Params({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const { seats } = view
  // These values belong to the version that is shown, while vendor and model are read from the
  // view's seats and so do not change with the version passed in.
  const { questionVersion, tier, web } = version.snapshot
  const slots = slotsOf(view)
  // The requested model falls back with ||, so an empty string gets the default text just as a
  // missing one does.
  const rows: readonly ParamRow[] = [
    [t('chat.params.vendor'), (slot) => vendorText(t, seats[slot])],
    [t('chat.evidence.requested'), (slot) => seats[slot].provider.model || t('chat.params.effortDefault')],
    [t('chat.summary.reported'), (slot) => reportedModel(t, seats[slot])],
    [t('chat.params.search'), (slot) => searchText(t, view, version, slot)],
  ]
  return (
    <div className="stack">
      <table className="chat-params" aria-label={t('chat.params.title')}>
        <thead>
          <tr>
            <td />
            {slots.map((slot) => (
              <th key={slot} scope="col">
                {dotted(t, [slot, seatShort(view, slot)])}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {rows.map(([label, textOf]) => (
            <tr key={label}>
              <th scope="row">{label}</th>
              {slots.map((slot) => (
                <td key={slot}>{textOf(slot)}</td>
              ))}
            </tr>
          ))}
        </tbody>
      </table>
      <ModelFallbacks view={view} />
      <p className="note">
        {t('chat.params.shared', {
          round: t('chat.summary.round', { n: questionVersion, tier: tierName(t, tier) }),
          web: t(web === 'on' ? 'chat.params.webOn' : 'chat.params.webOff'),
        })}
      </p>
    </div>
  )
}

function vendorText(t: Translate, { provider: { vendor, access } }: QuestionSeat): string {
  return dotted(t, [
    SEAT_VENDOR_LABELS[vendor].company,
    t(access === 'api' ? 'chat.params.accessApi' : 'chat.params.accessSubscription'),
  ])
}

/**
 * A missing identity, a missing or empty id and the literal 'not_reported' all end in the same
 * text, so the marker never reaches the user as if it were a model's name.
 */
function reportedModel(t: Translate, { identity }: QuestionSeat): string {
  const model = identity?.reportedModelId
  return model && model !== 'not_reported' ? model : t('chat.summary.modelNotReported')
}

/**
 * The order of the cases matters: with the web off the seat gets that text even if a search was
 * refused too, and a refusal hides the counts.
 */
function searchText(t: Translate, view: QuestionView, version: VersionState, slot: SeatSlot): string {
  if (version.snapshot.web !== 'on') return t('chat.params.searchOff')
  if (searchRefused(version, slot)) return t('chat.params.searchRefused')
  // The page allowance falls back with ??, so only null or undefined take the default. A budget of
  // 0 is shown as 0.
  return t(view.tier === 'single' ? 'chat.params.searchValueSingle' : 'chat.params.searchValue', {
    n: seatSearches(view, version, slot),
    max: seatSearchLimits(version.snapshot.tier).perQuestion,
    pages: view.budget.sourcesPerQuestion ?? DEFAULT_PAGE_ALLOWANCE,
  })
}
