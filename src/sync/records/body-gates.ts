/** What a question's view must look like before it is uploaded, and before a pulled one is taken. */
import { isRecord } from '../../shared/basics/is-record'
import { parseJson } from '../../shared/basics/parse-json'
import type { QuestionBody } from './state'

type ViewDocument = Readonly<Record<string, unknown>>

type ShapeProblem =
  | 'missingPersistFormat'
  | 'missingEventSeq'
  | 'invalidEventSeq'
  | 'missingEventSeqEpoch'
  | 'invalidEventSeqEpoch'
  | 'invalidRevision'

type BodyVerdict =
  | { readonly ok: true; readonly view: ViewDocument }
  | {
      readonly ok: false
      readonly reason: 'unparseable' | ShapeProblem | 'missingRunStatus' | 'runningNotAccepted'
    }

const EVENT_SEQ_EPOCH = /^[0-9a-f]{12,32}$/

export function shapeProblem(document: ViewDocument, revision?: number): ShapeProblem | null {
  const { persistFormat, eventSeq, eventSeqEpoch } = document
  if (persistFormat !== 1) return 'missingPersistFormat'
  if (typeof eventSeq !== 'number') return 'missingEventSeq'
  if (!Number.isSafeInteger(eventSeq) || eventSeq < 0) return 'invalidEventSeq'
  if (typeof eventSeqEpoch !== 'string') return 'missingEventSeqEpoch'
  if (!EVENT_SEQ_EPOCH.test(eventSeqEpoch)) return 'invalidEventSeqEpoch'
  if (revision !== undefined && !(Number.isSafeInteger(revision) && revision >= 1)) return 'invalidRevision'
  return null
}

export function outgoingBodyProblem(
  body: Pick<QuestionBody, 'viewJSON' | 'revision'>,
): 'unparseable' | ShapeProblem | null {
  const view = parseJson(body.viewJSON)
  return isRecord(view) ? shapeProblem(view, body.revision) : 'unparseable'
}

/** When the question was last written; no number for a text that does not tell. */
export function writtenAt(viewJSON: string): number {
  const view = parseJson(viewJSON)
  return isRecord(view) && typeof view.updatedAt === 'number' ? view.updatedAt : Number.NaN
}

/** The inbound gate. A running question is refused, since nothing on this device could ever finish it. */
export function acceptBody(text: string, revision: number): BodyVerdict {
  const view = parseJson(text)
  if (!isRecord(view)) return { ok: false, reason: 'unparseable' }
  const problem = shapeProblem(view, revision)
  if (problem !== null) return { ok: false, reason: problem }
  const status = isRecord(view.run) ? view.run.status : undefined
  if (typeof status !== 'string') return { ok: false, reason: 'missingRunStatus' }
  return status === 'running' ? { ok: false, reason: 'runningNotAccepted' } : { ok: true, view }
}
