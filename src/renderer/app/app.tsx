/** The window's frame: the product's name, the sidebar, and beside them the chat room or the settings. */
import { useEffect, useRef, useState } from 'react'
import { PRODUCT_NAME } from '../../shared/product'
import { copySelectionPlainly } from '../controls/behaviour/copy-selection'
import { rescueFocus } from '../controls/behaviour/focus-rescue'
import { isPageLocked } from '../controls/behaviour/page-lock'
import { useParts } from '../later/use-parts'
import { ChatRoom } from '../room/chat-room'
import { createDrafts } from '../room/drafts'
import { Sidebar } from '../sidebar/sidebar'
import { useAppMode } from '../state/app-mode'
import { onPush } from '../state/bridge'
import {
  isSettingsSection,
  OPEN_SETTINGS_EVENT,
  SETTINGS_SECTIONS,
  type SettingsSection,
} from '../state/open-settings'
import { useWindowEvent } from '../state/use-window-event'
import { StartUp } from './start-up'
import './app.css'

/**
 * One value holds both whether the settings are open and at which section, so the two cannot
 * disagree.
 */
type Page = 'room' | SettingsSection

/** Settings that are open already stay at their section. */
function toSettings(page: Page): Page {
  return page === 'room' ? SETTINGS_SECTIONS[0] : page
}

export function App() {
  // The room is what the window starts with.
  const [page, setPage] = useState<Page>('room')
  const parts = useParts()
  // Held here, because the room is gone while the settings are shown.
  const [drafts] = useState(createDrafts)
  const searchRef = useRef<HTMLInputElement>(null)

  // Null stands for a new question. The page is switched as well, because the choice would not be
  // seen while the settings cover the room.
  function openQuestion(questionId: string | null): void {
    setPage('room')
    useAppMode.getState().openQuestion(questionId)
  }

  useEffect(
    () =>
      onPush('appMenu.openSettings', () => {
        // The function is passed as an updater, so it gets the page of that moment although the
        // effect runs only once. While the page is locked, the menu's request is dropped.
        if (!isPageLocked()) setPage(toSettings)
      }),
    [],
  )
  useEffect(rescueFocus, [])
  useEffect(copySelectionPlainly, [])
  // A known section is opened even when the settings already show another. Without one the updater
  // decides: from the room to the first section, otherwise no change.
  useWindowEvent(OPEN_SETTINGS_EVENT, ({ detail }) =>
    setPage(isSettingsSection(detail?.section) ? detail.section : toSettings),
  )
  useWindowEvent('keydown', (event) => {
    if (!event.metaKey && !event.ctrlKey) return
    // Shift or Caps Lock would deliver "N" or "K".
    const key = event.key.toLowerCase()
    if (key !== 'n' && key !== 'k') return
    // Comes before the lock check, so that the browser's own action for the key stays off while
    // the page is locked too.
    event.preventDefault()
    if (isPageLocked()) return
    if (key === 'n') openQuestion(null)
    else searchRef.current?.focus()
  })

  return (
    <div className="app">
      <StartUp />
      <header className="titlebar">{PRODUCT_NAME}</header>
      <Sidebar
        onNew={() => openQuestion(null)}
        onOpen={openQuestion}
        onSettings={() => setPage(toSettings)}
        searchRef={searchRef}
      />
      <main className="content">
        {parts && <parts.FirstRunHost />}
        {page === 'room' ? (
          <ChatRoom drafts={drafts} />
        ) : (
          parts && <parts.SettingsPage section={page} onSection={setPage} />
        )}
      </main>
    </div>
  )
}
