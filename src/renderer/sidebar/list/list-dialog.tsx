/** The one dialog that the list has open, and the operation behind it. A failure leaves it open with its line. */
import { useState } from 'react'
import type { ChatListItem } from '../../../shared/library'
import { invoke } from '../../state/bridge'
import { chatListChanged } from '../../state/chat-list'
import { ipcErrorMessage } from '../../state/ipc-failure'
import { useTranslation } from '../../texts/i18n'
import { DecidingDialog } from '../folders/deciding-dialog'
import type { FolderResult } from '../folders/folder-client'
import { type FolderCopy, folderErrorLine } from '../folders/folder-copy'
import { FolderDeleteConfirm, FolderNameDialog, MovePicker } from '../folders/folder-dialogs'
import type { ChatFolders } from '../folders/use-chat-folders'
import { inDisplayOrder } from './row-model'

/**
 * Each kind carries what its dialog shows, as it was on opening. A reload of the list while the
 * dialog is open therefore changes neither the name nor the question it speaks of.
 */
export type OpenDialog =
  | { readonly kind: 'create' }
  | { readonly kind: 'rename'; readonly folderId: string; readonly name: string }
  | {
      readonly kind: 'deleteFolder'
      readonly folderId: string
      readonly name: string
      readonly count: number
    }
  | { readonly kind: 'move'; readonly ids: readonly string[] }
  | { readonly kind: 'deleteQuestion'; readonly item: ChatListItem }

type ListDialogProps = {
  readonly dialog: OpenDialog
  readonly folders: ChatFolders
  readonly copy: FolderCopy
  /** A change of a folder begins. */
  readonly onFolderChange: () => void
  /**
   * `null` as the folder stands for no folder.
   */
  readonly onMove: (ids: readonly string[], folderId: string | null) => void
  readonly onDeleted: (questionId: string) => void
  readonly onClose: () => void
}

/**
 * The three folder dialogs share one operation, whose state is spread into whichever is drawn. It
 * is set up before the `switch`, since hooks must run in the same order on every render.
 */
export function ListDialog(props: ListDialogProps) {
  const { dialog, folders, copy, onFolderChange, onMove, onDeleted, onClose } = props
  const { state, run } = useOperation(onClose)
  const { create, rename, remove } = folders.actions

  // Turns a folder result into what `run` expects. A success gives `undefined` and closes the
  // dialog; a refusal such as `folder_limit` gives its line, and the dialog stays with it.
  const changeFolder = (change: () => Promise<FolderResult>) =>
    run(async () => {
      // Comes before the change, so that the failure line of an earlier move does not stand beside
      // the new outcome.
      onFolderChange()
      const result = await change()
      return result.ok ? undefined : folderErrorLine(result.code, copy)
    })

  switch (dialog.kind) {
    case 'create':
      return (
        <FolderNameDialog
          {...state}
          mode="create"
          copy={copy}
          onSubmit={(name) => changeFolder(() => create(name))}
        />
      )
    case 'rename':
      return (
        <FolderNameDialog
          {...state}
          mode="rename"
          initial={dialog.name}
          copy={copy}
          onSubmit={(name) => changeFolder(() => rename(dialog.folderId, name))}
        />
      )
    case 'deleteFolder':
      return (
        <FolderDeleteConfirm
          {...state}
          name={dialog.name}
          count={dialog.count}
          copy={copy}
          onConfirm={() => changeFolder(() => remove(dialog.folderId))}
        />
      )
    // The picker gets no operation state: the move is handed to the list's controls, and its
    // failure shows in the bars above the rows.
    case 'move':
      return (
        <MovePicker
          folders={inDisplayOrder(folders.folders)}
          copy={copy}
          onPick={(folderId) => onMove(dialog.ids, folderId)}
          onCancel={onClose}
        />
      )
    case 'deleteQuestion':
      return <QuestionDeleteConfirm item={dialog.item} onDeleted={onDeleted} onClose={onClose} />
  }
}

type QuestionDeleteConfirmProps = Pick<ListDialogProps, 'onDeleted' | 'onClose'> & {
  readonly item: ChatListItem
}

/**
 * Has an operation of its own, because it calls the bridge directly and fails with other lines
 * than the folders do.
 */
function QuestionDeleteConfirm({ item, onDeleted, onClose }: QuestionDeleteConfirmProps) {
  const { t, i18n } = useTranslation(['translation', 'sidebar'])
  const { state, run } = useOperation(onClose)
  const { questionId, title, status } = item

  // Ends in one of three ways. A deletion tells the owner, reloads the list and closes the dialog.
  // An answer that nothing was deleted reloads too, but leaves the failure line. A rejected call
  // gives its message and reloads nothing.
  async function confirmDelete(): Promise<string | undefined> {
    const failedLine = t('sidebar:menu.deleteFailed')
    try {
      const { deleted } = await invoke('chat.delete', { questionId })
      // Runs before the reload, so that the folders and the selection have let go of the question
      // when the new list is asked for.
      if (deleted) onDeleted(questionId)
      // Also when nothing was deleted: the question may have gone already, and its row would stay for ever.
      chatListChanged()
      return deleted ? undefined : failedLine
    } catch (reason) {
      // The rejection ends here as a line of text, because `run` does not catch.
      return ipcErrorMessage(reason, i18n.language, failedLine)
    }
  }

  return (
    <DecidingDialog
      {...state}
      title={t('chat.list.deleteTitle')}
      look="danger"
      confirmLabel={t(state.pending ? 'sidebar:menu.deletePending' : 'sidebar:menu.delete')}
      cancelLabel={t('sidebar:dialog.cancel')}
      onConfirm={() => run(confirmDelete)}
    >
      <p>{t('chat.list.deleteConfirm', { title })}</p>
      {status === 'running' && <p>{t('chat.list.deleteRunning')}</p>}
    </DecidingDialog>
  )
}

/** Runs one operation at a time. An operation answers the line of its failure; without one the dialog closes. */
function useOperation(onClose: () => void) {
  const [progress, setProgress] = useState<{ pending: boolean; error?: string }>({ pending: false })

  // The operation has to resolve even when it fails. A rejection would skip the second
  // `setProgress`, and with `pending` still true the guard would turn away further tries.
  async function run(operation: () => Promise<string | undefined>): Promise<void> {
    if (progress.pending) return
    // The new object has no `error`, so the line of the last failure disappears while the next try
    // runs.
    setProgress({ pending: true })
    const error = await operation()
    setProgress({ pending: false, error })
    // Only `undefined` means success; any string, even an empty one, keeps the dialog open.
    if (error === undefined) onClose()
  }
  return { state: { ...progress, onCancel: onClose }, run }
}
