/** What a quick check changes in the two answers, and what its author would rather advise. */
import type { z } from 'zod'
import { differenceOf, says, timesIn } from '../../../shared/markdown/difference'
import type { AnswerClaim, FirstAnswer } from '../../../shared/question/answer/first-answer'
import type { AnswerEdit, CrossCheckRecord, EditQuote } from '../../../shared/question/checks'
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { SeatSlot } from '../../../shared/question/vocabulary'
import { summaryOf, textsOf } from '../../../shared/rules/summaries'
import { refutes } from '../../../shared/rules/verdicts/check-verdicts'
import { betterReplySchema, editsReplySchema, otherwiseReplySchema } from '../../seats/reply/check-reply'
import { readReply } from '../../seats/reply/read-reply'

/** An answer that needs more changes than these is the wrong one to show. */
const EDITS_MAX = 8

/** What an edit may name as its ground. */
type EditScope = {
  /** The claims of the answer that was checked. */
  readonly peerIds: ReadonlySet<string>
  /** The reviewer's own. */
  readonly ownIds: ReadonlySet<string>
  /** The files and the fetched pages. */
  readonly citable: ReadonlySet<string>
  /** What stands for a page that is named by its address. */
  readonly found: (address: string) => string | null
}

type ReadEdit = z.infer<typeof editsReplySchema>['edits'][number]

export function parseEdits(
  reply: unknown,
  reviewer: SeatSlot,
  scope: EditScope,
  diagnostics: Diagnostic[],
): Pick<CrossCheckRecord, 'edits' | 'better' | 'otherwise'> {
  const note = (detail: string) => diagnostics.push({ code: 'edits_dropped', slot: reviewer, detail })
  const read = readReply(editsReplySchema, reply)
  if (!read.success) note(read.issues[0]?.path.join('.') ?? 'unusable')
  const given = (read.success ? read.data.edits : []).filter(saysSomething)
  const editsOf = (isOwn: boolean): AnswerEdit[] => {
    const edits = given.filter((edit) => edit.isOwn === isOwn).flatMap(withClaims)
    if (edits.length > EDITS_MAX) note(`${edits.length}; kept ${EDITS_MAX}`)
    return edits
      .slice(0, EDITS_MAX)
      .map(({ isOwn: _, ownPassage, claimIds, ownClaimIds, quote: given, ...edit }) => {
        const quote = given && quoteIn(given, scope)
        if (!isOwn) {
          const ids = {
            claimIds: claimIds.filter((id) => scope.peerIds.has(id)),
            ownClaimIds: ownClaimIds.filter((id) => scope.ownIds.has(id)),
          }
          return { ...edit, ...ids, quote, ...(ownPassage && { ownPassage }) }
        }
        // A seat that corrects its own answer may name the corrected claims as its own ones.
        const both = [...claimIds, ...ownClaimIds]
        const ids = {
          claimIds: both.filter((id) => scope.ownIds.has(id)),
          ownClaimIds: both.filter((id) => scope.peerIds.has(id)),
        }
        return { ...edit, ...ids, quote, isOwn }
      })
  }
  const preference = readReply(betterReplySchema, reply)
  const decision = readReply(otherwiseReplySchema, reply)
  return {
    edits: [...editsOf(false), ...editsOf(true)],
    better: preference.success ? preference.data.better : null,
    ...(decision.success && decision.data),
  }
}

function quoteIn({ sourceId: named, text }: EditQuote, { citable, found }: EditScope): EditQuote | null {
  if (text.trim() === '') return null
  const sourceId = citable.has(named) ? named : found(named)
  return sourceId === null ? null : { sourceId, text }
}

/**
 * The check, held against the rival check of the other seat:
 * - A correction that both seats propose is kept once, in the check of the seat that did not write the corrected answer. It
 *   is marked as `isByBoth`.
 * - `ownPassage` stays only if the reviewer's own answer makes the same mistake there.
 * - A change whose model has named no claims gets them by its words: the claim that says the old words, if this check calls
 *   it wrong, and the reviewer's claim that says the new words, if the rival check calls it wrong.
 */
export function reconciledCheck(
  check: CrossCheckRecord,
  rival: CrossCheckRecord,
  answers: Readonly<Record<SeatSlot, FirstAnswer>>,
): CrossCheckRecord {
  /** The claim that says these words, if the check calls it wrong. None if several claims say them. */
  const contested = ({ target, findings }: CrossCheckRecord, ...sayings: readonly string[]) => {
    const wrong = new Set(findings.filter(refutes).map(({ targetClaimId }) => targetClaimId))
    const found = sayings.map((words) => answers[target].claims.filter(({ text }) => says(text, words)))
    const [only] = found.find((claims) => claims.length === 1) ?? []
    return only && wrong.has(only.claimId) ? [only.claimId] : []
  }
  const timesInAnswer = { A: timesIn(writtenIn(answers.A)), B: timesIn(writtenIn(answers.B)) }
  const rivals = rival.edits ?? []
  const edits = (check.edits ?? []).flatMap(({ ownPassage, ...rest }) => {
    const isShared = ownPassage && isMistaken(ownPassage, rest, timesInAnswer[check.reviewer])
    const edit = { ...rest, ...(isShared && { ownPassage }) }
    const timesInReply = timesInAnswer[edit.isOwn ? check.reviewer : check.target]
    /** Whether the old words stand in one place only. Else the change may be meant for just one of the places. */
    const isSure = ({ passage }: AnswerEdit) => timesInReply(passage) === 1
    const twin =
      isSure(edit) &&
      rivals.find((other) => other.isOwn !== edit.isOwn && isSure(other) && areOne(other, edit))
    // A correction that both seats propose is kept only in the other seat's check.
    if (edit.isOwn)
      return twin ? [] : { ...edit, claimIds: correctedBy(edit, answers[check.reviewer].claims) }
    const isKnownToBoth = isSure(edit) && rivals.some((other) => knowsAlike(other, edit))
    const given = {
      ...edit,
      ...(twin && { quote: edit.quote ?? twin.quote, news: edit.news ?? twin.news }),
      ...((twin || isKnownToBoth) && { isByBoth: true }),
    }
    const { gone, fresh } = differenceOf(edit)
    if (gone === '') return given
    const { claimIds = [], ownClaimIds = [], passage, text } = edit
    return {
      ...given,
      claimIds: claimIds.length > 0 ? claimIds : contested(check, passage, gone),
      // A change that only leaves something out says nothing new, so it rests on no claim.
      ownClaimIds: ownClaimIds.length > 0 || fresh === '' ? ownClaimIds : contested(rival, text, fresh),
    }
  })
  return { ...check, edits }
}

/**
 * Whether a seat is right that these words of its own answer make the same mistake: they stand there, and don't say already
 * what is right.
 */
function isMistaken(words: string, edit: AnswerEdit, timesInOwn: (words: string) => number): boolean {
  const { gone, fresh } = differenceOf(edit)
  // Words that say what is right may say what is wrong beside it ("2.5 ml to 5 ml"). But "not open" does not also say "open".
  const rest = says(gone, fresh) ? words : words.replaceAll(fresh, ' ')
  return timesInOwn(words) > 0 && (!says(words, fresh) || says(rest, gone))
}

function writtenIn(answer: FirstAnswer): string {
  return textsOf(summaryOf(answer)).join('\n')
}

/** Whether both make the same change to the same words of a reply. One of them may quote more words around these. */
function areOne(one: AnswerEdit, other: AnswerEdit): boolean {
  const makes = (more: AnswerEdit, { passage, text }: AnswerEdit) =>
    more.passage.replace(passage, () => text) === more.text
  return makes(one, other) || makes(other, one)
}

/**
 * Whether the author of the changed words has found the same mistake in them: it corrects that mistake in the other reply,
 * and names these words as its `ownPassage`.
 */
function knowsAlike({ ownPassage, ...other }: AnswerEdit, edit: AnswerEdit): boolean {
  const [known, made] = [differenceOf(other), differenceOf(edit)]
  if (!ownPassage || made.gone === '' || known.gone !== made.gone || known.fresh !== made.fresh) return false
  return says(ownPassage, edit.passage) || (says(edit.passage, ownPassage) && says(ownPassage, made.gone))
}

/**
 * The claims that a seat corrects in its own answer: those that say the old words, among the claims that it has named or else
 * among all of its own. An addition corrects none.
 */
function correctedBy(
  { claimIds = [], ...edit }: AnswerEdit,
  claims: readonly AnswerClaim[],
): readonly string[] {
  const { gone } = differenceOf(edit)
  if (gone === '') return []
  const named = claims.filter(({ claimId }) => claimIds.length === 0 || claimIds.includes(claimId))
  const found = [edit.passage, gone].map((words) => named.filter(({ text }) => says(text, words)))
  return found.find((saying) => saying.length > 0)?.map(({ claimId }) => claimId) ?? claimIds
}

function saysSomething({ passage, text, reason }: Pick<AnswerEdit, 'passage' | 'text' | 'reason'>): boolean {
  return passage.trim() !== text.trim() || (passage === '' && reason !== '')
}

/**
 * Unites changes that are alike. A model may give the same change once for each place where the words stand, with the claims
 * that are made there.
 */
function withClaims(edit: ReadEdit, _: number, edits: readonly ReadEdit[]): readonly ReadEdit[] {
  if (edit.passage === '') return [edit]
  const alike = edits.filter(({ passage, text }) => passage === edit.passage && text === edit.text)
  const all = (ids: 'claimIds' | 'ownClaimIds') => [...new Set(alike.flatMap((each) => each[ids]))]
  return alike[0] === edit ? [{ ...edit, claimIds: all('claimIds'), ownClaimIds: all('ownClaimIds') }] : []
}
