/** Requests of a seat and the marks of a call, for tests that are about something else. */
import { isDeepStrictEqual } from 'node:util'
import type { SeatCallMarks } from '../../../src/core/seats/call/call-marks'
import type { SeatRequest } from '../../../src/core/seats/seat-request'
import type { QuestionSnapshot } from '../../../src/shared/question/snapshot'

/**
 * The two arguments merge at different depths. `snapshot` is laid field by field over the sample
 * snapshot, and then `fields` over the finished request, so a `snapshot` inside `fields` replaces
 * the merged one and the second argument is lost. The question version stands in the request and
 * in its snapshot; a test that changes it sets both to keep them equal.
 */
export function seatRequest(
  fields: Partial<SeatRequest> = {},
  snapshot: Partial<QuestionSnapshot> = {},
): SeatRequest {
  return {
    phase: 'initial',
    slot: 'A',
    questionVersion: 1,
    snapshot: {
      questionVersion: 1,
      question: 'Which is the longest river?',
      additions: [],
      userFacts: [],
      preferences: [],
      materials: [],
      outputScope: { language: 'en', kind: 'answer' },
      tier: 'quick',
      web: 'off',
      ...snapshot,
    },
    instructions: ['Answer the question.'],
    limits: { minClaims: 2, maxClaims: 4, maxIssues: 3 },
    mode: null,
    latestUserMessage: null,
    previousAnswer: null,
    peerAnswer: null,
    checked: null,
    crossChecks: null,
    answers: null,
    synthesis: null,
    review: null,
    sources: [],
    ...fields,
  }
}

type Mark = keyof SeatCallMarks

/** What a seat reported while a call ran, by mark and in order. */
export function recordedMarks() {
  const reports: { readonly mark: Mark; readonly value: unknown }[] = []
  // The checks of the promises from `until` that are still open. Each resolves its own promise and
  // returns true when its report has come.
  let waiting: (() => boolean)[] = []
  // The report has to be stored before the checks run, because they look for their value in
  // `reports`. A check that succeeds is dropped.
  const report = (mark: Mark) => (value?: unknown) => {
    reports.push({ mark, value })
    waiting = waiting.filter((isOver) => !isOver())
  }
  const marks = {
    firstToken: report('firstToken'),
    firstUseful: report('firstUseful'),
    usage: report('usage'),
    // Records `most` when called, before its promise settles, and the promise resolves to nothing.
    openUsage: async (most) => report('openUsage')(most),
    webSearch: report('webSearch'),
    summary: report('summary'),
    draft: report('draft'),
    waiting: report('waiting'),
  } satisfies SeatCallMarks
  const of = (mark: Mark) => reports.filter((each) => each.mark === mark).map((each) => each.value)
  return {
    marks,
    reports,
    of,
    /** Resolves once the mark was reported with that value. */
    until: (mark: Mark, value?: unknown) =>
      new Promise<void>((resolve) => {
        // The comparison is deep, so an equal object is enough. Leaving `value` out waits for a
        // report without a value, not for just any report of that mark.
        const isOver = () => {
          const reported = of(mark).some((each) => isDeepStrictEqual(each, value))
          if (reported) resolve()
          return reported
        }
        // Earlier reports count too, so asking after the event resolves at once. Nothing rejects
        // the promise: a report that never comes leaves the caller waiting.
        if (!isOver()) waiting.push(isOver)
      }),
  }
}
