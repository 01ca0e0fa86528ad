/** The files that the user gave the question, and how much of each was read. */
import type { MaterialView } from '../../../../shared/question/materials'
import { SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { Disclosure } from '../../../controls/fold'
import { inOrder } from '../../../controls/in-order'
import { type FileQuote, fileQuotes, misquotingClaims } from '../../../selectors/sources/located-quotes'
import { useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { materialReason } from '../../../texts/labels/materials'
import { Lines, type VersionProps } from '../parts'
import { Misquotes } from './source'

/** A question from another device knows its materials only by the titles in its snapshot. */
type ListedMaterial = Pick<MaterialView, 'title'> & Partial<MaterialView>

/**
 * Lists the materials with how each was read, the claims that misquote it and the passages quoted
 * from it. The list comes from the view when that has entries; an absent or empty list falls back
 * to the snapshot, whose entries may have no more than a title.
 */
export function Materials({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const materials: readonly ListedMaterial[] = view.materials?.length
    ? view.materials
    : version.snapshot.materials
  if (materials.length === 0) return null
  // A seat without an initial answer adds no claims, so this also works while only one seat has
  // answered.
  const claims = SEAT_SLOTS.flatMap((slot) => version.initial[slot]?.claims ?? [])
  // The quotes of all files are gathered once and then split by material id in the list below.
  const quotes = fileQuotes(version, claims)
  // Reads the id alone, and has to cope with entries that have none because they come from the
  // snapshot.
  const misquoting = ({ id }: ListedMaterial) => misquotingClaims(version, id ?? '')
  return (
    <div className="stack">
      <h3 className="label">{t('chat.source.materials')}</h3>
      <ul className="stack">
        {inOrder(materials, (material) => (
          <li>
            <code>{material.title}</code>
            <Reading material={material} single={view.tier === 'single'} />
            {misquoting(material).length > 0 && (
              <Misquotes said={t('chat.source.notInFile')} claims={misquoting(material)} />
            )}
            <Quotes quotes={quotes.filter(({ materialId }) => materialId === material.id)} />
          </li>
        ))}
      </ul>
    </div>
  )
}

/**
 * Each quote sets its direction by its own text, so a right-to-left passage reads properly inside
 * a left-to-right panel.
 */
function Quotes({ quotes }: { readonly quotes: readonly FileQuote[] }) {
  if (quotes.length === 0) return null
  return (
    <ul className="stack">
      {inOrder(quotes, ({ text }) => (
        <li className="note" dir="auto">
          <q>{text}</q>
        </li>
      ))}
    </ul>
  )
}

function Reading({ material, single }: { readonly material: ListedMaterial; readonly single: boolean }) {
  const { t } = useTranslation()
  // Fields other than the title may be absent. The default list lets the length test below work
  // for such an entry, which then shows just the plain material note.
  const { status, reason, bytes, truncated, extractionLimitations = [] } = material
  // Rejected files end here with their reason, so notes on truncation or extraction never appear
  // beside a rejection. An unknown status goes on as if the file was accepted.
  if (status === 'rejected') {
    return (
      <p className="note is-warn">
        {t('chat.material.rejected', { reason: materialReason(t, reason, bytes) })}
      </p>
    )
  }
  // The wording depends on the tier, and a file that was not cut leaves a falsy value here instead
  // of a label.
  const cut = truncated && t(single ? 'chat.material.truncatedSingle' : 'chat.material.truncated')
  return (
    <>
      <p className="note">{dotted(t, [t('chat.source.material'), cut])}</p>
      {extractionLimitations.length > 0 && (
        <Disclosure label={t('chat.material.limitedExtraction')}>
          <Lines lines={extractionLimitations} />
        </Disclosure>
      )}
    </>
  )
}
