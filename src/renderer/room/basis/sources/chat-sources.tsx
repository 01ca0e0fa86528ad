/** Everything that an answer rests on besides the models: pages, the user's materials, and what was left aside. */
import type { StatementDecision } from '../../../../shared/question/statements'
import { seatProduct } from '../../../answer/model/seats'
import { UserUrlNotice } from '../../../answer/sources/user-url-notice'
import { Notice } from '../../../controls/notice'
import { citeText } from '../../../selectors/sources/links'
import { notOpenedPages, type UnregisteredLink, unregisteredLinks } from '../../../selectors/sources/reading'
import { sourceItems } from '../../../selectors/sources/source-items'
import { withoutDirectionMarks } from '../../../texts/direction-marks'
import { useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { notAdoptedText, noWebText } from '../../../texts/labels/sources'
import type { VersionProps } from '../parts'
import { Materials } from './materials'
import { Source } from './source'

/**
 * Lists what one version of the answer draws on, from web sources to files, along with statements
 * and pages that were not used. Notices about web use come first, then one Source per item, then
 * the refused statements, the materials, the unopened pages and the unregistered links. The focus
 * id is passed down as a flag, so the matching Source can mark itself and scroll into view. The
 * helper components look up their own data and may render nothing, except for the links, which are
 * computed here because the closing line also depends on them.
 */
export function ChatSources({ view, version, focus }: VersionProps & { readonly focus: string | null }) {
  const { t } = useTranslation()
  // Needed for the last line only: "no sources" appears when the web was on and both items and
  // links are empty. With the web off that line is left out, even if both lists are empty.
  const webOn = version.snapshot.web === 'on'
  const items = sourceItems(view, version)
  const links = unregisteredLinks(version, view.sources)
  const noWeb = noWebText(t, view, version)
  return (
    <>
      {noWeb !== null && <Notice>{noWeb}</Notice>}
      <UserUrlNotice view={view} version={version} />
      {items.map((item) => (
        <Source
          key={item.sourceId}
          view={view}
          version={version}
          item={item}
          focused={item.sourceId === focus}
        />
      ))}
      {items.some(({ citedBy }) => citedBy.length > 1) && (
        <p className="note">{t('sources.notice.same_source_once')}</p>
      )}
      {version.sourceDecisions?.map((decision) => (
        <NotAdopted key={decision.statement.statementId} decision={decision} />
      ))}
      <Materials view={view} version={version} />
      <NotOpened view={view} version={version} />
      {links.length > 0 && <UnregisteredLinks view={view} version={version} links={links} />}
      {webOn && items.length === 0 && links.length === 0 && (
        <p className="is-muted">{t('chat.source.none')}</p>
      )}
    </>
  )
}

/**
 * Receives every source decision, including those with nothing to report; a null text from
 * notAdoptedText makes it render nothing, so the caller does not filter.
 */
function NotAdopted({ decision }: { readonly decision: StatementDecision }) {
  const { t } = useTranslation()
  const why = notAdoptedText(t, decision)
  if (why === null) return null
  const { text, quotes } = decision.statement
  // One citation is made per quote, so a statement with two quotes reads: text, first citation,
  // second citation, reason.
  const cites = quotes.map(({ sourceId }) => citeText(sourceId))
  // Direction marks are taken out of the statement because it shares one line with the citations
  // and the reason, whose reading order such marks could disturb.
  return <Notice>{[withoutDirectionMarks(text), ...cites, why].join(' ')}</Notice>
}

/** Never links: an address may hold words of the user's, and a click would carry them out. */
function NotOpened({ view, version }: VersionProps) {
  const { t } = useTranslation()
  const pages = notOpenedPages(version, view)
  // Returns before the heading, so that no title or explanation stands over an empty list.
  if (pages.length === 0) return null
  return (
    <div className="stack">
      <h3 className="label">{t('chat.source.notOpened')}</h3>
      <ul className="stack">
        {pages.map(({ address, slot }) => (
          <li key={address}>
            <code>{withoutDirectionMarks(address)}</code>
            {slot !== null && (
              <p className="note">
                {t('chat.source.proposedBy', { seat: seatProduct(view, version, slot) })}
              </p>
            )}
          </li>
        ))}
      </ul>
      <p className="note">{t('chat.source.notOpenedWhy')}</p>
    </div>
  )
}

/** Nobody has seen these pages, so their addresses are never links. */
function UnregisteredLinks({
  view,
  version,
  links,
}: VersionProps & { readonly links: readonly UnregisteredLink[] }) {
  // Expects at least one link, which the caller checks; it would otherwise show a bare heading. A
  // null slot means the link stood in the answer itself, any other slot names the seat that gave
  // it. The address is the list key, so each one should occur once.
  const { t } = useTranslation()
  return (
    <div className="stack">
      <h3 className="label">{t('chat.source.links')}</h3>
      <ul className="stack">
        {links.map(({ url, slot }) => (
          <li key={url}>
            <code>{url}</code>
            <p className="note">
              {dotted(t, [
                t('sources.label.unregistered'),
                slot === null
                  ? t('chat.source.linkInAnswer')
                  : t('chat.source.linkIn', { seat: seatProduct(view, version, slot) }),
              ])}
            </p>
          </li>
        ))}
      </ul>
    </div>
  )
}
