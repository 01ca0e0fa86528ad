/** The seats of the shown or the next question, as a button, and the menu of all configured seats behind it. */
import { type RefObject, useRef, useState } from 'react'
import type { ChatSeatsView, PairTier } from '../../../shared/seats/chat-seats'
import { Button, LinkButton } from '../../controls/button'
import { Kv } from '../../controls/field-lists'
import { Lamp } from '../../controls/signs'
import { requestOpenSettings } from '../../state/open-settings'
import { useWindowEvent } from '../../state/use-window-event'
import { useTranslation } from '../../texts/i18n'
import { modelOf } from '../../texts/labels/seat-names'
import type { TopbarSeats } from '../shown-question'

type SeatPairProps = { readonly seats: TopbarSeats; readonly configured: ChatSeatsView | null }

export function SeatPair({ seats: { a, b, lamps }, configured }: SeatPairProps) {
  const { t } = useTranslation()
  const [open, setOpen] = useState(false)
  const area = useRef<HTMLDivElement>(null)
  const [lampA, lampB] = lamps
  const shown = open && configured !== null
  return (
    <div className="seat-pair" ref={area}>
      <Button look="quiet" aria-haspopup="dialog" aria-expanded={shown} onClick={() => setOpen(!shown)}>
        {lampA && <Lamp lamp={lampA} />}
        <b className="truncate">{modelOf(a)}</b>
        {b !== null && (
          <>
            {t('chat.seats.plus')}
            {lampB && <Lamp lamp={lampB} />}
            <b className="truncate">{modelOf(b)}</b>
          </>
        )}
        {t('chat.seats.more')}
      </Button>
      {shown && <SeatMenu seats={configured} area={area} onClose={() => setOpen(false)} />}
    </div>
  )
}

type SeatMenuProps = {
  readonly seats: ChatSeatsView
  /** Holds the menu and its button; a press or the focus anywhere else closes the menu. */
  readonly area: RefObject<HTMLElement | null>
  readonly onClose: () => void
}

/** Lists the seats of questions to come, whatever the shown question has. */
export function SeatMenu({ seats, area, onClose }: SeatMenuProps) {
  const { t } = useTranslation()
  const closeIfOutside = ({ target }: Event) => {
    if (!(target instanceof Node && area.current?.contains(target))) onClose()
  }
  useWindowEvent('mousedown', closeIfOutside)
  useWindowEvent('focusin', closeIfOutside)
  useWindowEvent('keydown', ({ key }) => {
    if (key !== 'Escape') return
    if (area.current?.contains(document.activeElement)) area.current.querySelector('button')?.focus()
    onClose()
  })

  const pair = (tier: PairTier) =>
    t('chat.seats.pair', { a: modelOf(seats[tier].A), b: modelOf(seats[tier].B) })
  const organiser = (tier: PairTier) => modelOf(seats[tier][seats.organizerByTier[tier]])
  const organisers = t('chat.seats.organizerByTier', { quick: organiser('quick'), deep: organiser('deep') })
  return (
    <div className="seat-menu" role="dialog" aria-label={t('chat.seats.menuTitle')}>
      <b>{t('chat.seats.menuTitle')}</b>
      <Kv
        rows={[
          [t('chat.tier.quick'), pair('quick')],
          [t('chat.tier.deep'), pair('deep')],
          [t('chat.tier.single'), modelOf(seats.single)],
          [t('chat.seats.organizer'), organisers],
        ]}
      />
      <LinkButton
        onClick={() => {
          onClose()
          requestOpenSettings('chat')
        }}
      >
        {t('chat.seats.edit')}
      </LinkButton>
    </div>
  )
}
