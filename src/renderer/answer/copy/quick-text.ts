/** The body of a quick answer as plain text, in the groups that the screen shows. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import {
  type ContentGroup,
  contentGroups,
  type MarkGroupItem,
  quickGroups,
} from '../../../shared/rules/quick-groups'
import { settledClaims } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { markLabel } from '../../texts/labels/checks'
import { authorName, checkNotes, quoteNotes, rowClaims } from '../bodies/row-notes'
import { answerLayout } from '../detail/layout'
import { standingOf } from '../marks/standing'
import { claimExtras } from '../model/claim-notes'
import { templateSeatName } from '../model/seats'
import { bullet, citeSuffixes, indent, originLines } from './lines'

export function quickText(t: Translate, view: QuestionView, version: VersionState): string {
  return groupsOf(t, view, version)
    .flatMap(({ title, rows }) => [
      ...(title ? [title] : []),
      ...rows.flatMap((row) => rowLines(t, view, version, row)),
    ])
    .join('\n')
}

function groupsOf(t: Translate, view: QuestionView, version: VersionState): ContentGroup[] {
  const { answer } = version
  const settled = settledClaims(version)
  if (answer?.tier === 'quick' && answerLayout(answer) === 'quick_groups')
    return contentGroups(version, answer, settled)
  return quickGroups(version, settled).map(({ mark, owner, settled: became, items }) => ({
    title: became
      ? t(`chat.detail.quick.${became}Group`)
      : markLabel(t, mark, owner === null ? '' : templateSeatName(view, version, owner)),
    rows: items,
  }))
}

function rowLines(t: Translate, view: QuestionView, version: VersionState, row: MarkGroupItem): string[] {
  const { entry, paired } = row
  const claim = version.initial[entry.owner]?.claims.find(({ claimId }) => claimId === entry.claimId)
  const claims = rowClaims(version, row)
  const { peer } = claims
  const notes = [
    authorName(view, version, entry),
    ...quoteNotes(t, version, claims.own, claims.peer),
    ...(claim ? claimExtras(claim) : []),
    ...(peer ? claimExtras(peer.claim) : []),
    ...originLines(t, view, entry.source),
    ...checkNotes(t, view, version, entry),
    ...(paired === null ? [] : [t('chat.tpl.bothProposed')]),
  ]
  const { label } = standingOf(t, view, version, entry, templateSeatName(view, version, entry.owner))
  return [
    bullet(`${entry.text}${t('chat.copy.mark', { mark: label })}${citeSuffixes(entry.evidenceIds)}`),
    ...[...new Set(notes)].map(indent),
  ]
}
