/** The window's left column: a new question, the search, the question list, language and settings. */
import { createLucideIcon, Plus, Search, Settings } from 'lucide-react'
import { type FocusEvent, type KeyboardEvent, type Ref, useDeferredValue, useId, useRef } from 'react'
import { isImeKey } from '../controls/behaviour/ime'
import { forgetUndoSteps } from '../controls/behaviour/undo-steps'
import { Button, IconButton } from '../controls/button'
import { FieldError } from '../controls/field'
import { Icon } from '../controls/icon'
import { useListSearch } from '../state/list-search'
import { useTranslation } from '../texts/i18n'
import { shortcutHint } from '../texts/labels/platform'
import { FolderChatList } from './list/folder-chat-list'
import { useLanguageSwitch } from './use-language-switch'
import './sidebar.css'

const HAN_SIGN = '中'

/** Drawn, since a machine whose window is in English may have no Chinese font. */
const HanSign = createLucideIcon('han-sign', [['path', { d: 'M4.5 6.5h15v9h-15zM12 2v20', key: 'han' }]])

type SidebarProps = {
  readonly onNew: () => void
  readonly onOpen: (questionId: string) => void
  readonly onSettings: () => void
  readonly searchRef: Ref<HTMLInputElement>
}

export function Sidebar({ onNew, onOpen, onSettings, searchRef }: SidebarProps) {
  const { t } = useTranslation(['sidebar', 'translation'])
  const query = useListSearch()
  // The typed letter shows first; the search through a large library follows in tasks of its own.
  const searched = useDeferredValue(query)
  const scrollRef = useRef<HTMLDivElement>(null)

  function onSearchKey(event: KeyboardEvent<HTMLInputElement>): void {
    if (event.key !== 'Escape' || isImeKey(event)) return
    event.stopPropagation()
    if (query === '') event.currentTarget.blur()
    else useListSearch.setState('')
  }

  const newQuestion = t('translation:chat.newQuestion')
  const search = t('translation:chat.list.search')
  return (
    <aside className="sidebar" data-focus-home=".item__main, .sidebar__action--new">
      <div className="sidebar__head">
        <button
          type="button"
          className="sidebar__action sidebar__action--new"
          title={newQuestion}
          onClick={onNew}
        >
          <Icon of={Plus} />
          <span className="truncate">{newQuestion}</span>
          <kbd aria-hidden>{shortcutHint(t('shortcut.new'))}</kbd>
        </button>
        <label className="sidebar__action">
          <Icon of={Search} />
          <input
            ref={searchRef}
            aria-label={search}
            placeholder={search}
            spellCheck={false}
            value={query}
            onChange={({ target }) => useListSearch.setState(target.value)}
            onKeyDown={onSearchKey}
            onBlur={onSearchLeft}
          />
          <kbd>{shortcutHint(t('shortcut.search'))}</kbd>
        </label>
      </div>
      <div ref={scrollRef} className="sidebar__scroll">
        <FolderChatList query={searched} onOpen={onOpen} scrollRef={scrollRef} />
      </div>
      <SidebarFoot onSettings={onSettings} />
    </aside>
  )
}

/** An undo that is meant for something else, such as a deleted question, would bring an old search back. */
function onSearchLeft({ currentTarget: field, relatedTarget: next }: FocusEvent<HTMLInputElement>): void {
  // When the whole window loses the focus, the field stays the active one.
  const isWindowLeft = document.activeElement === field
  // The application's menu stands outside the body, and offers to undo what was typed here.
  const isMenuNext = next !== null && !document.body.contains(next)
  if (!isWindowLeft && !isMenuNext) forgetUndoSteps(field)
}

function SidebarFoot({ onSettings }: Pick<SidebarProps, 'onSettings'>) {
  const { t } = useTranslation('sidebar')
  const errorId = useId()
  const { switching, error, switchLanguage } = useLanguageSwitch()
  const other = t('language.short')
  return (
    <div className="sidebar__foot">
      <Button
        look="quiet"
        className="button--icon"
        aria-label={t('language.toggle')}
        aria-describedby={error === '' ? undefined : errorId}
        disabled={switching}
        onClick={switchLanguage}
      >
        {other === HAN_SIGN ? <Icon of={HanSign} /> : other}
      </Button>
      <IconButton icon={Settings} label={t('settings')} onClick={() => onSettings()} />
      {error !== '' && <FieldError id={errorId}>{error}</FieldError>}
    </div>
  )
}
