/** What is held against the reply that is read, in words. */
import { foldSpace } from '../../../shared/basics/fold-space'
import type { CheckFinding, JudgesWord } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import {
  beginningOf,
  type ChangeInWords,
  type ChangePoint,
  changesInWords,
  hasSpoken,
  isBesideText,
  type Point,
  quotable,
} from '../../../shared/rules/dispute'
import type { Translate } from '../../texts/i18n'
import { correctionNotes, objection } from '../bodies/row-notes'
import { withCites } from './put-right'
import { seatProduct } from './seats'

/** Each point but the changes that the author has accepted into its reply. A reason that was said is not said again. */
export function pointLines(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  points: readonly Point[],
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
      case 'rival':
        return t('chat.reply.rival', { reviewer, text: beginningOf(point.summary) })
      case 'whole':
        return objectionToAll(t, reviewer, point.finding)
      case 'claim':
        return claimText(t, reviewer, point)
      case 'change':
        return changeText(t, { author: seatProduct(view, version, point.slot), reviewer }, point, isNew)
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

type Speakers = { readonly author: string; readonly reviewer: string }

/**
 * First how to settle it, then the reasons of both AIs. Each stands on a line that begins with the AI's own name, so that
 * neither can speak for the other.
 */
function changeText(
  t: Translate,
  { author, reviewer }: Speakers,
  point: ChangePoint,
  isNew: (reason: string) => boolean,
): string[] {
  const { reason, passage, text, word } = point.edit
  const say = (speaker: string, said = '') => (isNew(said) ? speaker + t('chat.colon') + said : speaker)
  const views = () => {
    // New words that could do harm are left out. Then the author speaks first.
    if (passage + text === '') return [say(author, word?.reason), say(reviewer, reason)]
    const head = inWords(t, point, reviewer)
    return [
      say(head, reason || (head === reviewer ? quotable(text) : '')),
      authorsReply(t, author, word, isNew),
    ]
  }
  const lines = [word?.settle ?? '', ...views()]
  const paragraph = lines.filter((line) => !['', author, reviewer].includes(line)).join('\n')
  // If all that is left to tell is that the author disagrees, the reply does so already, where both versions stand.
  return paragraph === authorsReply(t, author, word, () => false) ? [] : [paragraph]
}

/** Empty where the author has not spoken. A reason that is said already is not said again. */
export function authorsReply(
  t: Translate,
  author: string,
  word: JudgesWord | undefined,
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
} as const satisfies Record<JudgesWord['right'], string>)

/** The careful version is in the reply already, though its author disagrees. */
const MADE = Object.freeze({
  wouldAdd: 'added',
  wouldDrop: 'leftOut',
  wouldWrite: 'wrote',
} as const satisfies Record<ChangeInWords['kind'], string>)

function inWords(t: Translate, point: ChangePoint, reviewer: string): string {
  const [{ kind, ...words }, ...further] = changesInWords(point)
  return [
    t(`chat.reply.${point.edit.kind === 'careful' ? MADE[kind] : kind}`, { reviewer, ...words }),
    ...further.map(({ text }) => t('chat.reply.wouldFollow', { text })),
  ].join('')
}
