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
import { writtenSummary } from './proposed'

/**
 * Tells whether the proposer has given up what it would write in the other reply, now that it has accepted these changes of
 * the other AI's in its own.
 */
export function givenUpBy(version: VersionState, proposer: SeatSlot, accepted: readonly AnswerEdit[]) {
  // An AI that lets something be added has not given up its own words.
  const made = accepted.filter((edit) => !edit.isOwn && differenceOf(edit).gone !== '')
  if (made.length === 0) return () => false
  const [before, after] = [timesWith(version, proposer, []), timesWith(version, proposer, made)]
  const differences = made.map((edit) => ({ ...differenceOf(edit), isSure: edit.word?.right === 'text' }))
  const corrected = new Set(made.flatMap(({ claimIds = [] }) => claimIds))
  const areNamed = made.every(({ claimIds = [] }) => claimIds.length > 0)

  return (edit: AnswerEdit): boolean => {
    const { isOwn, ownClaimIds: own = [] } = edit
    if (isOwn) return false
    // The same words may stand there for another matter, which only the claims tell.
    if (areNamed && own.length > 0 && !own.some((id) => corrected.has(id))) return false
    const clauses = changedClauses(edit)
    // "Yes, in an hour" for "Yes, perhaps, now": a clause that only loses words says nothing of what the proposer holds.
    const telling = clauses.filter((clause) => !onlyLosesWords(clause))
    return (telling.length > 0 ? telling : clauses).every((clause) => {
      const { gone, fresh } = differenceOf(clause)
      const said = fresh === '' ? undefined : [clause.text, fresh].find((words) => before(words) > 0)
      if (said !== undefined) {
        const isUndone = after(said) < before(said) && gone !== '' && after(gone) > before(gone)
        return isUndone || after(said) === 0
      }
      if (gone === '') return false
      // The reply never said it, but by now says the very words that the change would take out.
      if (differences.some((other) => other.isSure && says(gone, other.fresh))) return true
      // Or it said the same in other words, for which another figure does not pass.
      const isOtherFigure = differences.some((other) => countOtherwise(fresh, other.gone))
      const areAllCorrected = own.length > 0 && own.every((id) => corrected.has(id))
      return areAllCorrected && fresh !== '' && !isOtherFigure && after(fresh) === 0
    })
  }
}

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
    .replace(/\b(\w+nxt|not|never|nicht|keine?) (?=\p{L})/giu, '$1 x')
    .replace(/([不没])\p{Script=Han}/gu, '$1x')
}

const FIGURES = new RegExp(FIGURE, 'gu')

/**
 * Whether both count the same thing, and come to something else. In other units they could say the same, as 13:00 and 13 do.
 */
function countOtherwise(one: string, other: string): boolean {
  const [counted, alsoCounted] = [one, other].map((words) => words.replace(FIGURES, '0'))
  const [digits, others] = [one, other].map((words) => words.replace(/[.,:]00?(?!\p{N})|\P{N}/gu, ''))
  return counted === alsoCounted && digits !== others
}

/** Whether both change the same words of the same reply. */
export function changeSameWords(one: AnswerEdit, other: AnswerEdit): boolean {
  const [gone, alsoGone] = [differenceOf(one).gone, differenceOf(other).gone]
  return (
    gone !== '' && alsoGone !== '' && isEitherIn(one.passage, other.passage) && isEitherIn(gone, alsoGone)
  )
}
