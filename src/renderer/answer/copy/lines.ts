/** The few forms of a copied line. Bullets and indents are the same in every language. */
import type { CheckedClaim } from '../../../shared/question/checks'
import type { StatementOrigin } from '../../../shared/question/statements'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { citeText, isSourceId, linkResolver, linksAsText } from '../../selectors/sources/links'
import type { Translate } from '../../texts/i18n'
import { sourceSeatName } from '../../texts/labels/seat-names'
import { sourceOriginText } from '../../texts/labels/sources'
import { standingOf } from '../marks/standing'
import { templateSeatName } from '../model/seats'
import { readMarkdown } from '../prose/markdown'
import { copiedText } from './copied-text'

export const bullet = (text: string) => `- ${text}`

/** `place` counts from 0. */
export const numbered = (text: string, place: number) => `${place + 1}. ${text}`

export const indent = (line: string) => `  ${line}`

/** The blocks that are not empty, with a blank line between them. */
export function blocks(texts: readonly string[]): string {
  return texts.filter((text) => text !== '').join('\n\n')
}

/** Each link as its name with the address of its page. */
export function withLinksWritten(t: Translate, view: QuestionView, text: string): string {
  return linksAsText(text, linkResolver(view), (name, url) => t('chat.media.copyLink', { name, url }))
}

/** A model's Markdown without its marks. */
export function plainText(t: Translate, view: QuestionView, text: string): string {
  return copiedText(readMarkdown(withLinksWritten(t, view, text)), linkResolver(view)).plain
}

export function citeSuffixes(ids: readonly string[]): string {
  return ids
    .filter(isSourceId)
    .map((id) => ` ${citeText(id)}`)
    .join('')
}

/** The distinct marks of the claims in parentheses; nothing for no claim. */
export function markSuffix(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  claims: readonly CheckedClaim[],
): string {
  const labels = new Set(
    claims.map(({ claim: { claimId }, mark, owner }) => {
      const name = templateSeatName(view, version, owner)
      return standingOf(t, view, version, { claimId, mark, owner }, name).label
    }),
  )
  return labels.size === 0 ? '' : t('chat.copy.mark', { mark: [...labels].join(t('chat.joiner')) })
}

/** Where an adopted source statement came from; no lines for any other claim. */
export function originLines(t: Translate, view: QuestionView, origin: StatementOrigin | undefined): string[] {
  return origin ? sourceOriginText(t, origin, (slot, identity) => sourceSeatName(view, slot, identity)) : []
}
