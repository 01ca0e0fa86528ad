/** The dialog in which the user allows content to be sent to one or more vendors. */
import {
  Archive,
  ArrowLeftRight,
  CreditCard,
  EyeOff,
  FileText,
  Globe,
  Laptop,
  type LucideIcon,
  Undo2,
} from 'lucide-react'
import { type MouseEvent, useState } from 'react'
import type { Language } from '../../shared/question/vocabulary'
import type { SeatVendor } from '../../shared/seats/seat-providers'
import { useFocusKept } from '../controls/behaviour/use-focus-kept'
import { Button } from '../controls/button'
import { Dialog } from '../controls/dialog'
import { Icon } from '../controls/icon'
import { Notice } from '../controls/notice'
import {
  type ConsentContext,
  copyText,
  type RowNumber,
  renderRow,
  renderTitle,
  vendorView,
  visibleRows,
} from './consent-copy'
import { type ConsentRequest, useAllowing } from './use-allowing'
import './consent-dialog.css'

/**
 * The request part goes on to useAllowing untouched; the fields added here decide only what is
 * shown and how links open.
 */
type ConsentDialogProps = ConsentRequest & {
  readonly language: Language
  /**
   * When left out, visibleRows takes both flags as true, so rows 3 and 4 are shown.
   */
  readonly context?: ConsentContext
  /**
   * Has to reject when the page does not open, since a rejection is what raises the link notice.
   */
  readonly openLink: (url: string) => Promise<void>
}

/**
 * Keyed by RowNumber, so a new row number without an icon does not compile.
 */
const ROW_SIGNS: Readonly<Record<RowNumber, LucideIcon>> = {
  1: Laptop,
  2: FileText,
  3: ArrowLeftRight,
  4: Globe,
  5: Archive,
  6: CreditCard,
  7: EyeOff,
  8: Undo2,
}

/** The row on the vendors' own policies; their links follow it. */
const POLICY_ROW = 5

export function ConsentDialog({ language, context, openLink, ...request }: ConsentDialogProps) {
  const { remaining, busy, saveFailed, allow, decline } = useAllowing(request)
  const [linkFailed, setLinkFailed] = useState(false)
  useFocusKept(busy)
  // One remaining vendor without wording removes the Allow button for the whole dialog. The length
  // check is needed because `every` is true for an empty list.
  const canAllow = remaining.length > 0 && remaining.every((id) => vendorView(id, language) !== undefined)
  const rows = visibleRows(context)

  function open(url: string): void {
    // A notice from an earlier click would otherwise stay up beside a page that did open.
    setLinkFailed(false)
    openLink(url).catch(() => setLinkFailed(true))
  }

  // Disabling covers the buttons only. Escape also leads to `decline`, which ignores it while a
  // run is under way.
  const actions = (
    <>
      <Button disabled={busy} onClick={decline}>
        {copyText('dialog.notNow', language)}
      </Button>
      {canAllow && (
        <Button look="primary" disabled={busy} onClick={allow}>
          {copyText('dialog.allow', language)}
        </Button>
      )}
    </>
  )
  const failures = (
    <>
      {linkFailed && <Notice tone="bad">{copyText('dialog.linkFailed', language)}</Notice>}
      {saveFailed && <Notice tone="bad">{copyText('dialog.saveFailed', language)}</Notice>}
    </>
  )

  // The vendors' links stand between two groups of terms. With both context flags false the rows
  // are 1, 2, 5, 6, 7 and 8: the first three come above the links, the rest below.
  return (
    <Dialog
      wide
      title={renderTitle(remaining, language)}
      failures={failures}
      actions={actions}
      onEscape={decline}
    >
      <Terms rows={rows.filter((row) => row <= POLICY_ROW)} language={language} />
      <ul className="card consent-vendors">
        {remaining.map((id) => (
          <Vendor key={id} id={id} language={language} onOpen={open} />
        ))}
      </ul>
      <Terms rows={rows.filter((row) => row > POLICY_ROW)} language={language} />
    </Dialog>
  )
}

function Terms({ rows, language }: { readonly rows: readonly RowNumber[]; readonly language: Language }) {
  return rows.map((row) => (
    <p key={row} className="consent-term">
      <Icon of={ROW_SIGNS[row]} />
      {renderRow(row, language)}
    </p>
  ))
}

type VendorProps = {
  readonly id: SeatVendor
  readonly language: Language
  readonly onOpen: (url: string) => void
}

function Vendor({ id, language, onOpen }: VendorProps) {
  const vendor = vendorView(id, language)
  // The same missing wording makes `canAllow` false, so this text never stands beside an Allow
  // button.
  if (vendor === undefined) return <li>{copyText('dialog.copyPending', language)}</li>

  const onClick = (event: MouseEvent) => {
    // Keeps the window itself from following the address; the page is opened through `openLink`.
    // The `href` stays so that the element is still a link to the keyboard and to assistive tools.
    event.preventDefault()
    onOpen(vendor.policyUrl)
  }
  return (
    <li>
      <b>{vendor.name}</b>
      <a className="chat-link" href={vendor.policyUrl} onClick={onClick}>
        {copyText('dialog.privacyLink', language)}
      </a>
    </li>
  )
}
