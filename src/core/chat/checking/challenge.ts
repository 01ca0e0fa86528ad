/**
 * What a deep check says beside its verdicts: what it singles out in the other answer, and how a sound view could
 * be stronger. Read apart from the verdicts, so that a fault here costs none of them.
 */
import type { AnswerClaim } from '../../../shared/question/answer/first-answer'
import type { CrossCheckRecord, MergeablePair, PeerHighlight } from '../../../shared/question/checks'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { challengeReplySchema, strengtheningReplySchema } from '../../seats/reply/check-reply'
import { readReply } from '../../seats/reply/read-reply'
import { DEPTH_LIMITS } from '../answer/depth-limits'
import { filledTexts } from '../answer/text/filled-texts'

type Challenge = Pick<CrossCheckRecord, 'strongestInsight' | 'weakestArgument' | 'missedAngles' | 'mergeable'>

/**
 * Enough to show in a diagnostic where the reply broke; further issues are left out.
 */
const ISSUES_SHOWN = 2

/** Holds only the fields that the reply carries. */
export function parseChallenge(
  reply: unknown,
  reviewer: SeatSlot,
  peerClaims: readonly AnswerClaim[],
  ownIds: ReadonlySet<string>,
  diagnostics: Diagnostic[],
): Challenge {
  // Adds to the caller's list, so problems are reported even though the result itself carries no
  // trace of them.
  const note = (code: string, detail: string) => diagnostics.push({ code, slot: reviewer, detail })
  const read = readReply(challengeReplySchema, reply)
  if (!read.success) {
    const paths = read.issues.slice(0, ISSUES_SHOWN).map((issue) => issue.path.join('.'))
    note('challenge_target_unknown', `challenge fields unusable: ${paths.join('; ')}`)
    return {}
  }

  const peerIds = new Set(peerClaims.map((claim) => claim.claimId))
  // A null id is a legitimate "no particular claim" and passes silently. An unknown one also
  // becomes null, but leaves a diagnostic.
  const knownId = (field: string, id: string | null, known: ReadonlySet<string>) => {
    if (id === null || known.has(id)) return id
    note('challenge_target_unknown', `${field}: ${id}`)
    return null
  }
  // A highlight with an unknown target keeps its words and loses only the id; a null highlight
  // stays null.
  const highlight = (field: string, given: PeerHighlight | null) =>
    given && { ...given, claimId: knownId(field, given.claimId, peerIds) }
  // A pair needs a known peer claim and is dropped without one. An unknown own claim only turns to
  // null, since the pair still says what to merge with.
  const pairOnPeerClaim = (pair: MergeablePair) =>
    knownId('mergeable.peerClaimId', pair.peerClaimId, peerIds) === null
      ? []
      : [{ ...pair, ownClaimId: knownId('mergeable.ownClaimId', pair.ownClaimId, ownIds) }]
  // Keeps the first entries and notes the excess: five entries under a cap of 3 give "5; kept 3".
  const capped = <Entry>(field: string, entries: readonly Entry[], cap: number) => {
    if (entries.length > cap) note('challenge_cap_exceeded', `${field}: ${entries.length}; kept ${cap}`)
    return entries.slice(0, cap)
  }

  const { strongestInsight, weakestArgument, missedAngles, mergeable } = read.data
  // Blank angles go before the cap is applied, so they neither use up a place nor count as excess.
  const angles = missedAngles && filledTexts(missedAngles.map((angle) => angle.trim()))
  // A field missing from the reply gets no key at all, while an empty list is kept as empty. Pairs
  // are filtered before they are capped, so those with unknown peer claims take no place from good
  // ones.
  return {
    ...(strongestInsight !== undefined && {
      strongestInsight: highlight('strongestInsight', strongestInsight),
    }),
    ...(weakestArgument !== undefined && { weakestArgument: highlight('weakestArgument', weakestArgument) }),
    ...(angles && { missedAngles: capped('missedAngles', angles, DEPTH_LIMITS.missedAnglesMax) }),
    ...(mergeable && {
      mergeable: capped('mergeable', mergeable.flatMap(pairOnPeerClaim), DEPTH_LIMITS.mergeableMax),
    }),
  }
}

/** By target, the first stronger form that the reply gives for it. */
export function parseStrengthenings(reply: unknown): Map<string, string> {
  // An unreadable reply gives an empty map and no diagnostic.
  const read = readReply(strengtheningReplySchema, reply)
  const strengthenings = new Map<string, string>()
  if (!read.success) return strengthenings
  for (const { targetClaimId, strengthening } of read.data.verdicts ?? []) {
    const text = strengthening?.trim() ?? ''
    // A blank text does not claim its target: after "" and then "B" for one claim, "B" is kept,
    // and a later "C" is ignored.
    if (text !== '' && !strengthenings.has(targetClaimId)) strengthenings.set(targetClaimId, text)
  }
  return strengthenings
}

/**
 * Flattens the prose of a challenge, without its claim ids, in a fixed order: highlights, angles,
 * pairs. Absent or null highlights yield undefined entries, which `filledTexts` removes.
 */
export function challengeTexts(check: Challenge): string[] {
  const { strongestInsight, weakestArgument, missedAngles = [], mergeable = [] } = check
  return filledTexts([
    ...[strongestInsight, weakestArgument].flatMap((highlight) => [highlight?.text, highlight?.why]),
    ...missedAngles,
    ...mergeable.flatMap((pair) => [pair.with, pair.how]),
  ])
}
