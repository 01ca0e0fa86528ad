/** The rows of questions and folders. A row is drawn again only when it changed. */
import type { TFunction } from 'i18next'
import { Ellipsis } from 'lucide-react'
import { type ComponentProps, type DragEvent, memo, type ReactNode, useState } from 'react'
import type { ChatListItem } from '../../../shared/library'
import type { Language } from '../../../shared/question/vocabulary'
import { writtenIn } from '../../../shared/rules/written-in'
import { IconButton } from '../../controls/button'
import { classNames } from '../../controls/class-names'
import { Chevron } from '../../controls/fold'
import { Menu, MenuItem } from '../../controls/menu'
import { Lamp } from '../../controls/signs'
import type { LampKind } from '../../selectors/stages'
import type { FolderCopy } from '../folders/folder-copy'
import type { FolderListRow } from './list-rows'
import type { Dispatch } from './row-intents'
import './rows.css'

/**
 * The rows are memoized and compare these props by identity, so dispatch, copy and t must stay the
 * same between renders. The open menu comes as a yes or no for this row, not as a key, so opening
 * another row's menu changes the props of just the two rows concerned.
 */
type RowProps = {
  readonly menuOpen: boolean
  readonly dispatch: Dispatch
  readonly copy: FolderCopy
  readonly t: TFunction<'sidebar'>
}

type QuestionRowProps = RowProps & {
  readonly item: ChatListItem
  /** It is the open question. */
  readonly current: boolean
  readonly selected: boolean
  /** The user is being asked whether to delete it. */
  readonly deleting: boolean
  readonly indent: 0 | 1
  /**
   * Text shown before the time; null shows none.
   */
  readonly where: string | null
  readonly filed: boolean
  readonly canMove: boolean
  readonly language: Language
}

/**
 * Holds no state of its own: menu choices, clicks and drags all go out as intents under the
 * question's id.
 */
export const QuestionRow = memo(function QuestionRow(props: QuestionRowProps) {
  const { item, current, selected, deleting, indent, where, filed, canMove, language } = props
  const { menuOpen, dispatch, copy, t } = props
  const { questionId: id, title, excerpt } = item
  // Must be exactly false while closed, since RowWithMenu tells an open menu by comparing with
  // false.
  const menu = menuOpen && (
    <>
      {canMove && <MenuItem onClick={() => dispatch({ t: 'move', id })}>{copy.moveTo}</MenuItem>}
      {filed && <MenuItem onClick={() => dispatch({ t: 'unfile', id })}>{copy.removeFromFolder}</MenuItem>}
      <MenuItem danger onClick={() => dispatch({ t: 'ask', item })}>
        {t('menu.delete')}
      </MenuItem>
    </>
  )
  // The click hands its event on because the modifier keys decide between selecting and opening.
  // The two aria states are left off altogether when they do not apply, instead of being set to
  // false.
  return (
    <RowWithMenu
      rowKey={id}
      menuLabel={t('menu.open', { title })}
      menu={menu}
      dispatch={dispatch}
      className={classNames(
        'item',
        indent === 1 && 'item--indent',
        current && 'is-current',
        selected && 'is-selected',
        deleting && 'is-deleting',
      )}
      draggable
      onDragStart={(event) => dispatch({ t: 'dragStart', event, id })}
      onDragEnd={() => dispatch({ t: 'dragEnd' })}
    >
      <button
        type="button"
        className="item__main"
        aria-current={current || undefined}
        aria-pressed={selected || undefined}
        onClick={(event) => dispatch({ t: 'click', event, id })}
      >
        <Lamp lamp={lampOf(item)} />
        <span className="item__title truncate" title={excerpt || title} dir="auto" lang={writtenIn(title)}>
          {title}
        </span>
        <span className="item__detail">
          {where !== null && <span className="truncate">{where}</span>}
          <time>{timeText(item.updatedAt, language)}</time>
        </span>
      </button>
    </RowWithMenu>
  )
})

/**
 * While over is true, the row is marked as the place where the dragged questions would land.
 */
type FolderRowProps = RowProps & { readonly row: FolderListRow; readonly over: boolean }

/**
 * The key names the row, for its menu and its drop mark, while the folder id names what an intent
 * acts on. A toggle carries the state that is wanted, not a request to flip: a collapsed folder
 * sends false.
 */
export const FolderRow = memo(function FolderRow({ row, over, menuOpen, dispatch, copy, t }: FolderRowProps) {
  const { key, folderId, name, count, collapsed } = row
  const menu = menuOpen && (
    <>
      <MenuItem onClick={() => dispatch({ t: 'rename', folderId, name })}>{copy.rename}</MenuItem>
      <MenuItem danger onClick={() => dispatch({ t: 'removeFolder', folderId, name })}>
        {copy.deleteFolder}
      </MenuItem>
    </>
  )
  return (
    <RowWithMenu
      rowKey={key}
      menuLabel={t('menu.open', { title: name })}
      menu={menu}
      dispatch={dispatch}
      className={classNames('item', 'item--folder', over && 'is-dropping')}
      {...dropHandlers(key, folderId, dispatch)}
    >
      <button
        type="button"
        className="item__main"
        aria-expanded={!collapsed}
        onClick={() => dispatch({ t: 'toggle', folderId, collapsed: !collapsed })}
      >
        <Chevron />
        <span className="truncate" title={name}>
          {name}
        </span>
        <span className="note">{count}</span>
      </button>
    </RowWithMenu>
  )
})

/** What makes a row take dragged questions: into a folder, or with null out of theirs. */
export function dropHandlers(key: string, target: string | null, dispatch: Dispatch) {
  // Entering and moving over share a handler, because a browser allows a drop only where these
  // events are cancelled. Whoever handles the intent has to do that while the event is still being
  // dispatched.
  const onDragOver = (event: DragEvent) => dispatch({ t: 'over', event, key })
  return {
    onDragEnter: onDragOver,
    onDragOver,
    onDrop: (event: DragEvent) => dispatch({ t: 'drop', event, target }),
  }
}

type RowWithMenuProps = ComponentProps<'div'> & {
  readonly rowKey: string
  readonly menuLabel: string
  /** The menu's items; false while it is closed. */
  readonly menu: ReactNode
  readonly dispatch: Dispatch
}

/**
 * The frame shared by both kinds of row. Whether the menu is open is decided by the list, through
 * the menu prop; the row only asks for it, by the button or a right click. The remaining props are
 * spread first, so a role or context menu handler passed in them gives way to the ones set here.
 */
function RowWithMenu({ rowKey, menuLabel, menu, dispatch, className, children, ...rest }: RowWithMenuProps) {
  // State and not a ref, because the menu can be drawn only once its button is known: opening
  // attaches the ref, that sets the anchor, and the render which follows draws the menu.
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const isOpen = menu !== false
  const open = () => dispatch({ t: 'menu', id: rowKey })
  // The intent without an id closes whichever menu is open.
  const close = () => dispatch({ t: 'menu' })
  return (
    <div
      {...rest}
      role="none"
      className={classNames(className, isOpen && 'has-menu')}
      onContextMenu={(event) => {
        // Keeps the browser's own menu from appearing over this one.
        event.preventDefault()
        open()
      }}
    >
      {children}
      <IconButton
        ref={isOpen ? setAnchor : undefined}
        className="item__more"
        icon={Ellipsis}
        label={menuLabel}
        aria-haspopup="menu"
        aria-expanded={isOpen}
        onClick={isOpen ? close : open}
      />
      {isOpen && anchor !== null && (
        <Menu label={menuLabel} anchor={anchor} onClose={close}>
          {menu}
        </Menu>
      )}
    </div>
  )
}

/** Active also stands for a question that waits to be continued. */
function lampOf({ status }: ChatListItem): LampKind {
  // Every status other than committed and failed falls through to active.
  if (status === 'committed') return 'done'
  return status === 'failed' ? 'todo' : 'active'
}

/**
 * There is no year among the parts, so times from different years can read the same.
 */
const TIME_PARTS = Object.freeze({ month: 'numeric', day: 'numeric', hour: '2-digit', minute: '2-digit' })

/** Kept, since making a format costs far more than drawing a row. */
const timeFormats: Partial<Record<Language, Intl.DateTimeFormat>> = {}

/**
 * Answers an empty text for a time beyond the range of Date, such as 8.64e15 + 1 milliseconds.
 */
function timeText(time: number, language: Language): string {
  const date = new Date(time)
  // A format throws on a time that no date can hold, and one odd file must not take the window down.
  if (Number.isNaN(date.getTime())) return ''
  // The first row drawn in a language makes its format, and later rows reuse it.
  timeFormats[language] ??= new Intl.DateTimeFormat(language, TIME_PARTS)
  return timeFormats[language].format(date)
}
