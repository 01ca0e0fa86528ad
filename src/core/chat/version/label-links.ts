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
  version: VersionState,
  registry: Pick<SourceRegistry, 'unfetchedLinks' | 'isFetchedUrl'>,
): void {
  for (const slot of SEAT_SLOTS) {
    const answer = version.initial[slot]
    if (answer === undefined) continue
    version.initial[slot] = { ...answer, modelProvidedLinks: registry.unfetchedLinks(answerTexts(answer)) }
  }
  if (version.synthesis !== null) {
    const modelProvidedLinks = registry.unfetchedLinks(synthesisTexts(version.synthesis))
    version.synthesis = { ...version.synthesis, modelProvidedLinks }
  }
  const links = registry.unfetchedLinks(displayedTexts(version))
  if (version.answer !== null) version.answer = { ...version.answer, modelProvidedLinks: links }

  removeDiagnostics(version, ({ code, detail }) => code === NOT_FETCHED && registry.isFetchedUrl(detail))
  const noted = new Set(
    version.diagnostics.filter(({ code }) => code === NOT_FETCHED).map(({ detail }) => detail),
  )
  for (const address of links) {
    if (!noted.has(address)) version.diagnostics.push({ code: NOT_FETCHED, slot: null, detail: address })
  }
}

/** A switched seat's failures are read from a position in the list, which must move with the entries. */
function removeDiagnostics(version: VersionState, isObsolete: (diagnostic: Diagnostic) => boolean): void {
  const starts = version.seatDiagnosticStarts ?? {}
  for (const slot of SEAT_SLOTS) {
    const start = starts[slot]
    if (start !== undefined)
      starts[slot] = start - version.diagnostics.slice(0, start).filter(isObsolete).length
  }
  // In place: work that still runs for a superseded version holds the list and appends to it.
  for (const diagnostic of version.diagnostics.splice(0)) {
    if (!isObsolete(diagnostic)) version.diagnostics.push(diagnostic)
  }
}
