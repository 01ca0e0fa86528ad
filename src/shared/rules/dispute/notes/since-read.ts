/**
 * What has become of a reply that was still a draft when the user wrote on. The next prompts tell it, since the user has read
 * something else than what stands there now.
 */
import type { VersionState } from '../../../question/version-state'
import { deepSummary, organisedAnswer, unfinishedAnswer } from '../../deep-answer'
import { summaryOf } from '../../summaries'
import { hasEveryChangeAWord } from '../changes/proposed'
import { beginningOf } from '../reply/changes-in-words'
import { bySentence } from '../reply/edited-sentences'
import { leadingReplies } from '../reply/leading-reply'
import { changedWords } from './gone-words'
import { bringsItsWords, changePoints } from './points'

export type SinceRead = {
  readonly now: readonly string[]
  /** What the user has read instead. */
  readonly before: readonly string[]
}

/** Null if nothing has changed, or if the user had not read a draft. */
export function sinceRead(version: VersionState): SinceRead | null {
  const { readFrom, answer } = version
  const draft = readFrom && version.initial[readFrom]
  if (!readFrom || !draft) return null
  const before = [beginningOf(summaryOf(draft))]
  const organised = organisedAnswer(answer) ?? unfinishedAnswer(version)
  if (organised) return { now: [beginningOf(deepSummary(version, organised))], before }

  const [reply] = leadingReplies(version)
  if (version.checked === null || !hasEveryChangeAWord(version) || reply === undefined) return null
  if (reply.slot !== readFrom) return { now: [beginningOf(reply.summary)], before }
  const edits = changePoints(reply, null)
    .filter(bringsItsWords)
    .flatMap(({ edit, consequences }) => [edit, ...consequences.filter(({ kind }) => kind === 'careful')])
  if (edits.length === 0) return null
  return {
    now: bySentence(edits).map((sentence) => changedWords(sentence)),
    before: edits.map(({ passage }) => passage),
  }
}
