/**
 * The typewriter: how much of a text is shown, and how much more at the next tick. Whatever has arrived is on screen
 * a moment later, however much it is, at a pace as even as that allows.
 */
import { endsSentence } from '../../../shared/basics/sentences'
import type { Summary } from '../../../shared/question/answer/first-answer'
import type { SeatSlot } from '../../../shared/question/vocabulary'

export const REVEAL_TICK_MS = 50

const PACE = Object.freeze({
  /** From the arrival of a text to its last character on screen. */
  catchUpMs: 600,
  /** A few letters that came alone are not typed one by one. */
  leastStep: 2,
})

/** The length that the text had when it was looked at. */
type Arrival = { readonly length: number; readonly at: number }

/** The typing of one question version. */
export type DraftReveal = {
  /** In UTF-16 units, but never half a character. */
  readonly shown: number
  /** The text that it last saw. */
  readonly text: string
  /** What has come and is not shown yet, the oldest first. */
  readonly arrivals: readonly Arrival[]
  /** From the opening of the version's time window to the first character on screen. */
  readonly firstCharMs: number | null
  /** The text was drawn while the version ran, though perhaps in a covered window. */
  readonly live: boolean
  /** Whose drafts the user has had before them: some of the text stood there while the page was visible. */
  readonly seen: readonly SeatSlot[]
  /** The warnings that stood above those drafts then. */
  readonly warnings: readonly string[]
}

/** The text that a reveal counts in. */
export function targetText(summary: Summary | undefined): string {
  return summary === undefined
    ? ''
    : summary.lead + summary.points.map(({ heading, text }) => heading + text).join('')
}

export function backlogOf({ text, shown }: DraftReveal): number {
  return text.length - shown
}

/** One tick. Reduced motion shows whole sentences at once, and the rest of the text when it is `finishing`. */
export function nextReveal(
  reveal: DraftReveal,
  now: number,
  finishing = false,
  reducedMotion = false,
): DraftReveal {
  const { text, shown } = reveal
  if (backlogOf(reveal) <= 0) return reveal
  if (reducedMotion) {
    const end = finishing ? text.length : lastSentenceEnd(text, shown)
    return end > shown ? { ...reveal, shown: end, arrivals: [] } : reveal
  }

  const isNew = reveal.arrivals.at(-1)?.length !== text.length
  const arrivals = isNew ? [...reveal.arrivals, { length: text.length, at: now }] : reveal.arrivals
  const steps = arrivals.map(({ length, at }) => {
    const ticksLeft = Math.floor((at + PACE.catchUpMs - now) / REVEAL_TICK_MS)
    return Math.ceil((length - shown) / Math.max(1, ticksLeft))
  })
  const next = wholeCharacters(text, shown + Math.max(PACE.leastStep, ...steps))
  return { ...reveal, shown: next, arrivals: arrivals.filter(({ length }) => length > next) }
}

/** When the text changes, typing goes on from the last character that both texts share; it never jumps ahead. */
export function alignReveal(reveal: DraftReveal, text: string): DraftReveal {
  if (text.startsWith(reveal.text)) return { ...reveal, text }
  const shared = sharedLength(reveal.text, text)
  const arrivals = reveal.arrivals.filter(({ length }) => length <= shared)
  return { ...reveal, shown: Math.min(reveal.shown, shared), text, arrivals }
}

function sharedLength(one: string, other: string): number {
  let length = 0
  while (length < one.length && one[length] === other[length]) length += 1
  return isInCharacter(one, length) ? length - 1 : length
}

function wholeCharacters(text: string, length: number): number {
  return isInCharacter(text, length) ? length + 1 : Math.min(length, text.length)
}

function isInCharacter(text: string, at: number): boolean {
  return /^[\uD800-\uDBFF][\uDC00-\uDFFF]/.test(text.slice(at - 1, at + 1))
}

/** 0 when no sentence ends behind `from`. */
function lastSentenceEnd(text: string, from: number): number {
  for (let end = text.length; end > from; end -= 1) {
    if (endsSentence(text.charAt(end - 1), text.charAt(end))) return end
  }
  return 0
}
