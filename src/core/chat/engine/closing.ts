/** What is written on a version when it closes, for the user who reads it later. */
import type { VersionState } from '../../../shared/question/version-state'
import type { SourceRegistry } from '../answer/sources/source-registry'
import { labelLinks } from '../version/label-links'
import { synthesisReviewNotice } from '../version/synthesis-state'
import { note } from '../version/version-state'

/** What a restored question has to do without. */
export type RestoreLosses = { readonly web: boolean; readonly pages: boolean }

export function noteLosses(state: VersionState, losses: RestoreLosses): void {
  if (losses.web) note(state, 'web_off_on_resume')
  if (losses.pages) note(state, 'restart_sources_missing')
}

/** Closes a version that came to no outcome of its own. */
export function closeAs(
  close: NonNullable<VersionState['closedAs']>,
  state: VersionState,
  registry: SourceRegistry,
): void {
  state.closedAs = close
  labelLinks(state, registry)
  noteUnreviewedSynthesis(state)
}

export function noteUnreviewedSynthesis(state: VersionState): void {
  const notice = synthesisReviewNotice(state)
  if (notice !== null) note(state, notice)
}
