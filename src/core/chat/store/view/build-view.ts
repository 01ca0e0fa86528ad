/** Makes the record that is saved and shown out of what a question's engine holds. */
import type { SourceRecord } from '../../../../shared/question/sources'
import type { VersionState } from '../../../../shared/question/version-state'
import type { QuestionCapture, QuestionFailure, SourceView } from '../../../../shared/question/view'
import { failureOf } from './failure'
import { type RunFacts, runView } from './run-view'
import { cleanPageTitle, questionTitle } from './titles'

type ViewInput = Pick<
  QuestionCapture,
  | 'questionId'
  | 'createdAt'
  | 'updatedAt'
  | 'seats'
  | 'organizer'
  | 'budget'
  | 'snapshot'
  | 'versions'
  | 'timing'
> & {
  /** The question's source register. */
  readonly records: readonly SourceRecord[]
  readonly run: RunFacts
  /** Without one, the last version tells why a failed run failed. */
  readonly failure?: QuestionFailure | null
}

/** The view shares its versions with the input. To keep it while the engine goes on, copy it. */
export function buildView(input: ViewInput): QuestionCapture {
  const { snapshot, versions, timing } = input
  return {
    questionId: input.questionId,
    title: questionTitle(snapshot.question),
    createdAt: input.createdAt,
    updatedAt: input.updatedAt,
    language: snapshot.outputScope.language,
    tier: snapshot.tier,
    web: snapshot.web,
    snapshot,
    seats: input.seats,
    organizer: input.organizer,
    budget: input.budget,
    run: runView(input.run, timing),
    versions,
    timing,
    sources: sourceViews(input.records, versions),
    failure: input.failure ?? failureOf(versions.at(-1), input.run.status),
  }
}

export function sourceViews(
  records: readonly SourceRecord[],
  versions: readonly VersionState[],
): SourceView[] {
  const latestLayers = new Map(
    versions.flatMap((version) => version.sources).map((layer) => [layer.sourceId, layer]),
  )
  return records.map((record) => ({
    record: { ...record, title: cleanPageTitle(record.title) },
    layers: latestLayers.get(record.sourceId) ?? null,
  }))
}
