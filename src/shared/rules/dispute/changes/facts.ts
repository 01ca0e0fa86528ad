/** What the changes of the two replies are about, and which of them are about the same. */
import {
  changedClauses,
  type Difference,
  differenceOf,
  isEitherIn,
  says,
  turnsRound,
  undoEachOther,
  wordsIn,
} from '../../../markdown/difference'
import { FIGURE } from '../../../markdown/figures'
import { asTyped } from '../../../markdown/passages'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import { SEAT_SLOTS, type SeatSlot } from '../../../question/vocabulary'
import { claimById } from '../../claim-ids'
import { changesIn, timesWritten, writtenSummary } from './proposed'
import { remembered } from './remembered'

/** One thing that a change says otherwise. */
type Fact = Difference &
  Required<Pick<AnswerEdit, 'claimIds' | 'ownClaimIds'>> & {
    readonly edit: AnswerEdit
    /** In whose reply. */
    readonly slot: SeatSlot
    readonly isOpening: boolean
    /** The words that go say something else in the same reply too. */
    readonly isRepeated: boolean
  }

/** Tells for each fact of a change whether one of these changes of the other reply is about it. */
export function oppositionIn(version: VersionState, isAbout = areOne) {
  const facts = factsIn(version)
  return (edit: AnswerEdit, by: readonly AnswerEdit[]): readonly boolean[] => {
    const others = by.flatMap((each) => facts.get(each) ?? [])
    return (facts.get(edit) ?? []).map((fact) => others.some((other) => isAbout(version, fact, other)))
  }
}

/** Tells whether a change brings in what one of the other reply takes out, rather than something third. */
export function bringingIn(version: VersionState) {
  const facts = factsIn(version)
  return (edit: AnswerEdit, other: AnswerEdit): boolean =>
    (facts.get(edit) ?? []).some((one) =>
      (facts.get(other) ?? []).some((rival) => bringsIn(version, one, rival)),
    )
}

/** Their claims decide that and, where these don't tell, their words: "not allowed" brings in no "allowed". */
function bringsIn(version: VersionState, one: Fact, other: Fact): boolean {
  if (one.slot === other.slot) return false
  // An AI may name its own claim beside a third answer too.
  if (countOtherwise(one.fresh, other.gone)) return false
  if (sharedClaims(one, other) !== null) return restsOn(version, one, other)
  // The "No" with which a reply begins says nothing without the words behind it.
  if (one.isOpening && other.isOpening) return says(wordsIn(other.edit.passage), wordsIn(one.edit.text))
  return says(other.gone, one.fresh)
}

function areInOnePlace(one: Fact, other: Fact): boolean {
  return isEitherIn(one.edit.passage, other.edit.passage) && isEitherIn(one.gone, other.gone)
}

function saySame(...both: readonly [string, string]): boolean {
  const [one = '', other = ''] = both.map((words) => words.replace(/[.。]$/, ''))
  return says(one, other) && says(other, one)
}

const FIGURES = new RegExp(FIGURE, 'gu')

/** Whether both count the same thing, and come to something else. In other units they could say the same, as 13:00 and 13 do. */
function countOtherwise(one: string, other: string): boolean {
  const [counted, alsoCounted] = [one, other].map((words) => words.replace(FIGURES, '0'))
  const [digits, others] = [one, other].map((words) => words.replace(/[.,:]00?(?!\p{N})|\P{N}/gu, ''))
  return counted === alsoCounted && digits !== others
}

function factsIn(version: VersionState): ReadonlyMap<AnswerEdit, readonly Fact[]> {
  return new Map(SEAT_SLOTS.flatMap((slot) => factsOf(version, slot)))
}

const factsOf = remembered((version, slot) => {
  /** A change may name claims for several things: those that say this clause, else its words, if any do. */
  const saying = (clause: string, words: string, ids: readonly string[] = []) => {
    const textOf = (id: string) => claimById(version, id)?.text ?? ''
    const inFull = ids.filter((id) => says(wordsIn(textOf(id)), wordsIn(clause)))
    const found = inFull.length > 0 ? inFull : ids.filter((id) => says(textOf(id), words))
    return found.length > 0 ? found : ids
  }
  const written = writtenSummary(version, slot)
  const timesInReply = timesWritten(version, slot)
  const edits = changesIn(version, slot)
  return edits.map((edit): readonly [AnswerEdit, readonly Fact[]] => {
    const times = edit.word?.fitsEverywhere ? timesInReply(edit.passage) : 1
    const isOpening = turnsRound(written.lead, edit)
    const facts = changedClauses(edit).map((clause) => {
      const { gone, fresh } = differenceOf(clause)
      return {
        edit,
        slot,
        gone,
        fresh,
        claimIds: saying(clause.passage, gone, edit.claimIds),
        ownClaimIds: saying(clause.text, fresh, edit.ownClaimIds),
        isOpening,
        isRepeated: timesInReply(gone) > Math.max(1, times),
      }
    })
    return [edit, facts]
  })
})

/**
 * Whether the second change puts right what the first one is about: in the same reply the same words. In the other one their
 * claims decide that and, where these don't tell, both turn their reply round, or the one would write what the other takes out.
 */
function areOne(version: VersionState, one: Fact, other: Fact): boolean {
  // Whoever lets something be added has not given up its own words.
  if (other.gone === '') return false
  if (one.slot === other.slot) return one.gone !== '' && areInOnePlace(one, other)
  if (restsOn(version, one, other) || restsOn(version, other, one)) return true
  if (areApart(one, other) || other.isRepeated) return false
  return (one.isOpening && other.isOpening) || undoEachOther(one, other)
}

/** Whether it would alter what the objection rests on, rather than itself rest on the disputed claim. */
export function altersGround(version: VersionState, objection: Fact, other: Fact): boolean {
  return sharedClaims(objection, other)?.length !== 0 && areOne(version, objection, other)
}

/** Whether the claims that they name are never the same ones. */
function areApart(one: Fact, other: Fact): boolean {
  const shared = [sharedClaims(one, other), sharedClaims(other, one)].filter((ids) => ids !== null)
  return shared.length > 0 && shared.flat().length === 0
}

/** The claims that the one rests on and the other puts right; null where one of them names none. */
function sharedClaims({ ownClaimIds }: Fact, { claimIds }: Fact): readonly string[] | null {
  if (ownClaimIds.length === 0 || claimIds.length === 0) return null
  return ownClaimIds.filter((id) => claimIds.includes(id))
}

/** Ids are no proof: a claim may say two things, and the new words be the one that stays as it is. */
function restsOn(version: VersionState, one: Fact, other: Fact): boolean {
  const { gone } = other
  const shared = sharedClaims(one, other) ?? []
  if (gone === '' || shared.length === 0) return false
  // What both would write is neither's own claim.
  if (saySame(one.edit.text, other.edit.text) || saySame(one.fresh, other.fresh)) return false
  return shared.some((id) => {
    const { text = '' } = claimById(version, id) ?? {}
    const rest = asTyped(text.toLowerCase()).replaceAll(asTyped(gone.toLowerCase()), ' ')
    return !says(text, gone) || !says(rest, one.fresh)
  })
}
