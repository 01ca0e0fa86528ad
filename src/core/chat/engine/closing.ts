/** What is written on a version when it closes, for the user who reads it later. */
import type { VersionState } from '../../../shared/question/version-state'
import type { SourceRegistry } from '../answer/sources/source-registry'
import { labelLinks } from '../version/label-links'
import { synthesisReviewNotice } from '../version/synthesis-state'
import { note } from '../version/version-state'

/** What a restored question has to do without. */
export type RestoreLosses = { readonly web: boolean; readonly pages: boolean }

export function noteLosses(version: VersionState, losses: RestoreLosses): void {
  if (losses.web) note(version, 'web_off_on_resume')
  if (losses.pages) note(version, 'restart_sources_missing')
}

/** Closes a version that came to no outcome of its own. */
export function closeAs(
  close: NonNullable<VersionState['closedAs']>,
  version: VersionState,
  registry: SourceRegistry,
): void {
  version.closedAs = close
  labelLinks(version, registry)
  noteUnreviewedSynthesis(version)
}

export function noteUnreviewedSynthesis(version: VersionState): void {
  const notice = synthesisReviewNotice(version)
  if (notice !== null) note(version, notice)
}
