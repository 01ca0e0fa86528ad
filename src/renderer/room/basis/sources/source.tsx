/** One web source with its three layers: was the page read, is the quote in it, does it support the claim. */
import { useEffect, useRef } from 'react'
import type { QuoteMatchStatus } from '../../../../shared/question/sources'
import { seatProduct } from '../../../answer/model/seats'
import { inline } from '../../../answer/prose/inline'
import { SourceHead } from '../../../answer/sources/source-head'
import { classNames } from '../../../controls/class-names'
import { Sections } from '../../../controls/field-lists'
import { inOrder } from '../../../controls/in-order'
import { StateText } from '../../../controls/signs'
import type { SourceItem } from '../../../selectors/sources/source-items'
import { quoteTone, supportTone, type Tone } from '../../../selectors/sources/source-tones'
import { useLanguage, useTranslation } from '../../../texts/i18n'
import { dotted } from '../../../texts/labels/dotted'
import { clock } from '../../../texts/labels/figures'
import { fetchOutcomeText, quoteStatusKey, supportKey } from '../../../texts/labels/sources'
import type { VersionProps } from '../parts'

/**
 * Renders a web source as a head and three separate layers, for fetching, quoting and support. The
 * layers are judged independently, so a page can be fetched and still show a quote that is missing
 * or a claim that is doubted. Tones from the selectors become class names through one shared
 * table, while the state dots follow rules of their own in each layer. Misquotes is also used by
 * the materials list, so its wording comes from the caller.
 */
const ALTERNATES = ['render', 'official_api', 'rss', 'wayback'] as const

/**
 * A plain tone maps to undefined, so no class is set. The Record type makes the compiler demand an
 * entry for each new tone.
 */
const TONE_CLASSES: Readonly<Record<Tone, string | undefined>> = Object.freeze({
  plain: undefined,
  warn: 'is-warn',
  bad: 'is-bad',
})

type LayerProps = VersionProps & { readonly item: SourceItem }

/**
 * A source that is not focused gets undefined for aria-current, which makes React omit the
 * attribute instead of writing "false".
 */
export function Source({ view, version, item, focused }: LayerProps & { readonly focused: boolean }) {
  const { t } = useTranslation()
  const row = useRef<HTMLDivElement>(null)
  useEffect(() => {
    // With "nearest" the page moves no further than needed, and not at all if the row is already
    // in view. The effect depends on focused alone, so later renders of a focused row do not
    // scroll again.
    if (focused) row.current?.scrollIntoView({ block: 'nearest' })
  }, [focused])

  return (
    <div
      ref={row}
      className={classNames('source', focused && 'is-focused')}
      aria-current={focused || undefined}
    >
      <SourceHead view={view} version={version} item={item} />
      <Sections
        rows={[
          [t('sources.label.layer_fetch'), <FetchLayer key="fetch" item={item} />],
          [t('sources.label.layer_quote'), <QuoteLayer key="quote" item={item} />],
          [
            t('sources.label.layer_support'),
            <SupportLayer key="support" view={view} version={version} item={item} />,
          ],
        ]}
      />
    </div>
  )
}

function FetchLayer({ item: { source, fetchTone } }: Pick<LayerProps, 'item'>) {
  const { t } = useTranslation()
  const language = useLanguage()
  const { record } = source
  const fetched = record.status === 'fetched'
  // The find narrows a recorded route to the four that have a label, which keeps the translation
  // key below valid. Any other value gives undefined and no label.
  const via = ALTERNATES.find((alternate) => alternate === record.via)
  // An unreadable date parses to NaN, which the check below catches so that the time is left out.
  // The time is also left out for pages that were not fetched.
  const fetchedAt = Date.parse(record.fetchedAt)
  return (
    <StateText
      state={fetched ? 'ok' : fetchTone === 'warn' ? 'warn' : 'none'}
      className={TONE_CLASSES[fetchTone]}
    >
      {dotted(t, [
        fetchOutcomeText(t, record),
        via && t(`sources.via.${via}`),
        fetched && !Number.isNaN(fetchedAt) && clock(fetchedAt, language),
      ])}
    </StateText>
  )
}

/**
 * Tries three cases in order: no quote at all, a quote that claims got wrong, and the plain
 * status. The second must come before the third, or the affected claims would not be named.
 */
function QuoteLayer({ item: { quote } }: Pick<LayerProps, 'item'>) {
  const { t } = useTranslation()
  if (quote === null) return <StateText state="none">{t('chat.source.noQuote')}</StateText>
  if (quote.misquotedIn)
    return <Misquotes said={t(quoteStatusKey(quote.status))} claims={quote.misquotedIn} />
  return (
    <StateText state={quoteDot(quote.status)} className={TONE_CLASSES[quoteTone(quote.status)]}>
      {t(quoteStatusKey(quote.status))}
      {quote.text && <q>{quote.text}</q>}
    </StateText>
  )
}

/** What is said of a source that lacks the words which these claims quote from it. */
export function Misquotes({ said, claims }: { readonly said: string; readonly claims: readonly string[] }) {
  const { t } = useTranslation()
  return (
    <div data-dot="warn">
      <p className="is-warn">{said}</p>
      {inOrder(claims, (text) => (
        <p>{inline(t('chat.source.forClaim', { text }))}</p>
      ))}
    </div>
  )
}

/** A quote that could not be looked for must not look checked. */
function quoteDot(status: QuoteMatchStatus) {
  // Tested before the tone, because the last line would otherwise turn any tone but warn into an
  // "ok" dot.
  if (status === 'source_unavailable') return 'none'
  return quoteTone(status) === 'warn' ? 'warn' : 'ok'
}

function SupportLayer({ view, version, item: { support } }: LayerProps) {
  const { t } = useTranslation()
  // An empty list means no judgement was recorded; the single tier gets a wording of its own for
  // this.
  if (support.length === 0) {
    return (
      <StateText state="none">
        {t(view.tier === 'single' ? 'chat.source.supportSingle' : supportKey())}
      </StateText>
    )
  }
  // One doubtful verdict is enough to change the dot of the whole list: two plain verdicts and one
  // warning give "warn". Each entry still keeps the tone of its own verdict.
  const doubted = support.some(({ verdict }) => supportTone(verdict) !== 'plain')
  return (
    <ul className="source__support" data-dot={doubted ? 'warn' : 'ok'}>
      {inOrder(support, ({ claimText, verdict, judge, owner, note }) => (
        <li>
          <p>
            {claimText === null
              ? t('chat.source.claimMissing')
              : inline(t('chat.source.forClaim', { text: claimText }))}
          </p>
          <p className={TONE_CLASSES[supportTone(verdict)]}>{t(supportKey(verdict))}</p>
          <p className="note">
            {t('chat.source.judgedBy', {
              judge: seatProduct(view, version, judge, 'check'),
              owner: seatProduct(view, version, owner),
            })}
          </p>
          {note && <p className="note">{inline(note)}</p>}
        </li>
      ))}
    </ul>
  )
}
