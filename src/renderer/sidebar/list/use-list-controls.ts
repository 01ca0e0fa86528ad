/** What the user is doing in the list (menu, dialog, selection, drag), and what each intent of a row leads to. */
import { useState } from 'react'
import { useWindowEvent } from '../../state/use-window-event'
import type { FolderResult } from '../folders/folder-client'
import type { ChatFolders } from '../folders/use-chat-folders'
import type { OpenDialog } from './list-dialog'
import type { ListRow } from './list-rows'
import { useDispatch } from './row-intents'
import { useQuestionDrag } from './use-question-drag'
import { useSelection } from './use-selection'

export type ListControls = ReturnType<typeof useListControls>

/**
 * Joins the selection, the drag and the folder actions behind one dispatch. Rows send intents; the
 * state they lead to comes back through the returned keys, dialog and failure.
 */
export function useListControls(
  rows: readonly ListRow[],
  { actions, counts }: ChatFolders,
  onOpen: (questionId: string) => void,
) {
  // The key of the row whose menu is open. As there is just one, opening a menu closes any other.
  const [menuKey, setMenuKey] = useState<string>()
  const [dialog, setDialog] = useState<OpenDialog>()
  /** The last move or fold that was refused. */
  const [failure, setFailure] = useState<FolderResult & { ok: false }>()
  const selection = useSelection(rows)
  const drag = useQuestionDrag()

  useWindowEvent('keydown', ({ key }) => {
    if (key === 'Escape') setMenuKey(undefined)
  })

  // Closes the dialog and takes away an older failure before it waits for the answer. The
  // selection is cleared only on success, so after a refusal the same questions can be moved
  // again.
  async function move(ids: readonly string[], folderId: string | null): Promise<void> {
    setDialog(undefined)
    setFailure(undefined)
    const result = await actions.move(ids, folderId)
    if (result.ok) selection.clear()
    else setFailure(result)
  }

  async function fold(folderId: string, collapsed: boolean): Promise<void> {
    const result = await actions.setCollapsed(folderId, collapsed)
    if (!result.ok) setFailure(result)
  }

  /** A selected row acts for the whole selection. */
  const meantBy = (id: string) => (selection.ids.has(id) ? selection.inOrder() : [id])

  // A menu closes by itself after a choice.
  const dispatch = useDispatch((intent) => {
    switch (intent.t) {
      case 'menu':
        return setMenuKey(intent.id)
      case 'click':
        // A click that selected ends here; a plain one has cleared the selection and opens the
        // question.
        return selection.click(intent.id, intent.event) ? undefined : onOpen(intent.id)
      case 'ask':
        return setDialog({ kind: 'deleteQuestion', item: intent.item })
      case 'move':
        // The ids are fixed when the dialog opens, so a later change of the selection does not
        // alter what it moves.
        return setDialog({ kind: 'move', ids: meantBy(intent.id) })
      case 'unfile':
        // Takes out this one question, even if it is part of a selection.
        return move([intent.id], null)
      case 'toggle':
        return fold(intent.folderId, intent.collapsed)
      case 'rename':
        return setDialog({ kind: 'rename', folderId: intent.folderId, name: intent.name })
      case 'removeFolder': {
        const { folderId, name } = intent
        // A folder without an entry in the counts holds no questions, hence 0.
        return setDialog({ kind: 'deleteFolder', folderId, name, count: counts.get(folderId) ?? 0 })
      }
      case 'dragStart':
        return drag.start(intent.event, meantBy(intent.id))
      case 'over':
        return drag.over(intent.event, intent.key)
      case 'drop': {
        const ids = drag.drop(intent.event)
        // No ids come back from a drag that did not begin in this list, and then nothing is moved.
        return ids.length === 0 ? undefined : move(ids, intent.target)
      }
      case 'dragEnd':
        return drag.end()
      default:
        // Fails the type check when a new kind of intent has no case above.
        return intent satisfies never
    }
  })

  const clearFailure = () => setFailure(undefined)
  return {
    menuKey,
    dropKey: drag.targetKey,
    dialog,
    failure,
    selection,
    dispatch,
    setDialog,
    move,
    clearFailure,
  }
}
