/** The smallest whole view, for tests of code that passes views on without reading their versions. */
import { DEEP_BUDGET } from '../../../src/core/chat/runner/budget'
import type { QuestionSeat, QuestionView } from '../../../src/shared/question/view'
import type { SeatSlot } from '../../../src/shared/question/vocabulary'
import type { SeatVendor } from '../../../src/shared/seats/seat-providers'

/**
 * `more` is spread last and only one level deep, so a `run` or `snapshot` in it replaces the whole
 * default object; to change one field of `run`, a caller has to spread the default into it. A
 * `tier` in it changes that one field alone: the snapshot's tier and the budget stay those of a
 * deep question.
 */
export function bareView(more: Partial<QuestionView> = {}): QuestionView {
  return {
    questionId: 'q1',
    title: 'A question',
    createdAt: 1,
    updatedAt: 1,
    language: 'en',
    tier: 'deep',
    web: 'on',
    snapshot: {
      questionVersion: 1,
      question: 'A question',
      additions: [],
      userFacts: [],
      preferences: [],
      materials: [],
      outputScope: { language: 'en', kind: 'answer' },
      tier: 'deep',
      web: 'on',
    },
    seats: { A: seat('A', 'anthropic'), B: seat('B', 'openai') },
    organizer: 'A',
    budget: DEEP_BUDGET,
    run: {
      status: 'committed',
      questionVersion: 1,
      phase: null,
      offers: [],
      startedAt: null,
      endedAt: null,
      firstLanded: null,
      landedAt: {},
      resumable: true,
    },
    versions: [],
    timing: { phases: [], windows: [], identities: [] },
    sources: [],
    failure: null,
    ...more,
  }
}

/**
 * The two seats of a bare view differ only in slot and vendor. Their `identity` is null, so a test
 * that needs one passes its own `seats`.
 */
function seat(slot: SeatSlot, vendor: SeatVendor): QuestionSeat {
  return { slot, provider: { vendor, access: 'api', engine: 'direct', model: 'm' }, identity: null }
}
