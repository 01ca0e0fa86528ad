/**
 * What has become of a reply that was still a draft when the user wrote on. It stands out of view by then, so it is told
 * beside the new message, and to the seats, who answer somebody that has read something else.
 */
import type { VersionState } from '../../question/version-state'
import { deepSummary, organisedAnswer, unfinishedAnswer } from '../deep-answer'
import { summaryOf } from '../summaries'
import { givesWay } from './coming-round'
import { leadingReplies, settlingOf } from './conclusions'
import { IN_TEXT } from './edits'
import { bringsItsWords, changePoints } from './points'
import { areAllHeard } from './proposed'
import { bySentence } from './words/edited-sentences'
import { changedWords } from './words/gone-words'
import { beginningOf } from './words/wishes'

/**
 * - `corrected`: the author of the draft has come round.
 * - `changed`: nobody has, but the careful version took the place of what was read.
 * - `finished`: a deep answer was written out of both replies.
 * - `open`: it stands as it was read, and is disputed.
 */
export type SinceRead = {
  readonly kind: 'corrected' | 'changed' | 'finished' | 'open'
  readonly now: readonly string[]
  /** What was read of it. */
  readonly before: readonly string[]
}

/** Null where nothing has changed, or the user had no draft of it. */
export function sinceRead(version: VersionState): SinceRead | null {
  const { readFrom, answer } = version
  const draft = readFrom && version.initial[readFrom]
  if (!readFrom || !draft) return null
  const before = [beginningOf(summaryOf(draft))]
  const organised = organisedAnswer(answer) ?? unfinishedAnswer(version)
  if (organised) return { kind: 'finished', now: [beginningOf(deepSummary(version, organised))], before }

  const [reply] = leadingReplies(version)
  if (version.checked === null || !areAllHeard(version) || reply === undefined) return null
  if (reply.slot !== readFrom) {
    const kind = givesWay(version, readFrom) ? 'corrected' : 'changed'
    return { kind, now: [beginningOf(reply.summary)], before }
  }
  const made = changePoints(reply, null).filter(bringsItsWords)
  if (made.length > 0) {
    const edits = made.flatMap(({ edit, consequences }) => [
      edit,
      ...consequences.filter(({ kind }) => kind === 'careful'),
    ])
    return {
      kind: made.every(({ edit }) => IN_TEXT.has(edit.kind)) ? 'corrected' : 'changed',
      now: bySentence(edits).map((sentence) => changedWords(sentence, BEFORE_MAX)),
      before: edits.map(({ passage }) => passage),
    }
  }
  const settling = settlingOf(version)
  return settling ? { kind: 'open', now: [settling], before: [] } : null
}

/** The window has two rows for it. */
const BEFORE_MAX = 40
