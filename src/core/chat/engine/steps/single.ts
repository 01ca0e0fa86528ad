/** The single tier's last step: the one seat's answer becomes the version's, with its quotes tested. */
import type { FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { SingleAnswer } from '../../../../shared/question/answer/single-answer'
import type { VersionState } from '../../../../shared/question/version-state'
import { idsInText } from '../../../../shared/rules/chat-answer-media'
import { summaryOf, textsOf } from '../../../../shared/rules/summaries'
import { sourceLayers } from '../../answer/sources/source-layers'
import type { StepResult } from '../../runner/phase-call'
import type { EngineView } from './engine-view'
import { pendingPages } from './pages'
import { quoteChecks } from './quotes'

/**
 * Only a set answer marks the step as done. An interrupted step leaves it null, so a later call
 * starts again and tests the quotes anew.
 */
export async function singleStep(engine: EngineView, version: VersionState): Promise<StepResult> {
  const { runner, registry } = engine
  if (version.answer !== null) return 'done'
  const first = version.initial.A
  if (first === undefined) return 'failed'
  // The quotes are looked up in the stored pages, so the fetches have to settle before the test.
  if (!(await runner.settle(version, pendingPages(engine, version), 'initial'))) return 'interrupted'

  version.quoteChecks = await quoteChecks(engine, first.claims, first.questionVersion)
  // The run may have halted during the quote test, and then no answer may be set.
  if (runner.halted()) return 'interrupted'
  const answer = singleAnswer(first, registry.registeredIds())
  version.answer = answer
  version.sources = sourceLayers([], [], version.quoteChecks, registry, [
    { slot: first.slot, sourceIds: answer.citedSourceIds },
  ])
  return 'done'
}

/**
 * Cited sources are those of the claims plus the ids found in the texts, each once, and only if
 * registered. Claims with S1 and S2 and a text with S2 and S9 give S1 and S2 when S9 is not
 * registered.
 */
export function singleAnswer(first: FirstAnswer, registeredIds: ReadonlySet<string>): SingleAnswer {
  const { summary, analysis } = first
  const inText = [...textsOf(summaryOf(first)), analysis ?? ''].flatMap(idsInText)
  const cited = new Set([...first.claims.flatMap((claim) => claim.evidenceIds), ...inText])
  // The claims are cloned, so a change to them in the answer does not reach the seat's first
  // answer.
  return {
    tier: 'single',
    questionVersion: first.questionVersion,
    organizer: first.slot,
    page: true,
    conclusion: first.conclusion,
    ...(summary === undefined ? {} : { summary }),
    claims: structuredClone(first.claims),
    citedSourceIds: [...cited].filter((id) => registeredIds.has(id)),
    decisionConditions: null,
    modelProvidedLinks: [],
    ...(analysis === undefined ? {} : { analysis }),
  }
}
