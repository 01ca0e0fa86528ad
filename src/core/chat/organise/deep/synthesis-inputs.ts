/** What a deep synthesis is written, reviewed and revised from, and the key that ties it to that. */
import type { VersionState } from '../../../../shared/question/version-state'
import type { SeatAnalysis, SeatSourceEntry } from '../../../seats/seat-request'
import { decisionSectionApplies } from '../../answer/first/decision-conditions'
import type { SynthesisContext } from '../../answer/synthesis/synthesis-context'
import { textHash } from '../../answer/synthesis/synthesis-hash'
import { sourcesNamedIn } from '../../version/named-sources'
import { invalidateSynthesisInputs } from '../../version/synthesis-state'
import { present } from '../../version/version-state'
import { type CheckContext, checkContext, type OrganizeContext } from '../organize-context'
import { seatAnalyses, seatAnswers, seatWords } from './seat-texts'

/** Stands for the fence nonce in the key. Saved keys depend on it. */
const NONCE_WORD = 'NONCE'

/** One run of the deep organise step. */
export type DeepWork = CheckContext &
  Pick<OrganizeContext, 'runner' | 'budget'> & {
    readonly version: VersionState
    readonly sources: readonly SeatSourceEntry[]
    readonly analyses: readonly SeatAnalysis[] | null
    /** What the organiser's replies are checked against. */
    readonly reading: SynthesisContext
  }

export async function gatherInputs(context: OrganizeContext, version: VersionState): Promise<DeepWork> {
  const { snapshot, initial } = version
  const checks = checkContext(version)
  const agreed = checks.checked.filter(({ mark }) => mark === 'agreed')
  return {
    runner: context.runner,
    budget: context.budget,
    version,
    ...checks,
    sources: await context.registry.seatSources(snapshot.questionVersion, { named: sourcesNamedIn(version) }),
    analyses: seatAnalyses(version),
    reading: {
      ...context.citations(version),
      decisionApplies: decisionSectionApplies(snapshot, present(initial)),
      agreedText: agreed.map(({ claim }) => claim.text).join('\n'),
      seatWords: seatWords(initial, version.crossChecks),
      seatAnswers: seatAnswers(initial),
    },
  }
}

/** Sets aside a synthesis that was written from other inputs, and stores the key of these. */
export function bindToInputs({ version, checked, crossChecks, sources }: DeepWork, fenceNonce: string): void {
  const textOf = (pages: readonly SeatSourceEntry[]) => JSON.stringify([checked, crossChecks, pages])
  // A revived question fences the same pages with a new nonce, which must not cost it a synthesis it paid for.
  const key = textHash(textOf(readPages(sources)).replaceAll(fenceNonce, NONCE_WORD))
  const stored = version.synthesisInputKey ?? key
  // An earlier stored form kept the text itself.
  if (stored !== key && stored !== textOf(sources)) invalidateSynthesisInputs(version)
  version.synthesisInputKey = key
}

/**
 * The pages with a text, by id. A running question knows its pages in the order of their arrival; a revived one
 * has the order of the register on disk, which also lists the unread address behind every alternate.
 */
function readPages(sources: readonly SeatSourceEntry[]): SeatSourceEntry[] {
  const numberOf = ({ sourceId }: SeatSourceEntry) => Number(sourceId.slice(1))
  return sources.filter(({ seatText }) => seatText !== null).sort((a, b) => numberOf(a) - numberOf(b))
}
