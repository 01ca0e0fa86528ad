/** Where an insight or a risk came from: what each seat said, what the synthesis did, and what it rests on. */
import type { StructureInsight } from '../../../../shared/question/answer/deep-structure'
import { otherSlot, SEAT_SLOTS } from '../../../../shared/question/vocabulary'
import { claimById, ownerOfClaim } from '../../../../shared/rules/claim-ids'
import { Kv } from '../../../controls/field-lists'
import { citeText } from '../../../selectors/sources/links'
import { checkedById } from '../../../selectors/version'
import { type Translate, useTranslation } from '../../../texts/i18n'
import { clauses } from '../../../texts/labels/dotted'
import { Pop } from '../../marks/mark-pop'
import { originOf } from '../../marks/origin-mark'
import { paragraphCorrections } from '../../model/claim-notes'
import { seatProduct } from '../../model/seats'
import { inline, withBreaks } from '../../prose/inline'
import type { DeepProps } from './deep-props'

type OriginPopProps = Pick<DeepProps, 'view' | 'version' | 'answer'> & { readonly item: StructureInsight }

export function OriginPop(props: OriginPopProps) {
  const { view, version, item } = props
  const { t } = useTranslation()
  const rows = [
    { label: t('chat.pop.initial'), lines: saidLines(t, props) },
    { label: t('chat.detail.pop.strengthen'), lines: strongerLines(t, props) },
    { label: t('chat.detail.pop.synthesis'), lines: synthesisLines(t, props) },
    { label: t('chat.pop.basis'), lines: [basisLine(t, item)] },
  ].filter(({ lines }) => lines.length > 0)
  return (
    <Pop title={originOf(t, view, version, item.origin).label}>
      <Kv rows={rows.map(({ label, lines }) => [label, withBreaks(lines.map((line) => inline(line)))])} />
    </Pop>
  )
}

function saidLines(t: Translate, { view, version, item }: OriginPopProps): string[] {
  const quoted = (text: string) => t('chat.detail.quote', { text })
  return SEAT_SLOTS.flatMap((slot) => {
    const seat = seatProduct(view, version, slot)
    const claims = item.claimIds
      .filter((id) => ownerOfClaim(id) === slot)
      .flatMap((id) => claimById(version, id)?.text ?? [])
    const ownWords = (item.seatQuotes ?? []).filter(
      (each) => each.slot === slot && !claims.includes(each.quote),
    )
    return [
      ...claims.map((text) => `${seat}${t('chat.colon')}${quoted(text)}`),
      ...ownWords.map(({ quote }) => t('chat.detail.pop.seatQuote', { seat, text: quoted(quote) })),
    ]
  })
}

function strongerLines(t: Translate, { view, version, item }: OriginPopProps): string[] {
  const checked = checkedById(version)
  return item.claimIds
    .flatMap((id) => checked.get(id) ?? [])
    .flatMap(({ owner, findings }) => {
      const reviewer = seatProduct(view, version, otherSlot(owner), 'check')
      return findings.flatMap(({ strengthening }) =>
        strengthening ? [`${reviewer}${t('chat.colon')}${strengthening}`] : [],
      )
    })
}

function synthesisLines(t: Translate, { view, version, answer, item }: OriginPopProps): string[] {
  const corrections = paragraphCorrections(t, view, version, item)
  if (item.origin !== 'synthesis' && corrections.length === 0) return []
  const review =
    answer.review === 'approved'
      ? t('chat.detail.pop.reviewed', { seat: seatProduct(view, version, answer.reviewer, 'review') })
      : t('chat.tpl.unreviewed')
  return [clauses(t, [item.mergeNote, ...corrections, review])]
}

function basisLine(t: Translate, { sourceIds, nature }: StructureInsight): string {
  if (sourceIds.length > 0) return t('chat.pop.basisSources', { ids: sourceIds.map(citeText).join(' ') })
  return t(nature === 'view' ? 'chat.detail.pop.basisView' : 'chat.pop.basisNone')
}
