/** The user's side of the stream: their words, the files that came with them, and the line that tells their fate. */
import type { ReactNode } from 'react'
import type { QuestionView } from '../../../shared/question/view'
import { classNames } from '../../controls/class-names'
import { inOrder } from '../../controls/in-order'
import { useLanguage, useTranslation } from '../../texts/i18n'
import { clock } from '../../texts/labels/figures'
import { materialNotes, materialReason } from '../../texts/labels/materials'
import { writtenIn } from '../../texts/written-in'

export function Bubble({ text }: { readonly text: string }) {
  return (
    <p className="bubble" dir="auto" lang={writtenIn(text)}>
      {text}
    </p>
  )
}

/** The materials that one version added. */
export function MaterialsLine({ view, version }: { readonly view: QuestionView; readonly version: number }) {
  const { t } = useTranslation()
  const materials = view.materials?.filter(({ questionVersion }) => questionVersion === version) ?? []
  if (materials.length === 0) return null
  return (
    <p className="note">
      {t('chat.material.line')}
      {inOrder(materials, (material, place) => (
        <>
          {place > 0 && t('chat.dot')}
          {material.status === 'accepted' ? (
            material.title + materialNotes(t, view, material)
          ) : (
            <span className="is-warn">
              {t('chat.material.rejectedNamed', {
                name: material.title,
                reason: materialReason(t, material.reason, material.bytes),
              })}
            </span>
          )}
        </>
      ))}
    </p>
  )
}

type TimedLineProps = { readonly at: number; readonly warn?: boolean; readonly children: ReactNode }

export function TimedLine({ at, warn = false, children }: TimedLineProps) {
  const { t } = useTranslation()
  return (
    <p className={classNames('note', warn && 'is-warn')}>
      <time>{clock(at, useLanguage())}</time>
      {t('chat.dot')}
      {children}
    </p>
  )
}
