/*
 * Runs saved question files through the validator and checks which rule refuses each. `beforeAll`
 * builds one sample per tier and keeps it as JSON text in `files`; `edited` parses a fresh copy
 * and changes a few paths; `verdict` turns the validator's result into a short string that a case
 * can name. A table of cases per tier pins the check word, which also pins the order of the rules
 * when a file breaks two. The tests after it damage whole files at random, try a file with no
 * versions, and read the event sequence.
 */
import { beforeAll, describe, expect, it } from 'vitest'
import { mangledValue, seededRandom } from '../../../../../test/support/mangle'
import { sampleView } from '../../../../../test/support/questions/question-run'
import { QUESTION_TIERS, type QuestionTier } from '../../../../shared/question/vocabulary'
import { degradedView } from '../restore/degraded-view'
import { RestoreRefusal } from './refusal'
import { savedSequence, validateCommonSaved, validateForRecovery } from './saved-question'

/**
 * As an edit, this removes the field: `edited` ends with a JSON round trip, and `JSON.stringify`
 * drops keys whose value is undefined. `null` stays in the file, so the two can lead to different
 * verdicts.
 */
const ABSENT = undefined

/** Values by their paths. "V" stands for the first version, and "ROW" for the first seat call. */
type Edits = Readonly<Record<string, unknown>>

/**
 * Text rather than objects, so that each `edited` call parses its own copy and no edit leaks into
 * the next case. It is empty until `beforeAll` has run, so `edited` may be called inside a test
 * but not while the tests are being collected.
 */
const files = new Map<QuestionTier, string>()

beforeAll(async () => {
  const staging = { pages: true, disagreement: 'in_reply', statement: true, revision: true } as const
  for (const tier of QUESTION_TIERS) {
    // The one added message matters: the quick cases reach into `additions.0` and `versions.1`,
    // and an edit on a path whose parents are lacking would fail in `edited` itself.
    files.set(tier, JSON.stringify(await sampleView({ tier, staging }, ['We also have solar panels.'])))
  }
})

function edited(tier: QuestionTier, edits: Edits): unknown {
  const file = JSON.parse(files.get(tier) ?? '')
  for (const [path, value] of Object.entries(edits)) {
    // `V.initial.C` becomes `versions.0.initial.C`, and a bare `V` becomes `versions.0`, so `{ V:
    // null }` replaces the whole first version. List positions are written as plain keys, which
    // works because `part['0']` reads an array element too.
    const keys = path
      .replace(/^V\b/, 'versions.0')
      .replace(/^ROW\b/, 'timing.phases.0')
      .split('.')
    // Walks to the parent of the last key and assigns there. Only the last key may be new; each
    // earlier one has to exist in the sample.
    keys.slice(0, -1).reduce((part, key) => part[key], file)[keys.at(-1) ?? ''] = value
  }
  // Besides dropping undefined fields, the round trip copies values that the edits share, such as
  // the one `search` object filled in 32 times, just as reading a real file would.
  return JSON.parse(JSON.stringify(file))
}

/** The code word of the refusal, behind its reason unless that is the usual one. */
function verdict(file: unknown, validate = validateCommonSaved): string {
  try {
    validate(file)
    return 'valid'
  } catch (error) {
    // Anything but a refusal is thrown on, so a TypeError inside a rule fails the test instead of
    // passing for a verdict. The test with damaged files depends on this.
    if (!(error instanceof RestoreRefusal)) throw error
    return error.reason === 'state_unreadable' ? `${error.check}` : `${error.reason}: ${error.check}`
  }
}

const material = (id: string) => ({ id, title: 'Notes' })
/**
 * Short in both fields, so a refusal of a list of these can only come from its length: 32 rows
 * pass and 33 do not.
 */
const search = { id: 's', query: 'q' }

/**
 * Where an edit breaks two rules, the expected word is that of the earlier one. `createdAt: -1`
 * beside a bad output kind gives `snapshot_shape`, because the snapshot is judged before the
 * timestamps; `persistFormat: 2` beside an empty `versions` gives `view_collections`, because the
 * format comes last. Bad usage in phase row 0 loses to a bad field in row 1, because the rows' own
 * fields are all judged first. Moving a rule can therefore change these words though it still
 * refuses the same files.
 */
const CASES: Record<QuestionTier, [string, Edits][]> = {
  quick: [
    ['valid', {}],
    [
      'valid',
      { organizer: ABSENT, failure: 7, seatSwitches: 7, unknown: 7, 'V.diagnostics': [7], 'V.initial.C': 7 },
    ],
    [
      'valid',
      {
        'V.crossChecks.A.cappedTargets': ABSENT,
        'V.crossChecks.A.conclusionFindings': ABSENT,
        'versions.1.responses.0.changes': ABSENT,
      },
    ],
    [
      'valid',
      {
        'ROW.usage': [{ type: 'usage', ts: 1, contextDelta: -5 }],
        'ROW.webSearches': Array(32).fill(search),
      },
    ],
    ['snapshot_shape', { 'snapshot.outputScope.kind': 'poem', createdAt: -1 }],
    ['snapshot_material', { 'snapshot.materials': [material('M01')] }],
    ['snapshot_material', { 'snapshot.materials': [material('M1'), material('M1')] }],
    ['snapshot_addition', { 'snapshot.additions.0.id': 'u2' }],
    ['snapshot_additions_count', { 'snapshot.additions': [] }],
    ['view_timestamps', { createdAt: -1 }],
    ['view_timestamps', { createdAt: 2, updatedAt: 1 }],
    ['view_tier_web_language', { language: 'zh' }],
    ['view_run', { 'run.questionVersion': 1 }],
    ['view_collections', { versions: [], persistFormat: 2 }],
    ['view_organizer', { organizer: 'C' }],
    ['seat_pair_invalid: seats_not_record', { seats: [] }],
    ['seat_pair_invalid: seat_provider', { 'seats.B.provider.vendor': 'nobody' }],
    [
      'seat_pair_invalid: seat_same_vendor',
      { 'seats.A.provider.vendor': 'openai', 'seats.B.provider.vendor': 'openai' },
    ],
    ['view_budget', { 'budget.stopAfterMs': 0 }],
    ['view_budget', { 'budget.hardCapMs': 300_001 }],
    ['view_budget', { 'budget.claims': { min: 2, max: 1 } }],
    ['view_budget_fetch_limit', { 'budget.sourcesPerQuestion': 51 }],
    ['version_not_record', { V: null }],
    ['version_snapshot_mismatch', { 'V.snapshot.materials': [material('M1')] }],
    [
      'version_snapshot_mismatch',
      { 'versions.1.snapshot.questionVersion': 1, 'versions.1.snapshot.additions': [] },
    ],
    ['snapshot_latest_mismatch', { 'snapshot.materials': [material('M1')] }],
    ['version_arrays', { 'V.quoteChecks': null }],
    ['version_fields', { 'V.checked': ABSENT }],
    ['version_committed_without_answer', { 'V.answer': null }],
    ['version_initial_answer', { 'V.initial.B.slot': 'A' }],
    ['version_cross_check', { 'V.crossChecks.A.target': 'A' }],
    ['version_response', { 'versions.1.responses.0.respondedToUserMessageId': 'u2' }],
    ['response_change_row', { 'versions.1.responses.0.changes': [{ claimId: 'c', reason: '' }] }],
    ['diagnostic_start_row', { 'V.diagnostics': [], 'V.seatDiagnosticStarts': { B: 1 } }],
    ['summary_stream_slot', { 'V.summaryStreams': { C: { lead: '', points: [] } } }],
    ['claim_shape', { 'V.initial.A.claims.0.kind': 'guess' }],
    ['finding_shape', { 'V.crossChecks.A.findings.0.questionVersion': 2 }],
    ['finding_shape', { 'V.checked.0.finding': ABSENT }],
    [
      'cross_check_source_support',
      {
        'V.crossChecks.A.sourceSupport': [
          { sourceId: 'S1', claimId: 'c', judgement: 'supports', judge: 'B' },
        ],
      },
    ],
    ['valid', { 'V.crossChecks.A.otherwise': 'Rent it.' }],
    ['cross_check_premise', { 'V.crossChecks.A.otherwise': 7 }],
    ['conclusion_check_row', { 'V.conclusionChecks.A.slot': 'B' }],
    ['synthesis_shape', { 'V.synthesis': ABSENT }],
    ['answer_shape', { 'V.answer.tier': 'deep' }],
    ['answer_equivalent_claims', { 'V.answer.equivalentClaims': [['a', 'b', 'c']] }],
    ['answer_quick_item', { 'V.answer.sections.0.items.0.scope': null }],
    ['origin_shape', { 'V.answer.sections.0.items.0.source': null }],
    ['depth_quick_group', { 'V.answer.groups': [{ claimIds: [] }] }],
    ['identity_fallback', { 'V.sourceStatements.0.producer.fallback': ABSENT }],
    ['statement_shape', { questionId: 'another' }],
    ['valid', { 'V.sourceDecisions.0.confirmation': null }],
    ['confirmation_shape', { 'V.sourceDecisions.0.confirmation': ABSENT }],
    ['quote_offset', { 'V.sourceDecisions.0.quotes.0.start': -1 }],
    ['evidence_proposal', { 'V.evidence': { C: { candidateUrls: [], notes: null } } }],
    ['timing_phase_row', { 'ROW.webSearches': Array(33).fill(search) }],
    ['timing_phase_row', { 'ROW.webSearches': [{ id: 's', query: 'q'.repeat(301) }] }],
    ['timing_phase_row', { 'ROW.startedAt': 2, 'ROW.endedAt': 1 }],
    ['timing_phase_row', { 'ROW.usage': 7, 'timing.phases.1.consumedAfterAbortMs': ABSENT }],
    ['usage_field', { 'ROW.usage': [{ type: 'usage', ts: 1, input: -1 }] }],
    ['turn_row', { 'ROW.turns': [{}] }],
    ['timing_window_end', { 'timing.windows.0.endedAt': -1 }],
    ['materials_not_array', { materials: ABSENT }],
    ['format_newer: persist_format_newer', { persistFormat: 2 }],
    ['persist_sequence', { persistFormat: ABSENT, eventSeqEpoch: ABSENT }],
    ['persist_sequence', { eventSeqEpoch: 'abc' }],
  ],
  deep: [
    ['valid', {}],
    ['valid', { 'budget.hardCapMs': 1_800_000, 'V.answer.structure': ABSENT }],
    ['review_row', { 'V.reviews.0.reviewer': null }],
    ['superseded_synthesis_shape', { 'V.supersededSynthesis': [{ reviews: [] }] }],
    ['answer_paragraph_row', { 'V.synthesis.paragraphs.0.claimIds': [1] }],
    ['answer_deep', { 'V.answer.review': 'fine' }],
    ['answer_deep', { 'V.answer.kept': [{ objection: 'a' }] }],
    ['answer_revision', { 'V.synthesis.revision.kept': 'a' }],
    ['valid', { 'V.answer.news': null, 'V.synthesis.news': 'Stop.', 'V.synthesis.revision.news': true }],
    ['answer_deep', { 'V.answer.news': 7 }],
    ['synthesis_shape', { 'V.synthesis.news': 7 }],
    ['depth_rows', { 'V.answer.structure.topThree': ABSENT }],
    ['depth_item', { 'V.synthesis.structure.insights.0.mergeNote': null }],
    ['depth_highlight', { 'V.crossChecks.B.strongestInsight': { text: '', why: '' } }],
    ['depth_lost', { 'V.reviews.0.depthLost': null }],
    ['decision_shape', { 'V.answer.decisionConditions': {} }],
  ],
  single: [
    ['valid', {}],
    ['seat_pair_invalid: seat_provider', { 'seats.B.slot': 'B' }],
    ['seat_pair_invalid: seat_single_copy', { 'seats.B.provider.model': 'another' }],
    ['claim_quote', { 'V.answer.claims.0.quotes': [{ sourceId: 'S1', text: '', kind: 'loose' }] }],
    ['depth_single_analysis', { 'V.answer.analysis': null }],
  ],
}

describe.each(QUESTION_TIERS)('a saved %s question', (tier) => {
  // `%#` adds the index of the case, since many cases share the same expected word.
  it.each(CASES[tier])('is judged %s (%#)', (expected, edits) => {
    expect(verdict(edited(tier, edits))).toBe(expected)
  })

  it('is refused by a rule, never by a crash, and stays readable however it is damaged', () => {
    // A fixed seed repeats the same damage on each run, so a failure here can be reproduced.
    const random = seededRandom(8)
    const file = edited(tier, {})
    for (let round = 0; round < 300; round += 1) {
      const damaged = mangledValue(file, random)
      // A refusal is fine here, because `verdict` returns it as a string. What fails the round is
      // another error from the validator, or any throw from `degradedView`, which has to cope with
      // files the validator refuses.
      expect(() => [verdict(damaged), degradedView(damaged)]).not.toThrow()
    }
  })
})

it('takes a file without versions for recovery only, and only the very first', () => {
  const first = edited('quick', { versions: [], eventSeq: 0 })
  expect([verdict(first, validateForRecovery), verdict(first)]).toEqual(['valid', 'view_collections'])
  // With `eventSeq` at 1 the empty list is refused even for recovery, since only 0 marks the very
  // first file.
  expect(verdict(edited('quick', { versions: [], eventSeq: 1 }), validateForRecovery)).toBe(
    'view_collections',
  )
})

it('reads the event sequence, which an older file lacks', () => {
  // 32 hexadecimal digits, the longest epoch that the rule for the sequence takes.
  const epoch = 'a'.repeat(32)
  expect(savedSequence({ persistFormat: 1, eventSeq: 0, eventSeqEpoch: epoch })).toEqual({ seq: 0, epoch })
  expect(savedSequence({})).toEqual({ seq: null, epoch: null })
})
