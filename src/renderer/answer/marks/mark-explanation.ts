/** Why a claim has its mark: what was answered, what the check said, and what it rests on. */
import type { CheckedClaim } from '../../../shared/question/checks'
import type { StatementOrigin } from '../../../shared/question/statements'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot, SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { endOf } from '../../../shared/rules/quick-groups'
import { citeText, isSourceId } from '../../selectors/sources/links'
import { settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { verdictText } from '../../texts/labels/checks'
import { clauses } from '../../texts/labels/dotted'
import { sourceSeatName } from '../../texts/labels/seat-names'
import { templateSeatName } from '../model/seats'
import { standingOf } from './standing'

type Explanation = {
  readonly title: string
  readonly rows: readonly (readonly [label: string, lines: readonly string[]])[]
}

export type ExplainedClaim = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly entry: CheckedClaim
  /** The other seat's claim that a quick answer merged with it. */
  readonly pairedWith?: CheckedClaim | null
}

export function explainMark(t: Translate, claim: ExplainedClaim): Explanation {
  const { source } = claim.entry
  return source ? explainStatement(t, claim, source) : explainClaim(t, claim)
}

function explainClaim(t: Translate, { view, version, entry, pairedWith }: ExplainedClaim): Explanation {
  const entries = pairedWith ? [entry, pairedWith] : [entry]
  const ownerOf = ({ owner }: CheckedClaim) => templateSeatName(view, version, owner)
  const agreed = t(pairedWith ? 'chat.pop.agreedIndependent' : 'chat.pop.agreedAfterCheck')
  // A finding that declines to judge decides no mark, but its reason is worth reading.
  const finding = entry.finding ?? entry.findings[0]
  const reviewer = templateSeatName(view, version, otherSlot(entry.owner), 'check')
  const judged = { claimId: entry.claim.claimId, mark: entry.mark, owner: entry.owner }
  const verdict = verdictText(t, finding?.verdict, reviewer)
  const end = endOf(judged, settledClaims(version))
  const objected = (reason: string) =>
    end === 'kept' ? t('chat.quick.takenBack', { seat: reviewer, reason }) : said(t, verdict, reason)
  return {
    // Its author may have corrected itself what the other seat found right.
    title:
      entry.mark === 'agreed' && end === null
        ? agreed
        : standingOf(t, view, version, judged, ownerOf(entry)).label,
    rows: [
      [t('chat.pop.initial'), entries.map((each) => said(t, ownerOf(each), each.claim.text))],
      [t('chat.pop.check'), [finding ? objected(finding.checkableReason) : verdict]],
      [t('chat.pop.basis'), [basisOf(t, version, entries)]],
    ],
  }
}

function basisOf(t: Translate, { snapshot }: VersionState, entries: readonly CheckedClaim[]): string {
  const ids = [...new Set(entries.flatMap(({ claim }) => claim.evidenceIds))]
  const sources = ids.filter(isSourceId)
  if (sources.length > 0) return t('chat.pop.basisSources', { ids: sources.map(citeText).join(' ') })
  const titles = ids
    .filter((id) => /^M\d+$/.test(id))
    .map((id) => snapshot.materials.find((material) => material.id === id)?.title ?? id)
  if (titles.length > 0) return t('chat.pop.basisMaterials', { titles: titles.join(t('chat.joiner')) })
  return t(entries[0]?.claim.kind === 'calculation' ? 'chat.pop.basisCalculation' : 'chat.pop.basisNone')
}

function explainStatement(
  t: Translate,
  { view, version, entry }: ExplainedClaim,
  origin: StatementOrigin,
): Explanation {
  const originals =
    origin.originals?.map(({ owner, text }) => said(t, templateSeatName(view, version, owner), text)) ??
    (origin.originalText ? [origin.originalText] : [])
  const replaced = origin.replacedClaimIds ?? [origin.replaces]
  const reasons = SEAT_SLOTS.flatMap((slot) => version.crossChecks[slot]?.findings ?? [])
    .filter(({ targetClaimId }) => replaced.includes(targetClaimId))
    .map(({ checkableReason }) => checkableReason)
  return {
    title: t('chat.cq.agreedSource'),
    rows: [
      [t('chat.pop.initial'), originals.length > 0 ? originals : [t('chat.cq.noOriginal')]],
      [t('chat.pop.check'), reasons.length > 0 ? reasons : [t('chat.cq.supplement')]],
      [t('chat.cq.confirm'), confirmations(t, view, origin)],
      [t('chat.pop.basis'), entry.claim.quotes.map(({ sourceId, text }) => `${citeText(sourceId)} ${text}`)],
    ],
  }
}

function confirmations(t: Translate, view: QuestionView, origin: StatementOrigin): string[] {
  const confirmed = (by: Pick<StatementOrigin, 'confirmer' | 'confirmerIdentity' | 'reason'>) =>
    said(t, sourceSeatName(view, by.confirmer, by.confirmerIdentity), by.reason)
  return (
    origin.contributions?.map((each) => {
      const stated = said(t, sourceSeatName(view, each.author, each.authorIdentity), each.text)
      return clauses(t, [stated, confirmed(each)])
    }) ?? [confirmed(origin)]
  )
}

function said(t: Translate, who: string, what: string): string {
  return who + t('chat.colon') + what
}
