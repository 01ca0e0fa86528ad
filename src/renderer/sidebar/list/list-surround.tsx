/** What stands above and below the rows: the tools, the selection's bar, and the lines that say how things are. */
import { FolderPlus } from 'lucide-react'
import { Button, LinkButton } from '../../controls/button'
import { Icon } from '../../controls/icon'
import { Notice } from '../../controls/notice'
import type { ChatListState } from '../../state/chat-list-store'
import { useTranslation } from '../../texts/i18n'
import { type FolderCopy, folderErrorLine } from '../folders/folder-copy'
import type { ChatFolders } from '../folders/use-chat-folders'
import type { ListControls } from './use-list-controls'

type ListHeadProps = {
  readonly folders: ChatFolders
  readonly controls: ListControls
  readonly copy: FolderCopy
}

/**
 * The tools need folders that are ready, but the bars do not: a selection, a notice or a failure
 * shows whatever the status is.
 */
export function ListHead({ folders: { status, notice }, controls, copy }: ListHeadProps) {
  const { selection, failure, setDialog } = controls
  // Spares the page an empty container when none of the three bars has anything to say.
  const hasBars = selection.ids.size > 0 || notice !== null || failure !== undefined
  // Only `newer` disables the button, so a folder can still be made after a corrupt file. The ids
  // for a move are taken at the click and in the order of the rows, not in that of selecting.
  return (
    <>
      {status === 'ready' && (
        <div className="list-tools">
          <Button
            look="quiet"
            small
            disabled={notice === 'newer'}
            onClick={() => setDialog({ kind: 'create' })}
          >
            <Icon of={FolderPlus} />
            {copy.newFolder}
          </Button>
        </div>
      )}
      {hasBars && (
        <div className="list-bars stack">
          {selection.ids.size > 0 && (
            <div className="list-selection row">
              <span aria-live="polite">{copy.selected(selection.ids.size)}</span>
              <Button
                look="quiet"
                small
                onClick={() => setDialog({ kind: 'move', ids: selection.inOrder() })}
              >
                {copy.moveTo}
              </Button>
              <Button look="quiet" small onClick={selection.clear}>
                {copy.clearSelection}
              </Button>
            </div>
          )}
          {notice !== null && (
            <Notice tone="warn" role="status">
              {notice === 'newer' ? copy.degradedNewer : copy.degradedCorrupt}
            </Notice>
          )}
          {failure !== undefined && <Notice tone="bad">{folderErrorLine(failure.code, copy)}</Notice>}
        </div>
      )}
    </>
  )
}

/** The heading of a list without folders, and of search hits. */
export function FlatHeading({ shown }: { readonly shown: number }) {
  // A count of zero is left out: three questions read "Questions 3", none just "Questions".
  const { t } = useTranslation()
  return (
    <h2 className="list__section">
      {t('chat.list.title')} {shown > 0 && <span className="list__count">{shown}</span>}
    </h2>
  )
}

type ListFootProps = {
  readonly list: ChatListState
  /**
   * Counts the question rows on screen, which can be fewer than `list.items` when folders are
   * folded.
   */
  readonly shown: number
  readonly searching: boolean
}

/**
 * While searching, emptiness is judged by the rows shown, otherwise by the questions loaded. One
 * question in a folded folder thus gives no row and still no line for an empty list.
 */
export function ListFoot({ list, shown, searching }: ListFootProps) {
  const { t } = useTranslation(['translation', 'sidebar'])
  // Folded folders show none of their questions.
  const isEmpty = (searching ? shown : list.items.length) === 0
  // The line about indexing gives way when the list is incomplete, as another line above the rows
  // then tells of it. The line for an empty list waits until a page has loaded without failure. In
  // a search without hits it says that the search goes on while there are more pages or the list
  // is incomplete, and only then that nothing matches. Without a search, an incomplete list is
  // never called empty.
  return (
    <>
      {list.indexing && !list.incomplete && <p className="list-line note">{t('sidebar:summaryPending')}</p>}
      {list.failed && (
        <Notice tone="warn" role="alert">
          {t('chat.list.title')} · {t('chat.material.reason.unreadable')}{' '}
          <LinkButton onClick={list.retry}>{t('chat.failure.retry')}</LinkButton>
        </Notice>
      )}
      {list.loaded && !list.failed && isEmpty && (searching || !list.incomplete) && (
        <p className="list-line note" role="status">
          {searching
            ? t(list.hasMore || list.incomplete ? 'sidebar:search.searching' : 'chat.list.noHits')
            : t('chat.list.empty')}
        </p>
      )}
    </>
  )
}
