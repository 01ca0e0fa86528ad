/** Versions whose two seats have said and changed what a test wants. */
import type { FirstAnswer } from '../../../src/shared/question/answer/first-answer'
import type { AnswerEdit, CrossCheckRecord, JudgesWord } from '../../../src/shared/question/checks'
import type { VersionState } from '../../../src/shared/question/version-state'
import { otherSlot, type SeatSlot } from '../../../src/shared/question/vocabulary'
import { sampleView } from './question-run'

/** What the author says of it: it agrees unless told otherwise, and null is no word yet. */
export type Proposed = readonly [
  passage: string,
  text: string,
  right?: JudgesWord['right'] | null,
  more?: Partial<AnswerEdit> & { readonly follows?: number | null },
]

export type Said = {
  readonly says: string
  /** What this seat would change in the other one's answer. */
  readonly edits?: readonly Proposed[]
}

const real = (await sampleView()).versions[0] as VersionState

export function checkedAnswers(a: Said, b: Said): VersionState {
  const seats = { A: a, B: b }
  const answer = (slot: SeatSlot): FirstAnswer => {
    const { says } = seats[slot]
    return {
      ...(real.initial[slot] as FirstAnswer),
      conclusion: says,
      summary: { lead: says, points: [] },
      claims: [],
    }
  }
  const check = (reviewer: SeatSlot): CrossCheckRecord => ({
    ...(real.crossChecks[reviewer] as CrossCheckRecord),
    target: otherSlot(reviewer),
    edits: (seats[reviewer].edits ?? []).map(asEdit),
    better: null,
    findings: [],
  })
  return {
    ...real,
    answer: null,
    checked: [],
    initial: { A: answer('A'), B: answer('B') },
    crossChecks: { A: check('A'), B: check('B') },
  }
}

function asEdit([passage, text, right = 'text', { follows = null, ...more } = {}]: Proposed): AnswerEdit {
  const word = right && { word: { right, reason: 'because', follows } }
  return { passage, text, reason: 'why', ...word, ...more }
}
