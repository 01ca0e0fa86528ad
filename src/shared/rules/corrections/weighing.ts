/** What speaks for and against a change of the other seat's: the author's own checks, the pages, and the user's words. */
import type { FirstAnswer } from '../../question/answer/first-answer'
import type { VersionState } from '../../question/version-state'
import { otherSlot, type SeatSlot } from '../../question/vocabulary'
import { ISSUE_VERDICTS } from '../check-verdicts'
import { summaryOf, textsOf } from '../summaries'
import { userWrittenTexts } from '../user-addresses'
import { type Amount, amountsIn, isSameAmount } from './amounts'
import { cutDown } from './cut-down'
import { holdsPassage } from './passages'
import type { Placed } from './placing'
import { liesIn } from './regions'

type Stake = { readonly gone: readonly Amount[]; readonly come: readonly Amount[] }

/** The amounts that go and those that come for them; null where the change gives no amount for another. */
export function amountsAtStake({ sheet: { text }, start, end, fresh }: Placed): Stake | null {
  // What a number counts may stand behind it: "two" in "two tablets".
  const behind = text.slice(end, end + NEXT_WORD_MAX)
  const within = (words: string) => amountsIn(words + behind).filter((amount) => amount.start < words.length)
  const [old, given] = [within(text.slice(start, end)), within(fresh)]
  const isNew = (amount: Amount, known: readonly Amount[]) =>
    !known.some((each) => isSameAmount(each, amount))
  const gone = old.filter((amount) => isNew(amount, given))
  const come = given.filter((amount) => isNew(amount, old))
  const stake = gone.length + come.length > 0 ? { gone, come } : swapped(old, given)
  const [replaced, replacing] = [stake.gone, stake.come]
  const isReal = [...replaced, ...replacing].some(({ isArticle }) => !isArticle)
  return replaced.length > 0 && replacing.length > 0 && isReal ? stake : null
}

const NEXT_WORD_MAX = 40

/** The same amounts in another order say something else. */
function swapped(old: readonly Amount[], given: readonly Amount[]): Stake {
  const isAsBefore = old.every((amount, place) => {
    const other = given[place]
    return other !== undefined && isSameAmount(amount, other)
  })
  return isAsBefore ? { gone: [], come: [] } : { gone: old, come: given }
}

/**
 * A new amount counts for more than the old one only when the reviewer had written it in its own answer too, or when a
 * page contradicts the old one.
 */
export function isBorneOut(version: VersionState, slot: SeatSlot, { gone, come }: Stake): boolean {
  const own = amountsOf(version.initial[otherSlot(slot)])
  return come.every((amount) => holds(own, amount)) || isContradicted(version, slot, gone)
}

/** Whether the reviewer found a fetched page to contradict a claim that holds one of the amounts. */
function isContradicted(version: VersionState, slot: SeatSlot, amounts: readonly Amount[]): boolean {
  const claims = version.initial[slot]?.claims ?? []
  const support = version.crossChecks[otherSlot(slot)]?.sourceSupport ?? []
  return support.some(({ claimId, judgement }) => {
    const claim = judgement === 'contradicts' && claims.find((each) => each.claimId === claimId)
    return claim && amountsIn(claim.text).some((amount) => holds(amounts, amount))
  })
}

/** In a letter of theirs, what the user said counts. */
export function isUsersOwn({ snapshot }: VersionState, place: Placed, { come }: Stake): boolean {
  const given = userWrittenTexts(snapshot).flatMap(amountsIn)
  return (
    liesIn(place.sheet, place, 'quote', 'code') &&
    come.every(({ value }) => given.some((amount) => amount.value === value))
  )
}

/** Whether the author, for its part, objects to what the change says. */
export function isDisputed(version: VersionState, slot: SeatSlot, place: Placed): boolean {
  const old = place.sheet.text.slice(place.start, place.end).trim()
  const fresh = place.fresh.trim()
  const come = amountsAtStake(place)?.come ?? []
  const check = version.crossChecks[slot]
  const objections = [
    ...(check?.edits ?? []).map(({ passage, text }) => {
      const cut = cutDown(passage, text)
      return { words: passage.slice(cut.start, cut.end).trim(), better: cut.fresh.trim() }
    }),
    ...refutedClaims(version, slot).map((words) => ({ words, better: null })),
  ]
  return objections.some(
    ({ words, better }) =>
      (words === fresh && better === old) ||
      (isClear(words) && holdsPassage(fresh, words)) ||
      amountsIn(words).some((amount) => holds(come, amount)),
  )
}

/** What the seat in the slot found wrong among the other's claims. */
function refutedClaims({ crossChecks, initial }: VersionState, slot: SeatSlot): string[] {
  const faulty = new Set(
    crossChecks[slot]?.findings
      .filter(({ verdict }) => ISSUE_VERDICTS.has(verdict) && verdict !== 'conditional')
      .map(({ targetClaimId }) => targetClaimId),
  )
  const claims = initial[otherSlot(slot)]?.claims ?? []
  return claims.filter(({ claimId }) => faulty.has(claimId)).map(({ text }) => text)
}

/** A few letters, such as "is", stand in many sentences that say something else. */
const CLEAR_LENGTH = 5

function isClear(words: string): boolean {
  return words.length >= CLEAR_LENGTH || /\p{Script=Han}{2}/u.test(words)
}

function amountsOf(answer: FirstAnswer | undefined): Amount[] {
  if (answer === undefined) return []
  return [...textsOf(summaryOf(answer)), ...answer.claims.map(({ text }) => text)].flatMap(amountsIn)
}

function holds(amounts: readonly Amount[], sought: Amount): boolean {
  return amounts.some((amount) => isSameAmount(amount, sought))
}
