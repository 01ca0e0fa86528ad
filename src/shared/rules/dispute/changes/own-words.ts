/**
 * What an AI holds by now is told by its own reply, with the changes that it has accepted there. What its own reply says no
 * more, the AI does not hold against the other one.
 *
 * B has written "3 months", and would write that for A's "6 months" too. Asked about its own 3 months, B says that 6 is
 * right. So its own reply says 3 no more, and B's change of A's reply is given up.
 */
import { Changes } from '../../../markdown/changes'
import { changedClauses, differenceOf, isEitherIn, says, timesIn } from '../../../markdown/difference'
import { FIGURE } from '../../../markdown/figures'
import { type Change, placesFor } from '../../../markdown/placing'
import { plainWords, sheetOf } from '../../../markdown/sheet'
import type { AnswerEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { textsOf } from '../../summaries'
import { changesByOther, writtenSummary } from './proposed'

/**
 * Tells whether the proposer has given up what it would write in the other reply. `against` are the changes of its own reply
 * that count against that: those that it has accepted or is not sure of, or that a page proves.
 */
export function givenUpBy(version: VersionState, proposer: SeatSlot, against: readonly AnswerEdit[]) {
  // An AI that lets something be added has not given up its own words.
  const made = against.filter((edit) => !edit.isOwn && differenceOf(edit).gone !== '')
  if (made.length === 0) return () => false
  const [before, after] = [timesWith(version, proposer, []), timesWith(version, proposer, made)]
  const upheld = new Set(
    changesByOther(version, proposer).flatMap(({ word, claimIds = [] }) =>
      word?.right === 'passage' ? claimIds : [],
    ),
  )

  return (edit: AnswerEdit): boolean => {
    if (edit.isOwn) return false
    const related = made.flatMap((other) => {
      const relation = relationOf(edit, other)
      // A claim may say two things, of which the proposer upholds one.
      const isSame = relation === 'same' && !other.claimIds?.some((id) => upheld.has(id))
      return relation === 'apart' ? [] : { ...other, isSame }
    })
    if (related.length === 0) return false
    const clauses = changedClauses(edit)
    // "Yes, in an hour" for "Yes, perhaps, now": a clause that only loses words tells nothing.
    const telling = clauses.filter((clause) => !onlyLosesWords(clause))
    // A change may say several things, of which the proposer still holds one.
    return (telling.length > 0 ? telling : clauses).every((clause) => {
      const { gone, fresh } = differenceOf(clause)
      // A proposer that only wants words taken out has no new ones to give up.
      if (fresh === '') return false
      const said = [clause.text, fresh].find((words) => before(words) > 0)
      // Its own reply says the same, or did so. The words may stay there for another matter.
      if (said !== undefined)
        return after(said) === 0 || related.some((other) => other.isSame && takesOut(other, said))
      // What only goes on from the old words says nothing against them.
      if (gone === '') return false
      // Its own reply never said it, but has got the very words that the change would take out.
      if (related.some((other) => other.word?.right === 'text' && saySame(other.text, edit.passage)))
        return true
      // Its own reply said it in other words, for which another figure does not pass.
      return (
        after(fresh) === 0 &&
        related.some((other) => other.isSame && !countOtherwise(fresh, differenceOf(other).gone))
      )
    })
  }
}

/**
 * Whether a change of the one reply and one of the other are about the same matter, as the claims tell: each rests on what
 * the other one corrects. An AI may name too many claims, but if both do, the claims tell nothing.
 */
function relationOf(one: AnswerEdit, other: AnswerEdit): 'same' | 'apart' | 'unknown' {
  const pairs = [
    [one.ownClaimIds ?? [], other.claimIds ?? []],
    [other.ownClaimIds ?? [], one.claimIds ?? []],
  ] as const
  const named = pairs.filter((ids) => ids.every(({ length }) => length > 0))
  if (named.some(([own, corrected]) => !own.some((id) => corrected.includes(id)))) return 'apart'
  const isExact = named.some(([own, corrected]) => own.every((id) => corrected.includes(id)))
  // New words that rest on none of the proposer's own claims may be a third answer.
  const [[own]] = pairs
  return own.length > 0 && isExact ? 'same' : 'unknown'
}

function saySame(one: string, other: string): boolean {
  return says(one, other) && says(other, one)
}

/** Whether the words stood in the passage and don't stand in the new text. */
function takesOut({ passage, text }: Change, words: string): boolean {
  return says(withDenials(passage), withDenials(words)) && !says(withDenials(text), withDenials(words))
}

/** Whether its new words stood there before. */
function onlyLosesWords(clause: Change): boolean {
  const { gone, fresh } = differenceOf(clause)
  return fresh !== '' && says(withDenials(gone), withDenials(fresh))
}

/** How often words stand in the reply once these changes are made. */
function timesWith(version: VersionState, slot: SeatSlot, made: readonly AnswerEdit[]) {
  const sheets = textsOf(writtenSummary(version, slot)).map(sheetOf)
  const changes = new Changes()
  for (const edit of made)
    for (const place of placesFor(sheets, edit, edit.word?.fitsEverywhere)) changes.enter(place)
  const text = sheets.map((sheet) => plainWords(sheetOf(changes.textOf(sheet)))).join('\n')
  const times = timesIn(withDenials(text))
  return (words: string) => times(withDenials(words))
}

/** A word that is denied is made another one: "don't go" does not say "go", nor "不可以" "可以". */
function withDenials(text: string): string {
  return text
    .replace(/n['’]t\b/g, 'nxt')
    .replace(/\b(\w+nxt|cannot|not?|never|nicht|keine?[mnrs]?) (?=\p{L})/giu, '$1 x')
    .replace(/([不没]\p{Script=Han})(?=\p{Script=Han})/gu, '$1x')
}

const FIGURES = new RegExp(FIGURE, 'gu')

/**
 * Whether both count the same thing, and come to something else. In other units they could say the same, as 13:00 and 13 do.
 */
function countOtherwise(one: string, other: string): boolean {
  const [counted, alsoCounted] = [one, other].map((words) => words.replace(FIGURES, '0'))
  const [figures, others] = [one, other].map((words) =>
    words
      .replace(/[.,:]00?(?!\p{N})|[.,](?=\p{N}{3}(?!\p{N}))|(?<![\p{N}.,:])0(?=\p{N})/gu, '')
      .replace(/[,:](?=\p{N})/gu, '.')
      .replace(/[^\p{N}.]|\.(?!\p{N})/gu, ''),
  )
  return counted === alsoCounted && figures !== others
}

/** Whether both change the same words of the same reply. */
export function changeSameWords(one: AnswerEdit, other: AnswerEdit): boolean {
  const [gone, alsoGone] = [differenceOf(one).gone, differenceOf(other).gone]
  return (
    gone !== '' && alsoGone !== '' && isEitherIn(one.passage, other.passage) && isEitherIn(gone, alsoGone)
  )
}
