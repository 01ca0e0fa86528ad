/** What is held against the replies that are read, in words. */
import { foldSpace } from '../../../shared/basics/fold-space'
import type { AuthorsWord, CheckFinding, ShownEdit } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { type ChangePoint, isBesideText, type Point } from '../../../shared/rules/dispute/points'
import { hasSpoken } from '../../../shared/rules/dispute/second-thoughts'
import { quotable, wishesOf } from '../../../shared/rules/dispute/wishes'
import type { Translate } from '../../texts/i18n'
import { correctionNotes, objection } from '../bodies/row-notes'
import { withCites } from './put-right'
import { seatProduct } from './seats'
import { type ChosenVerdict, heldPoints } from './verdict'

/** Below one of two replies, which stand as they were written. */
export function objectionsTo(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { slot }: ChosenVerdict,
): string[] {
  const points = heldPoints(view, version).filter((point) => point.slot === slot)
  // The other reply says in full what the changes would say.
  return pointLines(t, view, version, points, (_, reviewer) => reviewer)
}

/** Each point that the text of the reply doesn't tell itself. A reason that is said already is not said again. */
export function pointLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  points: readonly Point[],
  headOf = (point: ChangePoint, reviewer: string) => wishText(t, point, reviewer),
): string[] {
  const said = new Set<string>()
  const isNew = (reason: string) => {
    const words = foldSpace(reason).toLowerCase()
    const known = words === '' || said.has(words)
    said.add(words)
    return !known
  }
  const linesOf = (point: Point): string | string[] => {
    const reviewer = seatProduct(view, version, otherSlot(point.slot), 'check')
    switch (point.kind) {
      case 'premise':
      case 'otherwise':
        return t(`chat.reply.${point.kind}`, { reviewer, reason: point.reason })
      case 'whole':
        return objectionToAll(t, reviewer, point.finding)
      case 'claim':
        return claimText(t, reviewer, point)
      case 'change': {
        const author = seatProduct(view, version, point.slot)
        return changeText(t, { author, reviewer, head: headOf(point, reviewer) }, point.edit, isNew)
      }
    }
  }
  return points.filter(isBesideText).flatMap(linesOf)
}

export function objectionToAll(
  t: Translate,
  reviewer: string,
  { checkableReason, proposedCorrection }: CheckFinding,
): string[] {
  return [`${reviewer}${t('chat.colon')}${checkableReason}`, ...correctionNotes(t, proposedCorrection)]
}

function claimText(
  t: Translate,
  reviewer: string,
  { entry: { claim, finding, mark }, replacement }: Extract<Point, { kind: 'claim' }>,
): string {
  if (replacement) return t('chat.reply.putRight', { text: withCites(replacement), old: claim.text })
  const said = { reason: finding?.checkableReason ?? '', proposedCorrection: null }
  return [t('chat.detail.quote', { text: claim.text }), ...objection(t, reviewer, mark, said)].join(' ')
}

/** With the reasons of both, each on a line that begins with its author's name: neither can speak for the other. */
function changeText(
  t: Translate,
  { author, reviewer, head }: Readonly<Record<'author' | 'reviewer' | 'head', string>>,
  edit: ShownEdit,
  isNew: (reason: string) => boolean,
): string[] {
  const reason = edit.reason || (head === reviewer ? quotable(edit.text) : '')
  const told = isNew(reason) ? head + t('chat.colon') + reason : head
  if (told === reviewer) return []
  return [[told, authorsReply(t, author, edit.word, isNew)].filter((line) => line !== '').join('\n')]
}

/** Empty where the author has not spoken. A reason that is said already is not said again. */
export function authorsReply(
  t: Translate,
  author: string,
  word: AuthorsWord | undefined,
  isNew: (reason: string) => boolean = (reason) => reason !== '',
): string {
  if (word === undefined || !hasSpoken({ word })) return ''
  const said = t(`chat.reply.${WORD_KEYS[word.right]}`, { author })
  return word.right !== 'text' && isNew(word.reason) ? said + t('chat.colon') + word.reason : said
}

const WORD_KEYS = Object.freeze({
  passage: 'disagrees',
  text: 'agrees',
  unsure: 'unsure',
} as const satisfies Record<AuthorsWord['right'], string>)

function wishText(t: Translate, point: ChangePoint, reviewer: string): string {
  const [{ kind, ...words }, ...further] = wishesOf(point)
  return [
    t(`chat.reply.${kind}`, { reviewer, ...words }),
    ...further.map(({ text }) => t('chat.reply.wouldFollow', { text })),
  ].join('')
}
