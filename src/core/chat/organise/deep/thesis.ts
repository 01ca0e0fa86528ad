/** The host's own check of a synthesis's thesis. It asks for a better one once in a version, then lives with it. */
import type { DeepSynthesis } from '../../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { THESIS_MAX_CHARS, type ThesisProblem, thesisProblems } from '../../answer/synthesis/thesis-problems'
import { hasNoted } from './version-memory'

/** How the organiser is told of each problem. */
const THESIS_ITEM: Readonly<Record<ThesisProblem, (thesis: string) => string>> = Object.freeze({
  too_long: (thesis) => `thesis is ${thesis.trim().length} characters; the limit is ${THESIS_MAX_CHARS}`,
  has_link: () => 'thesis carries a web address or a link',
  opens_with_work: () =>
    'thesis opens with an account of what was looked up, read or checked, not with the position',
})

/** What is still to be raised about the thesis. Only a structure has one that can be rewritten by itself. */
export function thesisItems(
  synthesis: DeepSynthesis,
  version: VersionState,
): { problems: ThesisProblem[]; items: string[] } {
  const thesis = synthesis.structure?.thesis
  if (thesis === undefined || hasNoted(version, 'thesis_unfit')) return { problems: [], items: [] }
  const problems = thesisProblems(thesis)
  return { problems, items: problems.map((problem) => THESIS_ITEM[problem](thesis)) }
}

export function raiseThesis(
  version: VersionState,
  organizer: SeatSlot,
  problems: readonly ThesisProblem[],
): void {
  version.diagnostics.push({ code: 'thesis_unfit', slot: organizer, detail: problems.join(', ') })
}

/** Notes that the answer goes out under a thesis that is still unfit. */
export function noteUnfitThesis(version: VersionState, { structure, summary }: DeepSynthesis): void {
  const problems = thesisProblems(structure?.thesis ?? summary?.lead ?? '')
  if (problems.length === 0 || hasNoted(version, 'thesis_kept_unfit')) return
  const detail = `${structure === undefined ? 'paragraphs: ' : ''}${problems.join(', ')}`
  version.diagnostics.push({ code: 'thesis_kept_unfit', slot: version.organizer, detail })
}
