/** The user's side of the stream: their words, the files that came with them, and the line that tells their fate. */
import type { ReactNode, RefObject } from 'react'
import type { MaterialView } from '../../../shared/question/materials'
import type { UserMessage } from '../../../shared/question/snapshot'
import type { QuestionView } from '../../../shared/question/view'
import { writtenIn } from '../../../shared/rules/written-in'
import { classNames } from '../../controls/class-names'
import { inOrder } from '../../controls/in-order'
import { type Translate, useLanguage, useTranslation } from '../../texts/i18n'
import { clock } from '../../texts/labels/figures'
import { materialNotes, materialReason } from '../../texts/labels/materials'

type SaidProps = {
  readonly view: QuestionView
  readonly messages: readonly Pick<UserMessage, 'id' | 'text'>[]
  /** The number of the version that takes them in. */
  readonly version: number
  readonly newest: RefObject<HTMLDivElement | null> | false
  readonly children: ReactNode
}

/** The elements stay when a turn begins: by them the browser holds the view where it is. */
export function Said({ view, messages, version, newest, children }: SaidProps) {
  return (
    <div className={classNames('said', newest && 'is-newest')} ref={newest || undefined}>
      {messages.map(({ id, text }) => (
        <Bubble key={id} text={text} />
      ))}
      <MaterialsLine view={view} version={version} />
      {children}
    </div>
  )
}

export function Bubble({ text }: { readonly text: string }) {
  return (
    <p className="bubble" dir="auto" lang={writtenIn(text)}>
      {text}
    </p>
  )
}

/** The materials that one version added. Messages in quick succession share a version, which has the last one's number. */
function MaterialsLine({ view, version }: { readonly view: QuestionView; readonly version: number }) {
  const { t } = useTranslation()
  const earlier = view.versions.findLast(({ snapshot }) => snapshot.questionVersion < version)
  const after = earlier?.snapshot.questionVersion ?? 0
  const added = view.materials?.filter(
    ({ questionVersion }) => questionVersion > after && questionVersion <= version,
  )
  const names = added?.map((material) => materialName(t, view, material)) ?? titlesInCopy(view, version)
  if (names.length === 0) return null
  return (
    <p className="note">
      {t('chat.material.line')}
      {inOrder(names, (name, place) => (
        <>
          {place > 0 && t('chat.dot')}
          {name}
        </>
      ))}
    </p>
  )
}

function materialName(t: Translate, view: QuestionView, material: MaterialView): ReactNode {
  const { status, title: name, reason, bytes } = material
  if (status === 'accepted') return name + materialNotes(t, view, material)
  return (
    <span className="is-warn">
      {t('chat.material.rejectedNamed', { name, reason: materialReason(t, reason, bytes) })}
    </span>
  )
}

/** All that a question from another device tells of its files. */
function titlesInCopy({ versions }: QuestionView, questionVersion: number): string[] {
  const at = versions.findIndex(({ snapshot }) => snapshot.questionVersion === questionVersion)
  const known = new Set(versions[at - 1]?.snapshot.materials.map(({ id }) => id))
  return (versions[at]?.snapshot.materials ?? []).flatMap(({ id, title }) => (known.has(id) ? [] : title))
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
