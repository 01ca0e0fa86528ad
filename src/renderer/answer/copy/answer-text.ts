/**
 * An answer as plain text for the clipboard. It carries what the screen carries, the doubts included: whoever reads
 * the copy must not take it for surer than the answer was.
 */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { ClaimQuote } from '../../../shared/question/answer/first-answer'
import type { QuickAnswer } from '../../../shared/question/answer/quick-answer'
import type { SingleAnswer } from '../../../shared/question/answer/single-answer'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { textClaimIds } from '../../../shared/rules/dispute/deep-answer'
import { pointText } from '../../../shared/rules/summaries'
import { citesAsText, linkResolver, linksAsText } from '../../selectors/sources/links'
import { locatedQuotes } from '../../selectors/sources/located-quotes'
import { sourceItems } from '../../selectors/sources/source-items'
import type { Translate } from '../../texts/i18n'
import { standText } from '../../texts/labels/checks'
import { correctionNotes, quoteNotes } from '../bodies/row-notes'
import { claimExtras, synthesisLine } from '../model/claim-notes'
import { templateSeatName } from '../model/seats'
import { type ChosenVerdict, verdictOf } from '../model/verdict'
import { deepText } from './deep-text'
import { blocks, bullet, indent } from './lines'
import { quickText } from './quick-text'
import { insightText } from './structure-text'

type CheckedAnswer = QuickAnswer | DeepAnswer

export function answerCopyText(t: Translate, view: QuestionView, version: VersionState): string {
  const written = (name: string, url: string) => t('chat.media.copyLink', { name, url })
  return linksAsText(answerText(t, view, version), linkResolver(view), written)
}

/** With its links still as the models wrote them. */
export function answerText(t: Translate, view: QuestionView, version: VersionState): string {
  const { answer } = version
  if (answer === null) return ''
  if (answer.tier === 'single') return singleText(t, view, version, answer)
  return blocks([
    conclusionText(t, view, version, answer),
    answer.tier === 'deep' ? deepText(t, view, version, answer) : quickText(t, view, version),
    sourcesText(t, view, version, answer),
  ])
}

export function singleText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: SingleAnswer,
): string {
  const body = answer.analysis
    ? [citesAsText(answer.analysis)]
    : answer.claims.flatMap((claim) => [
        bullet(claim.text),
        ...[...quoteNotes(t, version, { claim }), ...claimExtras(claim)].map(indent),
      ])
  const byLine = t('chat.by.single', { seat: templateSeatName(view, version, answer.organizer) })
  return [citesAsText(answer.conclusion), '', ...body, '', byLine].join('\n')
}

function conclusionText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: CheckedAnswer,
): string {
  const verdict = verdictOf(view, version)
  if (verdict === null) return ''
  const { lead, points } = verdict.summary
  const underLead =
    answer.tier === 'deep' && answer.structure
      ? ['', ...insightText(t, view, version, answer.structure)]
      : points.map((point) => bullet(citesAsText(pointText(point))))
  const standing =
    answer.tier === 'deep' ? [synthesisLine(t, view, version, answer)] : checkLines(t, view, version, verdict)
  return [citesAsText(lead), ...underLead, ...standing].join('\n')
}

/** Whose conclusion a quick answer has, and what the other seat made of it. */
function checkLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot, mark }: ChosenVerdict,
): string[] {
  const owner = templateSeatName(view, version, slot)
  const reviewer = templateSeatName(view, version, otherSlot(slot), 'check')
  const byLine = t('chat.tpl.verdictBy', { owner, reviewer, status: standText(t, mark) })
  const check = version.conclusionChecks?.[slot]
  if (!check?.finding || check.mark === 'agreed') return [byLine]
  const { checkableReason, proposedCorrection } = check.finding
  return [
    byLine,
    `${reviewer}${t('chat.colon')}${checkableReason}`,
    ...correctionNotes(t, proposedCorrection),
  ]
}

function sourcesText(t: Translate, view: QuestionView, version: VersionState, answer: CheckedAnswer): string {
  const used = sourceItems(view, version).filter((item) => item.used)
  if (used.length === 0) return ''
  const quotes = quotesInUse(version, answer)
  const lines = used.map(({ sourceId, number, source: { record } }) => {
    const texts = new Set(quotes.filter((quote) => quote.sourceId === sourceId).map(({ text }) => text))
    const source = {
      n: number ?? sourceId,
      title: record.title ?? '',
      url: record.finalUrl ?? record.requestUrl,
      at: record.fetchedAt,
    }
    return texts.size === 0
      ? t('chat.cq.copySourceUnquoted', source)
      : t('chat.cq.copySource', { ...source, quotes: [...texts].join(' / ') })
  })
  return blocks([t('chat.panel.sec.sources'), ...lines])
}

function quotesInUse(version: VersionState, answer: CheckedAnswer): ClaimQuote[] {
  const claimIds =
    answer.tier === 'deep'
      ? textClaimIds(answer)
      : new Set(answer.sections.flatMap(({ items }) => items.map(({ claimId }) => claimId)))
  return (
    (version.checked ?? [])
      .filter(({ claim }) => claimIds.has(claim.claimId))
      // A source statement is adopted only with words that stand in the page.
      .flatMap(({ claim, source }) => (source === undefined ? locatedQuotes(version, claim) : claim.quotes))
  )
}
