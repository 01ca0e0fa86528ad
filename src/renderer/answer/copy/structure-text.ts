/** The sections of a structured deep answer as plain text. */
import type {
  DeepStructure,
  ItemHead,
  StructureInsight,
} from '../../../shared/question/answer/deep-structure'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { pointText } from '../../../shared/rules/summaries'
import type { Translate } from '../../texts/i18n'
import { hasOrder, hasViews, orderTitle, planFields, stanceText, topThreeRows } from '../detail/deep/outline'
import { originOf } from '../marks/origin-mark'
import { seatProduct } from '../model/seats'
import { hasOneLine } from '../prose/blocks'
import { blocks, bullet, indent, numbered, plainText } from './lines'

type Copying = { readonly t: Translate; readonly view: QuestionView; readonly version: VersionState }

export function structureText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  structure: DeepStructure,
): string {
  const copying = { t, view, version }
  const sections = [
    proposalLines(copying, structure),
    pointLines(copying, t('chat.detail.risks'), structure.risks, numbered),
    disputeLines(copying, structure),
    orderLines(copying, structure),
  ]
  return blocks(sections.map((lines) => lines.join('\n')))
}

export function insightText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  structure: DeepStructure,
): string[] {
  return pointLines({ t, view, version }, t('chat.detail.insights'), structure.insights, bullet)
}

function proposalLines(copying: Copying, { proposals }: DeepStructure): string[] {
  const { t, view } = copying
  if (proposals.length === 0) return []
  return [
    tagged(t, t('chat.detail.plans')),
    ...proposals.flatMap((proposal, place) => [
      numbered(
        `${plainText(t, view, proposal.name)} — ${plainText(t, view, proposal.summary)}${originSuffix(copying, proposal)}`,
        place,
      ),
      ...planFields(t, proposal).map(([label, text]) => indent(field(copying, label, text))),
    ]),
  ]
}

function pointLines(
  copying: Copying,
  title: string,
  items: readonly StructureInsight[],
  lineOf: (text: string, place: number) => string,
): string[] {
  const { t, view } = copying
  if (items.length === 0) return []
  return [
    hasViews(items) ? tagged(t, title) : title,
    ...items.map((item, place) => {
      const viewMark = item.nature === 'view' ? `${t('chat.dot')}${t('chat.detail.view')}` : ''
      const tags = `${originSuffix(copying, item)}${viewMark}`
      const [title, text] = [plainText(t, view, item.title), plainText(t, view, item.text)]
      if (title === '' && !hasOneLine(item.text)) return `\n${text}\n\n${tags.trim()}\n`
      return lineOf(
        hasOneLine(item.text)
          ? `${pointText({ heading: title, text })}${tags}`
          : `${title}${tags}${ownLines(text)}`,
        place,
      )
    }),
  ]
}

function disputeLines(copying: Copying, { disagreements }: DeepStructure): string[] {
  const { t, view, version } = copying
  if (disagreements.length === 0) return []
  return [
    tagged(t, t('chat.detail.disputes')),
    ...disagreements.flatMap(({ question, stances, settledBy }) => [
      bullet(plainText(t, view, question)),
      ...stances.map((stance) => {
        const speaker = `${seatProduct(view, version, stance.slot)}（${stance.label}）`
        return indent(`${speaker}${t('chat.colon')}${plainText(t, view, stanceText(t, stance))}`)
      }),
      indent(field(copying, t('chat.detail.dispute.settle'), settledBy)),
    ]),
  ]
}

function orderLines(copying: Copying, structure: DeepStructure): string[] {
  if (!hasOrder(structure)) return []
  const { t, view } = copying
  const picks = topThreeRows(structure)
  return [
    tagged(t, orderTitle(t, structure)),
    ...structure.sequence.map(({ when, text }, place) => numbered(field(copying, when, text), place)),
    ...(picks.length > 0 ? [t('chat.detail.three.title')] : []),
    ...picks.map(({ n, proposal, reason }) =>
      numbered(`${plainText(t, view, proposal.name)} — ${plainText(t, view, reason)}`, n - 1),
    ),
  ]
}

function tagged(t: Translate, title: string): string {
  return t('chat.detail.copy.tagged', { title, view: t('chat.detail.view') })
}

function field({ t, view }: Copying, label: string, text: string): string {
  const colon = t('chat.colon')
  const said = plainText(t, view, text)
  return hasOneLine(text) ? `${label}${colon}${said}` : `${label}${colon.trimEnd()}${ownLines(said)}`
}

/** Behind other words, the table, list or heading that a text begins with would be none. */
function ownLines(text: string): string {
  return `\n\n${text}\n`
}

function originSuffix({ t, view, version }: Copying, { origin }: ItemHead): string {
  return ` (${originOf(t, view, version, origin).label})`
}
