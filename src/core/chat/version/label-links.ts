/**
 * Labels the web addresses that a model wrote and the host never fetched. Pages keep arriving after an answer
 * was read, so the labels are worked out afresh whenever a version closes.
 */
import type { Diagnostic } from '../../../shared/question/diagnostic'
import type { VersionState } from '../../../shared/question/version-state'
import { SEAT_SLOTS } from '../../../shared/question/vocabulary'
import { answerTexts } from '../answer/first/first-answer'
import type { SourceRegistry } from '../answer/sources/source-registry'
import { displayedTexts, synthesisTexts } from './displayed-texts'

const NOT_FETCHED = 'model_provided_link_not_fetched'

export function labelLinks(
  state: VersionState,
  registry: Pick<SourceRegistry, 'unfetchedLinks' | 'isFetchedUrl'>,
): void {
  for (const slot of SEAT_SLOTS) {
    const answer = state.initial[slot]
    if (answer === undefined) continue
    state.initial[slot] = { ...answer, modelProvidedLinks: registry.unfetchedLinks(answerTexts(answer)) }
  }
  if (state.synthesis !== null) {
    const modelProvidedLinks = registry.unfetchedLinks(synthesisTexts(state.synthesis))
    state.synthesis = { ...state.synthesis, modelProvidedLinks }
  }
  const links = registry.unfetchedLinks(displayedTexts(state))
  if (state.answer !== null) state.answer = { ...state.answer, modelProvidedLinks: links }

  removeDiagnostics(state, ({ code, detail }) => code === NOT_FETCHED && registry.isFetchedUrl(detail))
  const noted = new Set(
    state.diagnostics.filter(({ code }) => code === NOT_FETCHED).map(({ detail }) => detail),
  )
  for (const address of links) {
    if (!noted.has(address)) state.diagnostics.push({ code: NOT_FETCHED, slot: null, detail: address })
  }
}

/** A switched seat's failures are read from a position in the list, which must move with the entries. */
function removeDiagnostics(state: VersionState, isObsolete: (diagnostic: Diagnostic) => boolean): void {
  const starts = state.seatDiagnosticStarts ?? {}
  for (const slot of SEAT_SLOTS) {
    const start = starts[slot]
    if (start !== undefined)
      starts[slot] = start - state.diagnostics.slice(0, start).filter(isObsolete).length
  }
  // In place: work that still runs for a superseded version holds the list and appends to it.
  for (const diagnostic of state.diagnostics.splice(0)) {
    if (!isObsolete(diagnostic)) state.diagnostics.push(diagnostic)
  }
}
