/** The attached files with the state of their reading, and the note about those that were not taken. */
import { FileText } from 'lucide-react'
import { Button } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { Icon } from '../../controls/icon'
import { Notice } from '../../controls/notice'
import { type Translate, useTranslation } from '../../texts/i18n'
import { grouped } from '../../texts/labels/figures'
import { materialReason } from '../../texts/labels/materials'
import type { DropNote, MaterialPreview, MaterialPreviews } from './attachments'
import { fileName } from './screening'

/**
 * The key of `previews` is the file's path. It doubles as the React key of the row and as what
 * `onRemove` is given, so two files with the same name stay apart.
 */
type MaterialListProps = {
  readonly previews: MaterialPreviews
  /** `clicks` counts those that follow each other in one place; by keyboard there are none. */
  readonly onRemove: (path: string, clicks: number) => void
}

export function MaterialList({ previews, onRemove }: MaterialListProps) {
  const { t } = useTranslation()
  if (previews.size === 0) return null
  // The sort below turns this into 0 or 1: a refused `b` against an accepted `a` gives 1 - 0 = 1,
  // which puts `b` first. Two of a kind give 0 and keep their order in `previews`, since the sort
  // is stable.
  const isRefused = (preview: MaterialPreview) => preview.state === 'rejected'
  // In a long list that scrolls, the last ones may be out of sight.
  const refusedFirst = [...previews].sort(([, a], [, b]) => Number(isRefused(b)) - Number(isRefused(a)))
  return (
    <ul className="composer__materials" aria-label={t('chat.composer.materials')}>
      {refusedFirst.map(([path, preview]) => (
        <li key={path} className={classNames('material', isRefused(preview) && 'is-warn')}>
          <Icon of={FileText} />
          <code className="truncate" title={path}>
            {fileName(path)}
          </code>
          <MaterialState preview={preview} />
          <Button
            look="quiet"
            small
            aria-label={t('chat.composer.removeMaterial', { name: fileName(path) })}
            onClick={({ detail }) => onRemove(path, detail)}
          >
            {t('chat.composer.remove')}
          </Button>
        </li>
      ))}
    </ul>
  )
}

/**
 * The span is drawn even when its text is empty. A live region announces changes to its content,
 * so it has to stay in place while the file goes from being read to its result.
 */
export function MaterialState({ preview }: { readonly preview: MaterialPreview }) {
  const text = stateText(useTranslation().t, preview)
  return (
    <span className="material__state" title={text} aria-live="polite">
      {text}
    </span>
  )
}

/**
 * The order of the checks matters to the types as well: `reason` and `bytes` are read only once
 * the state is known to be `rejected`, and the counts only after both other states are ruled out.
 */
function stateText(t: Translate, preview: MaterialPreview): string {
  if (preview.state === 'reading') return t('chat.material.reading')
  if (preview.state === 'rejected') {
    return t('chat.material.rejected', { reason: materialReason(t, preview.reason, preview.bytes) })
  }
  const { chars, image, partial } = preview
  // A missing count is not the same as 0. Without a count nothing is claimed about the file; with
  // 0 the user is told that no text was found.
  if (chars === undefined) return ''
  const noText = image ? t('chat.material.imageNoText') : t('chat.material.picturesNoText')
  const found = chars === 0 ? noText : t('chat.material.readChars', { chars: grouped(chars) })
  // Nothing is put between the two parts, so any space has to come from the translated tag. With
  // `chars` 0, no `image` and `partial` set, the result is the `picturesNoText` text followed
  // directly by that tag.
  return found + (partial ? t('chat.material.partialTag') : '')
}

export function DropNotice({ note }: { readonly note: DropNote }) {
  const { t } = useTranslation()
  return (
    <Notice tone="warn" role="status" className="composer__drop-note">
      {dropNoteText(t, note)}
    </Notice>
  )
}

/**
 * The mere presence of the key `notFile` decides, whatever its value. Only a note without it has
 * the list `rejected`.
 */
function dropNoteText(t: Translate, note: DropNote): string {
  if ('notFile' in note) return t('chat.material.dropNotFile')
  const files = note.rejected
    .map(({ name, reason, bytes }) =>
      t('chat.material.rejectedNamed', { name, reason: materialReason(t, reason, bytes) }),
    )
    .join(t('chat.dot'))
  return note.notSent ? `${t('chat.material.notSent')} ${files}` : files
}
