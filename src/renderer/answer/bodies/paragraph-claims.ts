/** The checked claims that stand behind the paragraphs of a deep answer, and whom a paragraph is credited to. */
import type { SynthesisParagraph } from '../../../shared/question/answer/deep-synthesis'
import type { CheckedClaim } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { presentMark } from '../../../shared/rules/quick-groups'
import { weakestMark } from '../../../shared/rules/verdicts/check-verdicts'
import { splitCites } from '../../selectors/sources/links'
import { checkedById, settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { paragraphCorrections } from '../model/claim-notes'
import { authorName } from './row-notes'

/** The claims whose marks the paragraph may carry. */
export function markedClaims(version: VersionState, paragraph: SynthesisParagraph): CheckedClaim[] {
  const checked = checkedById(version)
  return paragraph.claimIds
    .flatMap((id) => checked.get(id) ?? [])
    .filter((entry) => entry.replacedBy === undefined && (!entry.source || repeats(paragraph, entry)))
}

/** Only a statement's own words were checked against the sources; a retelling does not inherit that. */
function repeats({ text, sourceIds }: SynthesisParagraph, { claim }: CheckedClaim): boolean {
  return text === claim.text && claim.evidenceIds.every((id) => sourceIds.includes(id))
}

export function isNewView({ claim }: CheckedClaim): boolean {
  return claim.kind === 'insight' || claim.kind === 'proposal'
}

/** The first claim with the weakest mark. That both seats like an idea is no mark of its truth. */
export function weakestClaim(
  version: VersionState,
  entries: readonly CheckedClaim[],
): CheckedClaim | undefined {
  const markOf = ({ claim: { claimId }, mark }: CheckedClaim) =>
    presentMark({ claimId, mark }, settledClaims(version))
  const candidates = entries.filter((entry) => !(isNewView(entry) && markOf(entry) === 'agreed'))
  const weakest = weakestMark(candidates.map(markOf))
  return candidates.find((entry) => markOf(entry) === weakest)
}

/** The corrections that the paragraph adopted, else the authors of its claims; null when it has neither. */
export function attribution(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  paragraph: SynthesisParagraph,
): string | null {
  const corrections = paragraphCorrections(t, view, version, paragraph)
  const authors = new Set(markedClaims(version, paragraph).map((entry) => authorName(view, version, entry)))
  const parts = corrections.length > 0 ? corrections : [...authors]
  return parts.length > 0 ? parts.join(t('chat.joiner')) : null
}

/** The source ids that a text cites in square brackets, in order. */
export function writtenSourceIds(text: string): string[] {
  return splitCites(text).flatMap((part) => ('cite' in part ? [part.cite] : []))
}
