/** Notes above the field about what stands in the way of a send: a refusal, no key, no network, a pasted picture. */
import { type ClipboardEvent, useEffect, useState } from 'react'
import { API_CREDENTIAL_PROVIDER_NAMES } from '../../../shared/ipc/limits'
import { SEAT_VENDOR_LABELS, type SeatVendor } from '../../../shared/seats/seat-providers'
import { LinkButton } from '../../controls/button'
import { Notice } from '../../controls/notice'
import { invoke } from '../../state/bridge'
import { requestOpenSettings } from '../../state/open-settings'
import type { RoomRefusal } from '../../state/question/refusals'
import { useWindowEvent } from '../../state/use-window-event'
import { useLanguage, useTranslation } from '../../texts/i18n'
import { refusalText } from '../../texts/labels/failures'
import type { TopbarSeats } from '../shown-question'
import { composerNoteCopy } from './note-copy'

/** How long the note about a pasted picture stays. */
const NOTE_MS = 8000

type KeyStatus = Readonly<Partial<Record<SeatVendor, boolean>>>

export function RefusalNotice({ refusal }: { readonly refusal: RoomRefusal }) {
  const text = refusalText(useTranslation().t, refusal)
  return refusal.reason === 'consentGiven' ? (
    <Notice role="status">{text}</Notice>
  ) : (
    <Notice tone="bad">{text}</Notice>
  )
}

/**
 * Names the vendors that are to answer next and have no key, and shows in any case while there is no key at all. One
 * that the status does not mention may well be there.
 */
export function NoKeyHint({ seats }: { readonly seats: TopbarSeats | null }) {
  const { before, label, after } = composerNoteCopy(useLanguage()).noKey
  const [keys, setKeys] = useState<KeyStatus>({})
  useEffect(() => {
    invoke('credentials.status', {}).then(setKeys, () => {
      // It is only a hint; a question that lacks a key says so itself.
    })
  }, [])
  const isMissing = (vendor: SeatVendor) => keys[vendor] === false
  const missing = [seats?.a, seats?.b].flatMap((seat) => (seat && isMissing(seat.vendor) ? seat.vendor : []))
  if (missing.length === 0 && !API_CREDENTIAL_PROVIDER_NAMES.every(isMissing)) return null
  return (
    <Notice>
      {before}
      <LinkButton onClick={() => requestOpenSettings('apiKeys')}>{label}</LinkButton>
      {after(missing.map((vendor) => SEAT_VENDOR_LABELS[vendor].company))}
    </Notice>
  )
}

export function OfflineNote() {
  const { offline } = composerNoteCopy(useLanguage())
  const [online, setOnline] = useState(navigator.onLine)
  useWindowEvent('online', () => setOnline(true))
  useWindowEvent('offline', () => setOnline(false))
  if (online) return null
  return (
    <Notice tone="warn" role="status">
      {offline}
    </Notice>
  )
}

/** Only looks at a paste; the field takes it as always. */
export function usePasteNote() {
  const { pasteImage } = composerNoteCopy(useLanguage())
  const [picturesInARow, setPicturesInARow] = useState(0)
  useEffect(() => {
    if (picturesInARow === 0) return
    const timer = setTimeout(() => setPicturesInARow(0), NOTE_MS)
    return () => clearTimeout(timer)
  }, [picturesInARow])
  return {
    onPaste: ({ clipboardData }: ClipboardEvent) =>
      setPicturesInARow(pictureOnly(clipboardData) ? picturesInARow + 1 : 0),
    note: picturesInARow > 0 && <Notice role="status">{pasteImage}</Notice>,
  }
}

export function pictureOnly(data: DataTransfer): boolean {
  const files = [...Array.from(data.files), ...Array.from(data.items).filter((item) => item.kind === 'file')]
  return files.some(({ type }) => type.startsWith('image/')) && data.getData('text/plain') === ''
}
