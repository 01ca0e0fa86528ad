/** Whether the reply that is read already tells what the other seat holds against a claim, or has it put right. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { amountsIn, isSameAmount } from '../../../shared/rules/corrections/amounts'
import { holdsPassage } from '../../../shared/rules/corrections/passages'
import type { ShownEdit } from '../../../shared/rules/edits'
import { verdictsOf } from './verdict'

/** A claim says in words of its own what the changed passage says, so the two share this much of the shorter one. */
const SHARED_WORDS = 0.5

/** An addition leaves what it goes on from as it was. */
export function isToldInText(claim: string, edits: readonly ShownEdit[]): boolean {
  return edits.some(
    ({ kind, passage }) => (kind === 'corrected' || kind === 'open') && isAboutTheSame(claim, passage),
  )
}

/** The reply has the other seat's correction in the place of what the claim says. */
export function isCorrectedInReply(
  view: QuestionView,
  version: VersionState,
  { owner, text }: { readonly owner: SeatSlot; readonly text: string },
): boolean {
  const read = verdictsOf(view, version).find(({ slot }) => slot === owner)
  const corrections = read?.edits.filter(({ kind }) => kind === 'corrected') ?? []
  return isToldInText(text, corrections)
}

function isAboutTheSame(claim: string, passage: string): boolean {
  if (holdsPassage(claim, passage) || holdsPassage(passage, claim)) return true
  const amounts = amountsIn(passage)
  if (amountsIn(claim).some((amount) => amounts.some((each) => isSameAmount(each, amount)))) return true
  const [one, other] = [wordsOf(claim), wordsOf(passage)]
  const shared = [...one].filter((word) => other.has(word)).length
  return shared > 0 && shared >= SHARED_WORDS * Math.min(one.size, other.size)
}

/** Han text has no blanks between its words, so each pair of letters counts as one. */
function wordsOf(text: string): Set<string> {
  const letters = text.match(/\p{Script=Han}/gu) ?? []
  const pairs = letters.slice(1).map((letter, place) => `${letters[place]}${letter}`)
  return new Set([...pairs, ...(text.toLowerCase().match(/[\p{Script=Latin}\p{N}]{4,}/gu) ?? [])])
}
