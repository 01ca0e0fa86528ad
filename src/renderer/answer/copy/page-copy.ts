/**
 * A reply that stands alone, as one would send it on: the text as it is read, the addresses of its pages, and in words
 * whatever is unsettled about it, since whoever gets the copy must not take it for surer than it is.
 */
import type { SourceRecord } from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { settlingOf } from '../../../shared/rules/dispute'
import { passageText, pointText } from '../../../shared/rules/summaries'
import { citeText, linkResolver } from '../../selectors/sources/links'
import { unreadUserUrls } from '../../selectors/sources/reading'
import { citedAddress, sourcePageUrl } from '../../selectors/sources/source-addresses'
import { breaksOff } from '../../selectors/version'
import type { Translate } from '../../texts/i18n'
import { fetchStatusText } from '../../texts/labels/sources'
import { opensWithLetter } from '../detail/deep/outline'
import { doubtsOf } from '../model/doubts'
import { putRightLines } from '../model/put-right'
import { replyLine } from '../model/reply-line'
import { supportingPages } from '../model/reply-pages'
import { reservationLines } from '../model/reservations'
import { verdictOf } from '../model/verdict'
import { type MarkdownNode, readMarkdown } from '../prose/markdown'
import { type CopiedText, copiedText } from './copied-text'
import { blocks, bullet } from './lines'

export function pageCopy(t: Translate, view: QuestionView, version: VersionState): CopiedText {
  const [reply, notes] = [replyText(view, version), notesText(t, view, version)]
  // A note has the number of a source already, where a reply has its id: a number there may be part of a code.
  const isCited = (id: string) => reply.includes(`[${id}]`) || notes.includes(citeText(id))
  const text = blocks([reply, notes, addresses(t, view, version, isCited)])
  return copiedText(readMarkdown(text), linkResolver(view))
}

/** In Markdown, without the addresses. */
export function replyWithDoubts(t: Translate, view: QuestionView, version: VersionState): string {
  return blocks([replyText(view, version), notesText(t, view, version)])
}

function notesText(t: Translate, view: QuestionView, version: VersionState): string {
  return blocks([...putRightLines(t, version), ...doubtLines(t, view, version)])
}

/** What has a copy button of its own: a letter in the reply, or all of the reply, which then needs no other button. */
export function copiedInPlace(view: QuestionView, version: VersionState): 'all' | 'letter' | null {
  const blocks = readMarkdown(replyText(view, version))
  const types = blocks.map(({ token }) => token.type)
  const [only = ''] = types
  if (types.length === 1 && ['blockquote_open', 'fence', 'table_open'].includes(only)) return 'all'
  return blocks.some(holdsLetter) ? 'letter' : null
}

function holdsLetter({ token, children }: MarkdownNode): boolean {
  return token.type === 'blockquote_open' || children.some(holdsLetter)
}

/** The reply in Markdown. */
function replyText(view: QuestionView, version: VersionState): string {
  const { answer } = version
  const structure = answer?.tier === 'deep' ? answer.structure : undefined
  const { lead = '', points = [] } = verdictOf(view, version)?.summary ?? {}
  return blocks([
    settlingOf(version) ?? '',
    structure && opensWithLetter(structure) ? '' : lead,
    ...(structure ? structure.insights.map(passageText) : points.map(pointText)),
  ])
}

function doubtLines(t: Translate, view: QuestionView, version: VersionState): string[] {
  const { answer, checked, snapshot } = version
  const line = replyLine(t, view, version)
  const isHalfChecked = answer === null && checked === null && snapshot.tier !== 'single'
  const disagreements = answer?.tier === 'deep' ? (answer.structure?.disagreements ?? []) : []
  return [
    breaksOff(view, version) ? t('chat.stop.brokenOff') : '',
    unreadText(t, view, version),
    ...doubtsOf(t, view, version).map(({ text }) => text),
    ...(answer?.tier === 'deep' ? reservationLines(t, view, version, answer) : []),
    ...disagreements.map(({ question, settledBy }) => t('chat.reply.disagree', { question, settledBy })),
    line.warn || isHalfChecked ? line.makers : '',
    !line.warn && isHalfChecked ? t('chat.answer.title.stopped') : '',
  ]
}

export function unreadText(t: Translate, view: QuestionView, version: VersionState): string {
  const pages = unreadUserUrls(view, version).map(({ url }) => bullet(`<${url}>`))
  return pages.length === 0 ? '' : blocks([t('chat.source.userUrlsUnread'), pages.join('\n')])
}

/** The pages that the text cites, with their numbers, and those that bear the reply out. */
function addresses(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  isCited: (sourceId: string) => boolean,
): string {
  const supporting = supportingPages(view, version)
  return view.sources
    .flatMap(({ record }) => {
      const { sourceId, status } = record
      if (status !== 'fetched') return isCited(sourceId) ? unreadSource(t, record) : []
      const url = sourcePageUrl(record)
      if (url === null) return []
      if (isCited(sourceId)) return `${citeText(sourceId)} <${url}>`
      return supporting.includes(record) ? `<${url}>` : []
    })
    .join('\n')
}

/** A source that was not read, and why. If a remark cites its number, only a seat may have seen the page. */
export function unreadSource(t: Translate, record: SourceRecord): string {
  return `${citeText(record.sourceId)} <${citedAddress(record)}> (${fetchStatusText(t, record)})`
}
