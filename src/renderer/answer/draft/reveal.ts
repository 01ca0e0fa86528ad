/**
 * The typewriter: how much of a text is shown, and how much more at the next tick. Everything counts code points,
 * so that half a character is never shown.
 */
import type { Summary } from '../../../shared/question/answer/first-answer'
import { endsSentence } from '../revision/sentences'

export const REVEAL_TICK_MS = 50

const PACE = Object.freeze({
  step: 2,
  fastStep: 4,
  // Two thresholds, so that the pace does not flutter around one.
  fastAbove: 80,
  slowBelow: 20,
  finishTicks: 12,
})

export type RevealProgress = {
  readonly shown: number
  readonly fast: boolean
  /** Fixed at the first finishing tick. */
  readonly finishStep?: number
}

/** The typing of one question version. */
export type DraftReveal = RevealProgress & {
  /** The text that it last saw. */
  readonly text: string
  /** From the opening of the version's time window to the first character on screen. */
  readonly firstCharMs: number | null
  readonly live: boolean
}

export function codePoints(text: string): string[] {
  return [...text]
}

export function summaryParts({ lead, points }: Summary): string[] {
  return [lead, ...points.flatMap(({ heading, text }) => [heading, text])]
}

/** The text that a reveal counts in. */
export function targetText(summary: Summary | undefined): string {
  return summary === undefined ? '' : summaryParts(summary).join('')
}

export function backlogOf({ text, shown }: DraftReveal): number {
  return codePoints(text).length - shown
}

/** The first `shown` code points of the summary in reading order, without the points that have not begun. */
export function typedSummary({ lead, points }: Summary, shown: number): Summary {
  let left = shown
  const take = (part: string) => {
    const taken = codePoints(part).slice(0, left)
    left -= taken.length
    return taken.join('')
  }
  return {
    lead: take(lead),
    points: points
      .map(({ heading, text }) => ({ heading: take(heading), text: take(text) }))
      .filter(({ heading, text }) => heading !== '' || text !== ''),
  }
}

/** The positions just after each sentence end. */
export function sentenceEnds(text: string): number[] {
  return codePoints(text).flatMap((point, index, all) =>
    endsSentence(point, all[index + 1]) ? index + 1 : [],
  )
}

/** One tick. `finishing` empties the backlog in about twelve; reduced motion shows whole sentences at once. */
export function nextReveal(
  state: RevealProgress,
  target: string,
  finishing: boolean,
  reducedMotion = false,
): RevealProgress {
  const { length } = codePoints(target)
  const backlog = length - state.shown
  if (backlog <= 0) return state.fast ? { shown: state.shown, fast: false } : state
  if (reducedMotion) {
    const shown = finishing ? length : (sentenceEnds(target).at(-1) ?? 0)
    return shown > state.shown ? { shown, fast: false } : state
  }

  const fast = state.fast ? backlog >= PACE.slowBelow : backlog > PACE.fastAbove
  const finishStep = finishing ? (state.finishStep ?? Math.ceil(backlog / PACE.finishTicks)) : undefined
  const step = Math.max(fast ? PACE.fastStep : PACE.step, finishStep ?? 0)
  return {
    shown: Math.min(length, state.shown + step),
    fast,
    ...(finishStep !== undefined && { finishStep }),
  }
}

export function commonPrefix(a: string, b: string): number {
  const left = codePoints(a)
  const right = codePoints(b)
  const firstDifference = left.findIndex((point, index) => point !== right[index])
  return firstDifference === -1 ? left.length : firstDifference
}

/** When the text changes, typing goes on from the last code point that both texts share; it never jumps ahead. */
export function alignReveal(state: DraftReveal, shownText: string, target: string): DraftReveal {
  const shared = commonPrefix(shownText, target)
  return state.shown > shared ? { ...state, shown: shared } : state
}
