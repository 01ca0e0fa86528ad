/** Brings a question into memory, new or from its file: its record, its seats and its engine. Starts nothing. */
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import type { SeatSlot } from '../../../../shared/question/vocabulary'
import { CHAT_SEAT_WEB_SEARCH_SETTING_KEY } from '../../../../shared/settings'
import { newSourceFenceNonce, sourceTextForSeat } from '../../../materials/fence/source-fence'
import { readMaterialSnapshot } from '../../../materials/intake/material-files'
import { SearchLedgers } from '../../../seats/call/search-ledger'
import { SearchOriginBindings } from '../../../seats/search-origins'
import { ChatEngine } from '../../engine/chat-engine'
import type { ChatEngineOptions, RestoredQuestion } from '../../engine/engine-options'
import { seatSearchFor, spendCapUsdFrom } from '../question-settings'
import { picturesSentTo } from '../seat-materials'
import type { ServiceCore } from '../service-core'
import { DraftStream } from './draft-stream'
import { recordEvent, recordWaiting } from './events'
import type { LiveQuestion, QuestionFacts, QuestionRecord } from './live-question'
import { closeSeats, makeSeat } from './seats'
import { saveBeforeCall } from './write'

type EngineStart = {
  /**
   * For a question from its file, `restored` is given too; its presence decides below about the
   * web and the pages.
   */
  readonly snapshot: QuestionSnapshot
  readonly organizer: SeatSlot
  readonly restored?: RestoredQuestion
}

/** Answers the installed question. When it throws, the seats made so far are being closed and nothing is installed. */
export function openQuestion(service: ServiceCore, facts: QuestionFacts, start: EngineStart): LiveQuestion {
  const record = newRecord(service, facts, start)
  try {
    // Each seat goes into the record as soon as it is made, so that if the second one throws, the
    // first can still be found and closed. A single-tier question has no seat B, although both
    // slots name a provider.
    record.seats.A = makeSeat(service, record, 'A', record.providers.A)
    if (record.tier !== 'single') record.seats.B = makeSeat(service, record, 'B', record.providers.B)
    const engine = new ChatEngine(start.snapshot, {
      ...engineOptions(service, record, start),
      // `live` gets its value after the constructor has returned, so an event told during
      // construction would throw a ReferenceError. Drafts and waits use `record`, which exists
      // already.
      onEvent: (event) => recordEvent(service, live, event),
      saved: () => saveBeforeCall(service, live),
      onDraft: (draft) => record.drafts.offer(draft),
      onWaiting: (note) => recordWaiting(service, record, note),
    })
    // The engine is added to the record itself, not to a copy. The seats, the callbacks and the
    // service's map thus share one object, and checks that compare it by identity hold for either
    // name.
    const live: LiveQuestion = Object.assign(record, { engine })
    // Asked before the question enters the map, so a refusal leaves nothing installed there.
    service.assertAvailable(live.questionId)
    service.live.set(live.questionId, live)
    return live
  } catch (error) {
    // Marked first, so whatever still holds the record sees it as retired while its seats close.
    // The closing is not awaited, as this function is synchronous and the caller gets the error at
    // once.
    record.disposed = true
    void closeSeats(record)
    throw error
  }
}

function newRecord(
  service: ServiceCore,
  facts: QuestionFacts,
  { snapshot, restored }: EngineStart,
): QuestionRecord {
  const { questionId, tier } = facts
  const searchSetting = service.deps.settings.get(CHAT_SEAT_WEB_SEARCH_SETTING_KEY)
  // For a restored question the present web access, where given, goes before the one in its
  // snapshot. Without a search there are no ledgers either.
  const search = seatSearchFor(restored?.webNow ?? snapshot.web, searchSetting, tier)
  // The facts are copied one level deep: later changes of status, materials or seats reach the
  // record and not the object passed in.
  const record: QuestionRecord = {
    ...facts,
    nonce: newSourceFenceNonce(),
    seats: {},
    search,
    searchLedgers: search === null ? null : new SearchLedgers(search, restored?.timing),
    managedSearch: { questionId, broker: null, bindings: new SearchOriginBindings() },
    drafts: new DraftStream({
      questionId,
      send: (frame) => service.push('chat.stream', frame),
      // Looks at `record` only when a draft is offered or flushed, by which time it is assigned.
      canSend: () => !service.isGone(questionId, record),
      after: service.after,
    }),
    phaseStarts: new Map(),
    running: null,
    operation: null,
    writesWaiting: 0,
    heldEvent: null,
    callSave: null,
    disposed: false,
    persistenceError: false,
    isDiskFull: false,
  }
  return record
}

function engineOptions(
  { deps, now }: ServiceCore,
  record: QuestionRecord,
  { snapshot, organizer, restored }: EngineStart,
): ChatEngineOptions {
  const { questionId, directory, seats, nonce, budget } = record
  // The pages that a stored question once fetched are restored even when the web is off by now.
  const sourcePort = snapshot.web === 'on' || restored !== undefined ? deps.sourcePort : null
  // Options that do not apply are left out, not set to undefined. Without a source port, the
  // source question and the source text function are missing as well.
  return {
    seats,
    budget,
    organizer,
    now,
    fenceNonce: nonce,
    materialText: (id) => readMaterialSnapshot(directory, id),
    // Reads the list from the record at each call, because a replaced seat puts a new list there;
    // one taken out above would go stale. The directory never changes, so it can be taken once.
    picturesSent: (slot) => picturesSentTo(slot, record.materials),
    autoResume: deps.autoResume !== false,
    spendCapUsdFor: spendCapUsdFrom(deps.settings),
    ...(sourcePort && { sourcePort, sourceQuestion: { questionId, directory }, sourceTextForSeat }),
    ...(deps.waitGate && { gate: deps.waitGate }),
    ...(restored && { restored }),
  }
}
