/** The sections of the panel: which a question has, and what each head says while its section is closed. */
import type { DeepAnswer } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { isReviewed, leftOpen, organisedAnswer } from '../../../shared/rules/deep-answer'
import { asAnswered } from '../../answer/model/as-answered'
import { heldPoints, isBeingDecided } from '../../answer/model/verdict'
import { listedSources } from '../../selectors/sources/source-items'
import { fetchTone } from '../../selectors/sources/source-tones'
import { versionTimeMs, wasCutByRestart } from '../../selectors/timing'
import { isRunningVersion } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { seconds } from '../../texts/labels/figures'
import { tierName } from '../../texts/labels/progress'
import { usageHead } from '../../texts/labels/usage'

/**
 * Decides which sections a question's panel has and what the head of each one says. The tier and
 * the number of versions pick the sections, and sectionStatus then builds the head text and an
 * optional flag for one name and one version. The disputes head relies on openMatters, which the
 * disputes section and the check summary also read, so their counts agree. Nothing is stored here:
 * each call derives its result from the view and version, and the duration also from the current
 * time.
 */
const SECTIONS = ['summary', 'disputes', 'sources', 'changes', 'usage'] as const
export type SectionName = (typeof SECTIONS)[number]

type SectionStatus = { readonly text: string; readonly flagged?: boolean }

export function sectionsOf(view: QuestionView): readonly SectionName[] {
  return view.tier === 'single' ? singleSections(view) : SECTIONS
}

/**
 * Changes need a second version to exist: one version gives sources and usage, two or more put
 * changes between them.
 */
function singleSections(view: QuestionView): SectionName[] {
  return view.versions.length > 1 ? ['sources', 'changes', 'usage'] : ['sources', 'usage']
}

/**
 * What the seats leave open: the disagreements that the answer itself sets out, and the points on the reply that is read.
 */
export function openMatters(view: QuestionView, version: VersionState) {
  // Of a deep version that stopped before its last check, the text that it has is read.
  const shown = asAnswered(view, version) ?? { view, version }
  // From here the answer, checks and points come from the version that is read, while the tier and
  // the running decision below are taken from the version passed in.
  const { answer, checked } = shown.version
  const organised = withLeftOpen(shown.version)
  const stated = organised?.structure?.disagreements ?? []
  const reservations = organised?.reservations ?? []
  // A reviewed answer contributes no held points; what it leaves open is counted through its
  // disagreements and reservations.
  const held = isReviewed(answer) ? [] : heldPoints(shown.view, shown.version)
  const points = held.filter(({ isOpen }) => isOpen)
  // The three kinds are simply added: one disagreement, two reservations and one open point make
  // 4. Callers subtract from this sum, so a new kind of matter has to be added here too.
  const count = stated.length + reservations.length + points.length
  // Only a deep version can be unwritten; other tiers count as written even with no answer. This
  // matters only after the checks are in and no decision is running, because that case is tested
  // first and wins.
  const isWritten = version.snapshot.tier !== 'deep' || answer !== null
  /** What all this waits for. */
  const pending =
    checked === null || isBeingDecided(view, version) ? 'afterChecks' : isWritten ? null : 'afterSynthesis'
  return { organised, stated, reservations, points, count, pending } as const
}

/** The organised answer, with what it leaves open among its reservations. */
function withLeftOpen(version: VersionState): DeepAnswer | null {
  const organised = organisedAnswer(version.answer)
  const left = leftOpen(version)
  // With nothing left open the organised answer passes through untouched, including null.
  if (organised === null || left.length === 0) return organised
  // Builds a new object, so the answer held in the version is not altered. The reservations are
  // replaced rather than extended, and kept holds the full entries they were taken from.
  return { ...organised, reservations: left.map(({ objection }) => objection), kept: left }
}

/**
 * Every listed source whose status is not fetched counts as failed: five listed with three fetched
 * gives 3 and 2.
 */
export function fetchCounts(view: QuestionView): { readonly fetched: number; readonly failed: number } {
  const sources = listedSources(view)
  const fetched = sources.filter(({ record }) => record.status === 'fetched').length
  return { fetched, failed: sources.length - fetched }
}

export function sectionStatus(
  t: Translate,
  name: SectionName,
  view: QuestionView,
  version: VersionState,
): SectionStatus {
  switch (name) {
    case 'summary':
      return { text: durationText(t, view, version) }
    case 'disputes':
      return disputesStatus(t, view, version)
    case 'sources':
      return {
        text:
          version.snapshot.web === 'on'
            ? t('chat.panel.sourceCount', fetchCounts(view))
            : t('chat.panel.webOff'),
        flagged: listedSources(view).some(({ record }) => fetchTone(record.status) === 'warn'),
      }
    case 'changes':
      // The first version is the question itself, so three versions mean two changes.
      return { text: t('chat.panel.changeCount', { n: view.versions.length - 1 }) }
    case 'usage':
      return { text: usageHead(t, view, version) }
  }
}

/**
 * Finds the version by identity, so it must be an object from view.versions and not a copy. A
 * running version never shows a time; a finished one without a time gets the restart text if it
 * was cut off, else an empty string.
 */
function durationText(t: Translate, view: QuestionView, version: VersionState): string {
  const index = view.versions.indexOf(version)
  if (isRunningVersion(view, version)) return t('chat.summary.inProgress')
  const ms = versionTimeMs(view, index, Date.now())
  if (ms !== null)
    return t('chat.answer.elapsedTier', { s: seconds(ms), tier: tierName(t, version.snapshot.tier) })
  return wasCutByRestart(view, version) ? t('chat.restart.consumptionUnknown') : ''
}

function disputesStatus(t: Translate, view: QuestionView, version: VersionState): SectionStatus {
  const { count, points, pending } = openMatters(view, version)
  // While something is still awaited the head stays blank, because saying "none" could prove false
  // later.
  if (count === 0) return { text: pending === null ? t('chat.panel.none') : '' }
  const unsupported = points.filter(
    (point) => point.kind === 'claim' && point.entry.mark === 'unsupported',
  ).length
  // Whatever is not an unsupported claim falls in here, disagreements and reservations included: a
  // count of 4 with 1 unsupported leaves 3.
  const disputed = count - unsupported
  const text = dotted(t, [
    disputed > 0 && t('chat.panel.count', { n: disputed }),
    unsupported > 0 && t('chat.panel.countUnsupported', { n: unsupported }),
  ])
  return { text, flagged: true }
}
