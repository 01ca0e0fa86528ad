/** The sections of the panel: which a question has, and what each head says while its section is closed. */
import type { StructureDisagreement } from '../../../shared/question/answer/deep-structure'
import type { CheckedClaim } from '../../../shared/question/checks'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { openClaims } from '../../selectors/marks'
import { fetchTone } from '../../selectors/sources/source-tones'
import { versionTimeMs, wasCutByRestart } from '../../selectors/timing'
import { isRunningVersion, openInReply } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { dotted } from '../../texts/labels/dotted'
import { seconds } from '../../texts/labels/figures'
import { tierName } from '../../texts/labels/progress'
import { usageHead } from '../../texts/labels/usage'

const SECTIONS = ['summary', 'disputes', 'sources', 'changes', 'usage'] as const
export type SectionName = (typeof SECTIONS)[number]

type SectionStatus = { readonly text: string; readonly flagged?: boolean }

export function sectionsOf(view: QuestionView): readonly SectionName[] {
  return view.tier === 'single' ? singleSections(view) : SECTIONS
}

function singleSections(view: QuestionView): SectionName[] {
  return view.versions.length > 1 ? ['sources', 'changes', 'usage'] : ['sources', 'usage']
}

/** The claims that the checks left in doubt and nothing has put right since: the disputed, then the unsupported. */
export function claimsInDoubt(version: VersionState): CheckedClaim[] {
  const { disputed, unsupported } = openClaims(version)
  return [...disputed, ...unsupported]
}

/** The disagreements that the answer itself sets out. */
export function statedDisagreements({ answer }: VersionState): readonly StructureDisagreement[] {
  return answer?.tier === 'deep' ? (answer.structure?.disagreements ?? []) : []
}

/** How many points the seats leave open: in the answer itself, in the reply that is read, and among the claims. */
export function openPoints(version: VersionState): number {
  const { areRivals, refused } = openInReply(version)
  const inReply = areRivals ? 1 : refused.length
  return statedDisagreements(version).length + inReply + claimsInDoubt(version).length
}

export function fetchCounts({ sources }: QuestionView): {
  readonly fetched: number
  readonly failed: number
} {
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
      return disputesStatus(t, version)
    case 'sources':
      return {
        text:
          version.snapshot.web === 'on'
            ? t('chat.panel.sourceCount', fetchCounts(view))
            : t('chat.panel.webOff'),
        flagged: view.sources.some(({ record }) => fetchTone(record.status) === 'warn'),
      }
    case 'changes':
      return { text: t('chat.panel.changeCount', { n: view.versions.length - 1 }) }
    case 'usage':
      return { text: usageHead(t, view, version) }
  }
}

function durationText(t: Translate, view: QuestionView, version: VersionState): string {
  const index = view.versions.indexOf(version)
  if (isRunningVersion(view, index)) return t('chat.summary.inProgress')
  const ms = versionTimeMs(view, index, Date.now())
  if (ms !== null)
    return t('chat.answer.elapsedTier', { s: seconds(ms), tier: tierName(t, version.snapshot.tier) })
  return wasCutByRestart(view, version) ? t('chat.restart.consumptionUnknown') : ''
}

/** Empty before both checks are in: then nobody can know. */
function disputesStatus(t: Translate, version: VersionState): SectionStatus {
  const open = openPoints(version)
  if (open === 0) return { text: version.checked === null ? '' : t('chat.panel.none') }
  const unsupported = claimsInDoubt(version).filter(({ mark }) => mark === 'unsupported').length
  const disputed = open - unsupported
  const text = dotted(t, [
    disputed > 0 && t('chat.panel.count', { n: disputed }),
    unsupported > 0 && t('chat.panel.countUnsupported', { n: unsupported }),
  ])
  return { text, flagged: true }
}
