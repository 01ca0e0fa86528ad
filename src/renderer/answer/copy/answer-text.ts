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
import { organisedAnswer, textClaimIds } from '../../../shared/rules/deep-answer'
import { canHarm, pointsBelow } from '../../../shared/rules/dispute'
import { listedPoints, pointText } from '../../../shared/rules/summaries'
import { citesAsText, citeText } from '../../selectors/sources/links'
import { locatedQuotes } from '../../selectors/sources/located-quotes'
import { sourceItems } from '../../selectors/sources/source-items'
import type { Translate } from '../../texts/i18n'
import { quoteNotes } from '../bodies/row-notes'
import { opensWithLetter } from '../detail/deep/outline'
import { claimExtras, synthesisLine } from '../model/claim-notes'
import { doubtsOf } from '../model/doubts'
import { pointLines } from '../model/objections'
import { replyLine } from '../model/reply-line'
import { templateSeatName } from '../model/seats'
import { heldPoints, verdictOf } from '../model/verdict'
import { deepText } from './deep-text'
import { blocks, bullet, indent, plainText, withLinksWritten } from './lines'
import { replyWithDoubts, unreadSource, unreadText } from './page-copy'
import { quickText } from './quick-text'
import { insightText } from './structure-text'

type CheckedAnswer = QuickAnswer | DeepAnswer

export function answerCopyText(t: Translate, view: QuestionView, version: VersionState): string {
  return withLinksWritten(t, view, answerText(t, view, version))
}

/** The links of its claims are still as the models wrote them. */
export function answerText(t: Translate, view: QuestionView, version: VersionState): string {
  const { answer } = version
  if (answer === null) return ''
  if (answer.tier === 'single') return singleText(t, view, version, answer)
  const organised = organisedAnswer(answer)
  const body = organised
    ? blocks([synthesisText(t, view, version, organised), deepText(t, view, version, organised)])
    : blocks([replyWithLine(t, view, version), answer.tier === 'quick' ? quickText(t, view, version) : ''])
  return blocks([body, sourcesText(t, view, version, answer, body)])
}

export function singleText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: SingleAnswer,
): string {
  const body = answer.analysis
    ? [plainText(t, view, answer.analysis)]
    : answer.claims.flatMap((claim) => [
        bullet(claim.text),
        ...[...quoteNotes(t, version, { claim }), ...claimExtras(claim)].map(indent),
      ])
  const byLine = t('chat.by.single', { seat: templateSeatName(view, version, answer.organizer) })
  return [plainText(t, view, answer.conclusion), '', ...body, '', byLine].join('\n')
}

/**
 * The reply as its own button copies it, the reasons for the changes in its text, and the line that says who stands behind
 * it. Changes that could do harm are left out.
 */
function replyWithLine(t: Translate, view: QuestionView, version: VersionState): string {
  const { makers, warn } = replyLine(t, view, version)
  const inText = heldPoints(view, version).filter(
    (point) => point.kind === 'change' && !canHarm(point.edit) && pointsBelow([point]).length === 0,
  )
  const text = blocks([
    replyWithDoubts(t, view, version),
    ...pointLines(t, view, version, inText),
    warn ? '' : makers,
  ])
  return plainText(t, view, text)
}

/** What the body of a deep answer does not say, and the limits that are told below its reply. */
function synthesisText(t: Translate, view: QuestionView, version: VersionState, answer: DeepAnswer): string {
  const verdict = verdictOf(view, version)
  if (verdict === null) return ''
  const { lead, points } = verdict.summary
  const { structure, text: body } = answer
  const isInBody = lead === body || (structure !== undefined && opensWithLetter(structure))
  const underLead = structure
    ? ['', ...insightText(t, view, version, structure)]
    : listedPoints(points).listed.map((point) => bullet(plainText(t, view, pointText(point))))
  const said = isInBody ? underLead : [plainText(t, view, lead), ...underLead]
  const limits = doubtsOf(t, view, version).flatMap(({ text, warn }) => (warn ? [] : text))
  return blocks([
    [...said, synthesisLine(t, view, version, answer)].join('\n').trim(),
    plainText(t, view, blocks([unreadText(t, view, version), ...limits])),
  ])
}

/** The pages that the answer cites, and those that only a remark names. */
function sourcesText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: CheckedAnswer,
  body: string,
): string {
  const text = citesAsText(body)
  const used = sourceItems(view, version).filter(
    ({ used, sourceId }) => used || text.includes(citeText(sourceId)),
  )
  if (used.length === 0) return ''
  const quotes = quotesInUse(version, answer)
  const lines = used.map(({ sourceId, number, source: { record } }) => {
    if (record.status !== 'fetched') return plainText(t, view, unreadSource(t, record))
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
