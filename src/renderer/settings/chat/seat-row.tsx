/** One seat: its vendor and its model. */
import { useId } from 'react'
import { otherSlot, type SeatSlot } from '../../../shared/question/vocabulary'
import {
  isSeatVendor,
  SEAT_VENDOR_LABELS,
  type SeatProvider,
  type SeatVendor,
} from '../../../shared/seats/seat-providers'
import { Select } from '../../controls/field'
import { Notice } from '../../controls/notice'
import { VendorDot } from '../../controls/signs'
import { useFreshModelIds, useModelCatalogSnapshot } from '../../state/catalog/catalog-store'
import { modelDisplayName } from '../../state/catalog/model-names'
import {
  canonicalSeatModelId,
  MINIMAX_LISTED,
  reseat,
  seatModelOptions,
  seatVendorOrder,
  withModel,
} from '../../state/catalog/seat-models'
import { useTranslation } from '../../texts/i18n'
import { useSettingsCopy } from '../settings-copy'
import './seat-row.css'

type SeatRowProps = {
  readonly slot: SeatSlot
  readonly seat: SeatProvider
  /** The vendor of the pair's other seat. */
  readonly taken?: SeatVendor
  readonly disabled: boolean
  /**
   * Takes a complete seat to put in place of the old one, not a patch.
   */
  readonly onChange: (seat: SeatProvider) => void
}

/**
 * Hands the same props to both pickers and keeps no choice itself. A picker builds a whole new
 * seat and sends it through `onChange`; the row changes when the parent passes that seat back.
 */
export function SeatRow(props: SeatRowProps) {
  const titleId = useId()
  const { vendor } = props.seat
  return (
    <fieldset className="seat-row" aria-labelledby={titleId}>
      <h5 id={titleId}>
        <span className="seat-row__slot">{props.slot}</span> <VendorDot vendor={vendor} />
        {SEAT_VENDOR_LABELS[vendor].product}
      </h5>
      <VendorPicker {...props} />
      <ModelPicker {...props} />
    </fieldset>
  )
}

function VendorPicker({ slot, seat, taken, disabled, onChange }: SeatRowProps) {
  const { t } = useTranslation('settings')

  // For seat A with MiniMax taken by its partner, the entry reads "MiniMax · MiniMax — Seat B
  // already uses MiniMax". The slot named is the other one, since that is where the vendor sits.
  function entryText(vendor: SeatVendor): string {
    const { company, product } = SEAT_VENDOR_LABELS[vendor]
    const name = `${company} · ${product}`
    return vendor === taken
      ? `${name} — ${t('seats.vendorTaken', { slot: otherSlot(slot), vendor: company })}`
      : name
  }

  // The vendors in use are passed along so that each has an entry even when it is not among the
  // usual ones. A seat without a partner passes its own vendor twice. The taken vendor is listed
  // but disabled, which keeps a pair from choosing the same one here, and `isSeatVendor` narrows
  // the plain string of the element before `reseat` gets it.
  return (
    <Select
      aria-label={t('seats.vendor')}
      value={seat.vendor}
      disabled={disabled}
      onChange={({ target: { value } }) => isSeatVendor(value) && onChange(reseat(seat, { vendor: value }))}
    >
      {seatVendorOrder(MINIMAX_LISTED, [seat.vendor, taken ?? seat.vendor]).map((vendor) => (
        <option key={vendor} value={vendor} disabled={vendor === taken}>
          {entryText(vendor)}
        </option>
      ))}
    </Select>
  )
}

function ModelPicker({ seat, disabled, onChange }: SeatRowProps) {
  const { t } = useTranslation('settings')
  const copy = useSettingsCopy()
  const options = seatModelOptions(seat, useModelCatalogSnapshot())
  const fresh = useFreshModelIds(seat)
  // Brought to its canonical form first, because it is compared with the ids of the options below.
  const chosen = canonicalSeatModelId(seat, seat.model)
  const chosenName = modelDisplayName({ id: chosen })
  // An empty id means that no model was fixed. It gets the `auto` entry and never counts as
  // unlisted.
  const unlisted = chosen !== '' && !options.some(({ id }) => id === chosen)

  // Only an id found among the options is passed on. The `auto` entry and the unlisted one have no
  // option behind them, so choosing either changes nothing.
  function choose(id: string): void {
    const option = options.find((each) => each.id === id)
    if (option !== undefined) onChange(withModel(seat, option))
  }

  // The two extra entries give `value` something to match; without them React would show the first
  // option as chosen. When there are no options at all, the picker is disabled and the warning is
  // held back, since any fixed model would then look unlisted.
  return (
    <>
      <Select
        aria-label={copy('defaultModel')}
        value={chosen}
        disabled={disabled || options.length === 0}
        onChange={({ target }) => choose(target.value)}
      >
        {chosen === '' && <option value="">{copy('auto')}</option>}
        {unlisted && <option value={chosen}>{chosenName}</option>}
        {options.map((option) => (
          <option key={option.id} value={option.id} title={option.id}>
            {modelDisplayName(option)}
            {fresh.has(option.id) && ` · ${t('modelCatalog.newTag')}`}
          </option>
        ))}
      </Select>
      {unlisted && options.length > 0 && (
        <Notice tone="warn" role="alert">
          {t('chat.modelMissing', { model: chosenName, product: SEAT_VENDOR_LABELS[seat.vendor].product })}
        </Notice>
      )}
    </>
  )
}
