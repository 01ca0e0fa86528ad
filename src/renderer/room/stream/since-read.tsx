/** Below a message that came while the answer before it was a draft: what has become of what was read there. */
import { type MouseEvent, useMemo } from 'react'
import type { VersionState } from '../../../shared/question/version-state'
import { sinceRead } from '../../../shared/rules/dispute/since-read'
import { scrollWithinStream } from '../../answer/detail/stream-scroll'
import { inline } from '../../answer/prose/inline'
import { reducedMotion } from '../../controls/behaviour/reduced-motion'
import { LinkButton } from '../../controls/button'
import { useTranslation } from '../../texts/i18n'

/** The line keeps its place from the start on, so that the answer below it stays where it is read. */
export function SinceRead({ before }: { readonly before: VersionState | undefined }) {
  const { t } = useTranslation()
  const since = useMemo(() => before && sinceRead(before), [before])
  if (before?.readFrom === undefined) return null
  return (
    <p className="since-read" dir="auto" aria-live="polite">
      {since && (
        <LinkButton onClick={showAnswerBefore}>
          <b>{t(`chat.sinceRead.${since.kind}`)}</b> {inline(since.now.join(t('chat.joiner')), false)}&nbsp;›
        </LinkButton>
      )}
    </p>
  )
}

function showAnswerBefore({ currentTarget }: MouseEvent<HTMLElement>): void {
  const answer = currentTarget.closest('.said')?.previousElementSibling
  if (answer) scrollWithinStream(answer, !reducedMotion())
}
