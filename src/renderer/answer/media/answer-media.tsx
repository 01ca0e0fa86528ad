/** Pictures from the pages that an answer cites. The main process fetches and checks them; the window only draws. */
import { useEffect, useState } from 'react'
import type { AnswerImage } from '../../../shared/question/sources'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { picturePages } from '../../../shared/rules/chat-answer-media'
import { classNames } from '../../controls/class-names'
import { invoke } from '../../state/bridge'
import { useTranslation } from '../../texts/i18n'
import { ChatLink } from '../sources/chat-link'
import './answer-media.css'

export function ChatAnswerMedia({
  view,
  version,
}: {
  readonly view: QuestionView
  readonly version: VersionState
}) {
  const { web, questionVersion } = version.snapshot
  // Each request makes the main process read and check the whole question again.
  if (web !== 'on' || picturePages(view, version).flat().length === 0) return null
  const { questionId } = view
  // The key gives every version a strip of its own, which starts empty and never hears another's late answer.
  return (
    <Strip
      key={`${questionId}/${questionVersion}`}
      {...{ questionId, questionVersion }}
      deep={version.answer?.tier === 'deep'}
    />
  )
}

type StripProps = { readonly questionId: string; readonly questionVersion: number; readonly deep: boolean }

function Strip({ questionId, questionVersion, deep }: StripProps) {
  const { t } = useTranslation()
  const [images, setImages] = useState<readonly AnswerImage[]>([])
  useEffect(() => {
    invoke('chat.answerImages', { questionId, questionVersion }).then(
      (answer) => setImages(answer.images),
      () => {
        // The answer is whole without its pictures, so their absence needs no message.
      },
    )
  }, [questionId, questionVersion])

  if (images.length === 0) return null
  const drop = (broken: AnswerImage) => setImages((shown) => shown.filter(({ key }) => key !== broken.key))
  return (
    <ul className={classNames('chat-media', deep && 'chat-media--deep')} aria-label={t('chat.media.strip')}>
      {images.map((image) => (
        <li key={image.key}>
          <Thumbnail image={image} onBroken={() => drop(image)} />
          {deep && image.title && <p className="chat-media__caption">{image.title}</p>}
        </li>
      ))}
    </ul>
  )
}

function Thumbnail({ image, onBroken }: { readonly image: AnswerImage; readonly onBroken: () => void }) {
  const { t } = useTranslation()
  const { pageUrl, host, dataUrl, width, height } = image
  return (
    <div className="chat-media__frame">
      <ChatLink url={pageUrl} className="chat-media__link" title={t('chat.media.open', { title: host })}>
        <img
          src={dataUrl}
          alt={t('chat.media.alt', { host })}
          width={width || undefined}
          height={height || undefined}
          loading="lazy"
          decoding="async"
          onError={onBroken}
        />
        <span className="chat-media__host truncate">{host}</span>
      </ChatLink>
    </div>
  )
}
