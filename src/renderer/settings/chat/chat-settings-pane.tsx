/** Who takes each seat, and whether the web is used. */
import { type ReactNode, useId } from 'react'
import { otherSlot, SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { DEEP_SEAT_SEARCH, QUICK_SEAT_SEARCH } from '../../../shared/seats/seat-search'
import { useFocusKept } from '../../controls/behaviour/use-focus-kept'
import { Notice } from '../../controls/notice'
import { SettingGroup, ToggleRow } from '../../controls/setting-row'
import { useModelCatalog } from '../../state/catalog/catalog-store'
import { ipcErrorMessage } from '../../state/ipc-failure'
import { useTranslation } from '../../texts/i18n'
import { LoadLine } from '../load-line'
import { SeatRow } from './seat-row'
import { useChatSettings } from './use-chat-settings'
import './chat-settings-pane.css'

/**
 * Only the tiers with two seats. The single seat is drawn apart, as it has no partner whose vendor
 * could be taken.
 */
const TIERS = [
  { tier: 'quick', title: 'chat.pairQuick' },
  { tier: 'deep', title: 'chat.pairDeep' },
] as const

/**
 * Draws what `useChatSettings` returns and passes each change back to it, so a failed write shows
 * here as the former value with a notice.
 */
export function ChatSettingsPane() {
  const { t, i18n } = useTranslation('settings')
  const catalog = useModelCatalog()
  const settings = useChatSettings()
  // `saving` speaks of seat writes alone. It locks the pickers and leaves the switches free.
  const { load, failure, saving, seats, web } = settings
  // True while loading and also after a failed load. The seats shown then don't come from the
  // settings, and changing one would write the whole value over the stored pairs.
  const locked = load.state !== 'ready'
  useFocusKept(saving)

  // Built once and placed by `failure.ofSeat`: under the seats for a seat that was not stored,
  // above the switches for one of those.
  const failureLine = failure && (
    <Notice tone="bad">{ipcErrorMessage(failure.reason, i18n.language, t('settingSaveFailed'))}</Notice>
  )
  // The numbers come from the constants of the seat search, so the text follows when they change.
  const searchHint = t('chat.searchHintQuestion', {
    quick: QUICK_SEAT_SEARCH.perQuestion,
    deep: DEEP_SEAT_SEARCH.perQuestion,
  })

  // Turning the web off disables the search switch but leaves its value alone. If search was on,
  // it still shows as on, with a further sentence in its description, and is usable again as soon
  // as the web is back.
  return (
    <>
      <LoadLine load={load} />
      <SettingGroup
        title={t('chat.seatsTitle')}
        description={t(settings.source === 'stored' ? 'chat.seatsHint' : 'chat.seatsDefault')}
      >
        <div className="card" aria-busy={saving}>
          {TIERS.map(({ tier, title }) => (
            <Tier key={tier} title={t(title)}>
              {SEAT_SLOTS.map((slot) => (
                <SeatRow
                  key={slot}
                  slot={slot}
                  seat={seats[tier][slot]}
                  taken={seats[tier][otherSlot(slot)].vendor}
                  disabled={locked || saving}
                  onChange={(seat) => settings.setPairSeat(tier, slot, seat)}
                />
              ))}
            </Tier>
          ))}
          <Tier title={t('chat.pairSingle')}>
            <SeatRow
              slot="A"
              seat={settings.single}
              disabled={locked || saving}
              onChange={settings.setSingle}
            />
            <p className="note">{t('chat.singleHint')}</p>
          </Tier>
        </div>
        <p className="note">{t('chat.organizer')}</p>
        {catalog?.diffs.some(({ added }) => added.length > 0) && (
          <p className="note">{t('chat.modelNewNote')}</p>
        )}
        {failure?.ofSeat === true && failureLine}
      </SettingGroup>
      <div className="stack">
        {failure?.ofSeat === false && failureLine}
        <div className="card">
          <ToggleRow
            title={t('chat.webTitle')}
            description={t('chat.webHint')}
            on={web}
            disabled={locked}
            onChange={settings.setWeb}
          />
          <ToggleRow
            title={t('chat.searchTitle')}
            description={web ? searchHint : `${searchHint} ${t('chat.searchOffWeb')}`}
            on={settings.search}
            disabled={locked || !web}
            onChange={settings.setSearch}
          />
        </div>
      </div>
    </>
  )
}

/**
 * The heading names the fieldset through `aria-labelledby`. Several tiers stand on one page, so
 * each needs an id of its own, which `useId` gives.
 */
function Tier({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  const titleId = useId()
  return (
    <fieldset className="seat-tier" aria-labelledby={titleId}>
      <h4 id={titleId}>{title}</h4>
      <div className="stack">{children}</div>
    </fieldset>
  )
}
