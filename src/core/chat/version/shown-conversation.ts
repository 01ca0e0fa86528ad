/**
 * Everything that the user has read of a question so far, within a bound that no conversation outgrows. The last answer
 * is told whole, and of the earlier ones the newest, as long as there is room. Of the others the ends of long lines go
 * first, such as the last rows of a table, and then the details.
 */
import { sumOf } from '../../../shared/basics/sum-of'
import type { PhaseRow } from '../../../shared/question/timing'
import type { VersionState } from '../../../shared/question/version-state'
import { allocateMaterialChars, estimateTokens } from '../../materials/seat-text'
import { type ShownLine, shownAnswer } from './shown-answer'
import { latestUserMessage } from './snapshot'
import { voicesOf } from './voices'

export const SHOWN_LIMITS = Object.freeze({
  /** Far above any honest answer. */
  lastMaxChars: 24_000,
  /** For all earlier answers together: four characters a token in English, one in Chinese. */
  earlierMaxTokens: 4_000,
  earlierLineMaxChars: 240,
})

const SHORTENED = '[shortened]'

/** `versions` are those before the one that is being answered, the oldest first. */
export function shownConversation(
  versions: readonly VersionState[],
  phases: readonly PhaseRow[],
): readonly string[] {
  const answers = versions.map((version) => ({
    head: headOf(version),
    lines: shownAnswer(version, voicesOf(version, phases), phases),
  }))
  const last = answers.pop()
  if (last === undefined) return []

  return [
    ...earlierAnswers(answers).flat(),
    ...within([last.head, ...whole(last.lines)], SHOWN_LIMITS.lastMaxChars),
  ]
}

type ToldAnswer = { readonly head: string; readonly lines: readonly ShownLine[] }

/** Half of the room is for all of them in equal parts, and what is left then for the newest first. */
function earlierAnswers(answers: readonly ToldAnswer[]): readonly (readonly string[])[] {
  const room = SHOWN_LIMITS.earlierMaxTokens
  const outlines = answers.map(({ head, lines }) => [
    head,
    ...shortened(lines.filter(({ isDetail }) => !isDetail)),
  ])
  const shares = allocateMaterialChars(outlines.map(joined), room / 2)
  const told = outlines.map((outline, place) => within(outline, shares[place] ?? 0))
  let left = Math.max(0, room - sumOf(told, tokensOf))
  for (const [place, { head, lines }] of [...answers.entries()].reverse()) {
    const share = left + tokensOf(told[place] ?? [])
    const forms = [
      [head, ...whole(lines)],
      [head, ...shortened(lines)],
    ]
    const form = forms.find((each) => tokensOf(each) <= share) ?? withinTokens(outlines[place] ?? [], share)
    told[place] = form
    left = Math.max(0, share - tokensOf(form))
  }
  return told
}

function headOf({ snapshot }: VersionState): string {
  const message = latestUserMessage(snapshot)
  return `=== Answer to ${message === null ? 'the question' : message.id} ===`
}

function whole(lines: readonly ShownLine[]): string[] {
  return lines.map(({ text }) => text)
}

function shortened(lines: readonly ShownLine[]): string[] {
  const max = SHOWN_LIMITS.earlierLineMaxChars
  return lines.map(({ text }) => (text.length > max ? `${text.slice(0, max)}…` : text))
}

function joined(lines: readonly string[]): string {
  return lines.join('\n')
}

function tokensOf(lines: readonly string[]): number {
  return estimateTokens(joined(lines))
}

function within(lines: readonly string[], chars: number): string[] {
  const kept: string[] = []
  let left = chars
  for (const line of lines) {
    if (line.length > left) return [...kept, line.slice(0, left), SHORTENED]
    kept.push(line)
    left -= line.length + 1
  }
  return kept
}

function withinTokens(lines: readonly string[], tokens: number): string[] {
  const [chars = 0] = allocateMaterialChars([joined(lines)], tokens)
  return within(lines, chars)
}
