/** The body of the sidebar: the loaded questions and the folders as one list, with its bars and dialogs. */
import { type ReactNode, type RefObject, useMemo } from 'react'
import { sumOf } from '../../../shared/basics/sum-of'
import { classNames } from '../../controls/class-names'
import { useAppMode } from '../../state/app-mode'
import { useChatList } from '../../state/chat-list'
import { useLanguage, useTranslation } from '../../texts/i18n'
import { folderCopyFor } from '../folders/folder-copy'
import { useChatFolders } from '../folders/use-chat-folders'
import { ListDialog } from './list-dialog'
import { estimatedHeight, type ListRow, takesFocus, useListRows } from './list-rows'
import { FlatHeading, ListFoot, ListHead } from './list-surround'
import { dropHandlers, FolderRow, QuestionRow } from './rows'
import { useListControls } from './use-list-controls'
import { useOlderQuestions } from './use-older-questions'
import { useQuestionRemoval } from './use-question-removal'
import { LoadMoreButton, SidebarVirtualList } from './virtual-list'
import './folder-chat-list.css'

type FolderChatListProps = {
  readonly query: string
  readonly onOpen: (questionId: string) => void
  readonly scrollRef: RefObject<HTMLElement | null>
}

/**
 * Everything drawn derives from `rows`: the virtual list draws them, the controls work on them,
 * and `shown` counts the questions among them. Bars and dialogs get their state from `controls`.
 */
export function FolderChatList({ query, onOpen, scrollRef }: FolderChatListProps) {
  const { t } = useTranslation('sidebar')
  const language = useLanguage()
  const copy = folderCopyFor(language)
  const openId = useAppMode((mode) => mode.chatQuestionId ?? undefined)
  const list = useChatList()
  const folders = useChatFolders()

  // A query of blanks alone counts as no search.
  const needle = query.trim()
  const hasFolders = folders.folders.length > 0
  // A notice groups the list even without folders, as with a file from a newer version. A ready
  // list with neither stays flat.
  const grouped = folders.status === 'ready' && (hasFolders || folders.notice !== null)
  // `grouped` stays true during a search, so that `useListRows` can keep its grouped rows;
  // `structured` is what tells whether they are the ones on screen.
  const structured = grouped && needle === ''
  const rows = useListRows(list, folders, needle, grouped)
  // Headings and the "Load more" row do not count, nor do questions in folded folders, which have
  // no row.
  const shown = useMemo(() => sumOf(rows, (row) => Number(row.kind === 'chat')), [rows])
  // A search comes first here: with folders and a needle, the older pages are fetched for hits and
  // not to fill folders.
  useOlderQuestions(list, folders, needle !== '' ? 'hits' : grouped ? 'folders' : 'all')

  const controls = useListControls(rows, folders, onOpen)
  const { menuKey, dropKey, dialog, selection, dispatch } = controls
  // A removed question must leave the folders and the selection too, or it would still be counted
  // and be sent with the next move. The dialog gets the returned function for deletions made here.
  const onDeleted = useQuestionRemoval(list.items, (questionId) => {
    folders.actions.forget(questionId)
    selection.drop(questionId)
  })

  function renderRow(row: ListRow): ReactNode {
    const shared = { menuOpen: row.key === menuKey, dispatch, copy, t }
    switch (row.kind) {
      // The key of a question's row is its bare id, so it can be compared with the open question,
      // the selection and the dialog. Folders and headings have prefixed keys such as
      // `folder:house`.
      case 'chat':
        return (
          <QuestionRow
            {...shared}
            item={row.item}
            indent={row.indent}
            where={row.where}
            filed={row.filed}
            current={row.key === openId}
            selected={selection.ids.has(row.key)}
            deleting={dialog?.kind === 'deleteQuestion' && dialog.item.questionId === row.key}
            canMove={hasFolders}
            language={language}
          />
        )
      case 'folder':
        return <FolderRow {...shared} row={row} over={row.key === dropKey} />
      // Only the section of unfiled questions takes a drop, with `null` in place of a folder. For
      // the other section `false` is spread, which adds no handlers.
      case 'section':
        return (
          <h2
            className={classNames('list__section', row.key === dropKey && 'is-dropping')}
            {...(row.section === 'unfiled' && dropHandlers(row.key, null, dispatch))}
          >
            {copy[row.section]}
          </h2>
        )
      case 'group':
        return <h3 className="list__group">{copy.groups[row.group]}</h3>
      // Coming into view is enough to load the next page; the button is disabled while one is
      // loading.
      case 'more':
        return <LoadMoreButton label={t('loadMore')} disabled={list.loadingMore} onVisible={list.loadMore} />
    }
  }

  return (
    <div>
      <ListHead folders={folders} controls={controls} copy={copy} />
      {!structured && <FlatHeading shown={shown} />}
      {/* Above the rows, where somebody who misses a question looks. */}
      {list.incomplete && <p className="list-line note">{t('listIncomplete')}</p>}
      <SidebarVirtualList
        items={rows}
        scrollRef={scrollRef}
        estimate={estimatedHeight}
        focusable={takesFocus}
        renderItem={renderRow}
        revealKey={openId}
      />
      <ListFoot list={list} shown={shown} searching={needle !== ''} />
      {dialog !== undefined && (
        <ListDialog
          dialog={dialog}
          folders={folders}
          copy={copy}
          onFolderChange={controls.clearFailure}
          onMove={controls.move}
          onDeleted={onDeleted}
          onClose={() => controls.setDialog(undefined)}
        />
      )}
    </div>
  )
}
