/** What every reader and reviser of a deep synthesis checks, whatever its form: the host knows what it cites. */
import type { DecisionConditions } from '../../../../shared/question/answer/decision-conditions'
import type { Summary } from '../../../../shared/question/answer/first-answer'
import type { EquivalentPair } from '../../../../shared/question/answer/quick-answer'
import type { CheckedClaim } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { decisionTexts, validateDecisionConditions } from '../first/decision-conditions'
import { type CitationContext, unfetchedLinks } from '../first/first-answer'
import { summaryText } from '../summary'
import type { SynthesisContext } from './synthesis-context'

export function claimOwners(checked: readonly CheckedClaim[]): Map<string, SeatSlot> {
  return new Map(checked.map(({ claim, owner }) => [claim.claimId, owner]))
}

/** The claims that a cross-check proposed a correction for. */
export function correctedClaims(checked: readonly CheckedClaim[]): Set<string> {
  const corrected = checked.filter(({ findings }) =>
    findings.some((finding) => finding.proposedCorrection !== null),
  )
  return new Set(corrected.map(({ claim }) => claim.claimId))
}

/** The ids of checked claims among those given; each other one is noted. */
export function knownClaims(
  claimIds: Iterable<string>,
  known: Pick<ReadonlySet<string>, 'has'>,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): string[] {
  return [...claimIds].filter((id) => {
    if (known.has(id)) return true
    diagnostics.push({ code: 'synthesis_unknown_claim', slot: organizer, detail: id })
    return false
  })
}

/** The source ids that a text cites in square brackets, each once. */
export function sourcePlaceholders(text: string): string[] {
  const placeholders = text.match(/\[S[1-9][0-9]{0,3}\]/g) ?? []
  return [...new Set(placeholders.map((placeholder) => placeholder.slice(1, -1)))]
}

/** The citable ones of the listed sources and of those cited in the texts, each once; the others are noted. */
export function citedSources(
  listed: readonly string[],
  texts: readonly string[],
  citable: ReadonlySet<string>,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): string[] {
  const isListed = new Set(listed)
  return [...new Set([...listed, ...texts.flatMap(sourcePlaceholders)])].filter((id) => {
    if (citable.has(id)) return true
    const code = isListed.has(id) ? 'synthesis_unknown_source' : 'synthesis_placeholder_unknown'
    diagnostics.push({ code, slot: organizer, detail: id })
    return false
  })
}

/** The decision section of a reply, checked; none when the question needs none. */
export function checkedDecision(
  section: DecisionConditions | null,
  context: SynthesisContext,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): DecisionConditions | null {
  if (section === null || !context.decisionApplies) return null
  const { citable, userText, agreedText } = context
  const checked = validateDecisionConditions(section, citable, organizer, userText, agreedText)
  diagnostics.push(...checked.diagnostics)
  return checked.conditions
}

/** The addresses in a synthesis that the host did not fetch. */
export function unfetchedLinksOf(
  text: string,
  decisionConditions: DecisionConditions | null,
  context: Pick<CitationContext, 'isFetchedUrl'>,
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
  summary?: Summary,
): string[] {
  const summaryTexts = summary === undefined ? [] : [summaryText(summary)]
  const texts = [text, ...summaryTexts, ...decisionTexts(decisionConditions)]
  return unfetchedLinks(texts, context, organizer, diagnostics)
}

/** The pairs of one checked claim of each seat, seat A's first and each pair once; the others are noted. */
export function validateEquivalentClaims(
  pairs: readonly { readonly a: string; readonly b: string }[],
  checked: readonly CheckedClaim[],
  organizer: SeatSlot,
  diagnostics: Diagnostic[],
): EquivalentPair[] {
  const owners = claimOwners(checked)
  const accepted = new Map<string, EquivalentPair>()
  for (const { a, b } of pairs) {
    const pair: EquivalentPair = owners.get(a) === 'A' ? [a, b] : [b, a]
    const name = pair.join(' ~ ')
    if (owners.get(pair[0]) !== 'A' || owners.get(pair[1]) !== 'B' || accepted.has(name)) {
      diagnostics.push({ code: 'organizer_equivalence_invalid', slot: organizer, detail: `${a} ~ ${b}` })
    } else {
      accepted.set(name, pair)
    }
  }
  return [...accepted.values()]
}
