/** What speaks for and against a change of the other seat's: the author's own checks, the pages, and the user's words. */
import { sentenceAround, splitSentences } from '../../basics/sentences'
import type { FirstAnswer } from '../../question/answer/first-answer'
import type { VersionState } from '../../question/version-state'
import { otherSlot, type SeatSlot } from '../../question/vocabulary'
import { ISSUE_VERDICTS } from '../check-verdicts'
import { summaryOf, textsOf } from '../summaries'
import { userWrittenTexts } from '../user-addresses'
import {
  type Amount,
  amountsIn,
  countsTheSame,
  isNearlySame,
  isRounded,
  isSameAmount,
  isTelling,
} from './amounts'
import { cutDown } from './cut-down'
import type { Replacement } from './marks'
import { sharesWords, wordsBesideAmounts } from './matter'
import { holdsPassage } from './passages'
import type { Placed } from './placing'
import { liesIn, type Sheet } from './regions'

type Stake = { readonly gone: readonly Amount[]; readonly come: readonly Amount[] }

/** The amounts that go and those that come for them; null where the change gives no amount for another. */
export function amountsAtStake(place: Placed): Stake | null {
  const { old, given } = amountsAround(place.sheet, place)
  const isNew = (amount: Amount, known: readonly Amount[]) => !holds(known, amount)
  const changed = {
    gone: old.filter((each) => isNew(each, given)),
    come: given.filter((each) => isNew(each, old)),
  }
  const { gone, come } = changed.gone.length + changed.come.length > 0 ? changed : swapped(old, given)
  // "A" is an amount only opposite another one of the same thing, as "a tablet" is opposite "two tablets".
  const isReal = (amount: Amount, others: readonly Amount[]) =>
    !amount.isArticle || others.some((other) => !other.isArticle && countsTheSame(amount, other))
  const stake = {
    gone: gone.filter((amount) => isReal(amount, come)),
    come: come.filter((amount) => isReal(amount, gone)),
  }
  return stake.gone.length > 0 && stake.come.length > 0 ? stake : null
}

/** Whether the new words themselves say both: the old amount, and another of the same thing. */
export function givesBoth(place: Placed): boolean {
  const { old, given } = amountsAround(place.sheet, place.whole)
  const others = given.filter((amount) => !amount.isArticle && !holds(old, amount))
  // "274 moons, or 146 by an older count" leaves out what the second one counts.
  const isLike = (one: Amount, other: Amount) =>
    isTelling(one) && isTelling(other) ? one.unit === other.unit : countsTheSame(one, other)
  return (
    old.every((amount) => holds(given, amount)) &&
    others.some((amount) => old.some((each) => isLike(each, amount)))
  )
}

/** What a number counts may stand behind the change: "two" in "two tablets". */
function amountsAround({ text }: Sheet, { start, end, fresh }: Replacement) {
  const behind = text.slice(end, end + NEXT_WORD_MAX)
  const within = (words: string) => amountsIn(words + behind).filter((amount) => amount.start < words.length)
  return { old: within(text.slice(start, end)), given: within(fresh) }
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
 * page contradicts the old one. Where they differ by their rounding only, two versions would help nobody.
 */
export function isBorneOut(
  version: VersionState,
  slot: SeatSlot,
  place: Placed,
  { gone, come }: Stake,
): boolean {
  const own = textsIn(version.initial[otherSlot(slot)])
  const isWritten = (amount: Amount) => own.some((text) => saysTheSame(text, amount, lineOf(place)))
  const isNear = come.every((amount) => gone.some((old) => isNearlySame(old, amount)))
  return isNear || come.every(isWritten) || isContradicted(version, slot, gone)
}

/**
 * Whether the change puts another statement in the place of one, or denies a claim of the author's, and neither the
 * reviewer's own answer nor a page bears it out. A wrong word or a turn of phrase is put right without.
 */
export function isUnfounded(version: VersionState, slot: SeatSlot, place: Placed): boolean {
  const old = place.sheet.text.slice(place.start, place.end)
  const { fresh } = place
  const isOther = [old, fresh].every((words) => STATEMENT.test(words)) && !sharesWords(old, fresh)
  const [before, behind] = sentenceAround(place.sheet.text, place)
  const isAbout = (claim: string) => sharesWords(claim, before + old + behind, SHARED_LEAST)
  if (!isOther && !refutedClaims(version, otherSlot(slot)).some(isAbout)) return false
  if (contradictedClaims(version, slot).some(isAbout)) return false
  const own = textsIn(version.initial[otherSlot(slot)])
  return !own.some(
    (text) =>
      sharesWords(text, before + fresh + behind, SHARED_LEAST) &&
      (holdsPassage(text, fresh) || sharesWords(text, fresh)),
  )
}

/** Words of some length on both sides. Han is written without blanks. */
const STATEMENT = /(?:\p{L}{2,}[^\p{L}]+){5}\p{L}|\p{Script=Han}{8}/u

/** A small number may be the same by chance, so what is said with it must be the same too. */
function saysTheSame(text: string, sought: Amount, line: string): boolean {
  if (!amountsIn(text).some((amount) => isSameAmount(amount, sought) || isRounded(amount, sought)))
    return false
  const [words, others] = [wordsBesideAmounts(text), wordsBesideAmounts(line)]
  return isTelling(sought) || words.size === 0 || [...words].some((word) => others.has(word))
}

function lineOf({ sheet: { text }, start, end }: Placed): string {
  const after = text.indexOf('\n', end)
  return text.slice(text.lastIndexOf('\n', start - 1) + 1, after === -1 ? text.length : after)
}

/** Whether the reviewer found a fetched page to contradict a claim that holds one of the amounts. */
function isContradicted(version: VersionState, slot: SeatSlot, amounts: readonly Amount[]): boolean {
  const contradicted = contradictedClaims(version, slot).flatMap(amountsIn)
  return contradicted.some((amount) => holds(amounts, amount))
}

function contradictedClaims(version: VersionState, slot: SeatSlot): string[] {
  const support = version.crossChecks[otherSlot(slot)]?.sourceSupport ?? []
  const ids = support.flatMap(({ claimId, judgement }) => (judgement === 'contradicts' ? claimId : []))
  const claims = version.initial[slot]?.claims ?? []
  return claims.filter(({ claimId }) => ids.includes(claimId)).map(({ text }) => text)
}

/** In a letter of theirs, what the user said counts. */
export function isUsersOwn({ snapshot }: VersionState, place: Placed, { come }: Stake): boolean {
  const given = userWrittenTexts(snapshot).flatMap(amountsIn)
  return (
    liesIn(place.sheet, place, 'quote', 'code') &&
    come.every(({ value }) => given.some((amount) => amount.value === value))
  )
}

type Objection = {
  /** What the author of the answer finds wrong in the reviewer's own. */
  readonly words: string
  /** What it wrote in their place; null for a claim, which it only found wrong. */
  readonly better: string | null
}

/** Whether the author, for its part, objects to what the change says. */
export function isDisputed(version: VersionState, slot: SeatSlot, place: Placed): boolean {
  const old = place.sheet.text.slice(place.start, place.end).trim()
  const fresh = place.fresh.trim()
  const come = amountsAtStake(place)?.come ?? []
  return objectionsOf(version, slot).some(
    ({ words, better }) =>
      (words === fresh && better === old) ||
      (isClear(words) && holdsPassage(fresh, words)) ||
      amountsIn(words).some((amount) => holds(come, amount)) ||
      sharesWords(fresh, words, SHARED_LEAST),
  )
}

/** Whether the author objects to the whole sentence that the change makes. */
export function isSentenceDisputed(version: VersionState, slot: SeatSlot, sentence: string): boolean {
  return objectionsOf(version, slot).some(({ words }) => sharesWords(sentence, words, SHARED_LEAST))
}

/** One word is shared by much that says something else. */
const SHARED_LEAST = 2

function objectionsOf(version: VersionState, slot: SeatSlot): Objection[] {
  const corrections = version.crossChecks[slot]?.edits ?? []
  return [
    ...corrections.map(({ passage, text }) => {
      const { start, end, fresh } = cutDown(passage, text)
      return { words: passage.slice(start, end).trim(), better: fresh.trim() }
    }),
    ...refutedClaims(version, slot).map((words) => ({ words, better: null })),
  ]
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

/** Sentence by sentence. */
function textsIn(answer: FirstAnswer | undefined): string[] {
  if (answer === undefined) return []
  const texts = [...textsOf(summaryOf(answer)), ...answer.claims.map(({ text }) => text)]
  return texts.flatMap(splitSentences)
}

function holds(amounts: readonly Amount[], sought: Amount): boolean {
  return amounts.some((amount) => isSameAmount(amount, sought))
}
