/*
 * Renders the whole sidebar list over a bridge with set replies and checks what a user would see:
 * rows, headings, notices, dialogs and the requests that go out. `show` sets the replies first and
 * then renders, because the first reads start with the rendering. Tests that need a special page
 * set it themselves and pass `false`. The later tests hold replies or answer by their input, to
 * follow how further pages are asked for.
 */
import { act, fireEvent, render, screen } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import type { ChatListItem, FolderListView } from '../../../shared/library'
import { useAppMode } from '../../state/app-mode'
import { chatListChanged } from '../../state/chat-list'
import '../../texts/i18n'
import { FolderChatList } from './folder-chat-list'

const main = bridgeUnderTest()

/**
 * The title serves as the id too, so a test can find a row and check a sent id with the same word.
 */
const item = (title: string): ChatListItem => ({
  questionId: title,
  title,
  excerpt: '',
  tier: 'quick',
  web: 'on',
  status: 'committed',
  createdAt: 1,
  updatedAt: 1,
  versionCount: 1,
})
const page = (...titles: string[]) => ({ items: titles.map(item), total: titles.length, indexing: false })
const HOUSE = { id: 'house', name: 'House', sortOrder: 0, collapsed: false }

/**
 * `null` sets no reply for the folders at all, while a partial view is laid over one that holds
 * the house and no assignments.
 */
async function show(folders: Partial<FolderListView> | null = {}, answerList = true) {
  if (answerList) main.answer('chat.listPage', () => page('One', 'Two', 'Three'))
  if (folders !== null) {
    main.answer('chat.folderList', () => ({ degraded: null, folders: [HOUSE], assignments: {}, ...folders }))
  }
  await act(async () => render(<FolderChatList query="" onOpen={() => {}} scrollRef={{ current: null }} />))
}
/**
 * Finds a row by its title attribute, which is the excerpt where there is one, and not by the text
 * drawn.
 */
const row = (name: string) => screen.getByTitle(name)
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name })

test('without readable folders the questions are a flat list', async () => {
  await show(null)
  expect(screen.getByRole('heading').textContent).toBe('Questions 3')
  expect(screen.queryByText('New folder')).toBeNull()
  await userEvent.click(button('Actions for Two'))
  expect(screen.getAllByRole('menuitem').map((each) => each.textContent)).toEqual(['Delete'])
})

test('of two questions with the same title, the one is marked that is being deleted', async () => {
  const twins = ['first', 'second'].map((questionId) => ({ ...item('Pancakes'), questionId }))
  main.answer('chat.listPage', () => ({ ...page(), items: twins, total: 2 }))
  await show({}, false)
  const marked = () => screen.getAllByTitle('Pancakes').map((title) => title.closest('.is-deleting') !== null)
  // The fallback only satisfies the type of an index access. A click on the body would open no
  // menu, and the next line would fail.
  await userEvent.click(screen.getAllByRole('button', { name: 'Actions for Pancakes' })[1] ?? document.body)
  await userEvent.click(screen.getByRole('menuitem', { name: 'Delete' }))
  // The mark follows the question's id; matched by title, both twins would bear it.
  expect(marked()).toEqual([false, true])
  await userEvent.click(button('Cancel'))
  expect(marked()).toEqual([false, false])
})

test('pointing at a question shows more of it than its title, which is cut', async () => {
  const excerpt = 'How do I descale a kettle without vinegar, and how often?'
  main.answer('chat.listPage', () => ({ ...page(), items: [{ ...item('How do I descale…'), excerpt }] }))
  await show({}, false)
  expect(row(excerpt).textContent).toBe('How do I descale…')
})

test('a list that still lacks questions says above its rows that nothing is lost', async () => {
  main.answer('chat.listPage', () => ({ ...page('One'), indexing: true, incomplete: true as const }))
  await show({}, false)
  const line = screen.getByText('Still listing your questions. Nothing is lost.')
  // The bit is set when the row comes after the line in the document.
  expect(line.compareDocumentPosition(row('One')) & Node.DOCUMENT_POSITION_FOLLOWING).toBeTruthy()
})

test('an empty list that still lacks questions does not say that there are none', async () => {
  main.answer('chat.listPage', () => ({ ...page(), indexing: true, incomplete: true as const }))
  await show({}, false)
  screen.getByText('Still listing your questions. Nothing is lost.')
  // The line for an empty list has the role `status`, so its absence shows that nothing claims the
  // list to be empty.
  expect(screen.queryByRole('status')).toBeNull()
})

test.each([
  [['One'], undefined],
  [[], 'No questions yet'],
])('below a folded folder with the questions %j stands: %s', async (titles, told) => {
  main.answer('chat.listPage', () => page(...titles))
  await show({ folders: [{ ...HOUSE, collapsed: true }], assignments: { One: 'house' } }, false)
  // With `One` folded away no row is drawn, but the list is not called empty, since a question is
  // loaded. Only the second case, with no question at all, gets the line.
  expect([screen.queryByTitle('One'), screen.queryByRole('status')?.textContent]).toEqual([null, told])
})

test('a newer folders file is said so, and nothing can be made', async () => {
  await show({ degraded: 'newer' })
  expect(screen.getByRole('status').textContent).toContain('comes from a newer version')
  // The reply still contains the house, but a newer file keeps it from being drawn.
  expect([button('New folder').disabled, screen.queryByTitle('House')]).toEqual([true, null])
})

test('a move that fails says so and keeps the selection, which is sent in the order shown', async () => {
  await show()
  for (const name of ['Three', 'One']) fireEvent.click(row(name), { metaKey: true })
  await userEvent.click(button('Move to…'))
  await userEvent.click(button('House'))
  // `Three` was clicked first, yet `One` is sent first, as the rows stand. No reply is set for the
  // move, which is how it comes to fail.
  expect(main.sent('chat.folderMove')).toEqual([{ questionIds: ['One', 'Three'], folderId: 'house' }])
  expect(screen.getByRole('alert').textContent).toBe("Couldn't save. Please try again.")
  screen.getByText('2 selected')
})

test('a file from the desktop is not taken, even after a drag of ours that never told of its end', async () => {
  await show()
  // No `dragEnd` follows, so the list may still hold `One` as dragged when the file arrives.
  fireEvent.dragStart(row('One'), { dataTransfer: new DataTransfer() })
  const file = { dataTransfer: { types: ['Files'] } }
  // `fireEvent` answers `false` when a handler prevented the default. `true` means that the row
  // did not offer itself as a place to drop.
  expect(fireEvent.dragOver(row('House'), file)).toBe(true)
  await act(async () => fireEvent.drop(row('House'), file))
  expect(main.sent('chat.folderMove')).toEqual([])
})

test('a name is not sent while it is composed or holds a control character; a refusal keeps it', async () => {
  await show()
  main.fail('chat.folderCreate', 'folder_limit')
  await userEvent.click(button('New folder'))
  const field = screen.getByLabelText<HTMLInputElement>('Folder name')
  // Enter during composition confirms the input method's candidate and must not submit the name.
  const enter = (value: string, isComposing = false) => {
    fireEvent.change(field, { target: { value } })
    return act(async () => fireEvent.keyDown(field, { key: 'Enter', isComposing }))
  }
  await enter('fang', true)
  await enter('a\tb')
  await enter('房子')
  // Of three tries only the last is sent: `fang` was still being composed, and `a\tb` holds a tab.
  expect(main.sent('chat.folderCreate')).toEqual([{ name: '房子' }])
  expect([screen.getByRole('alert').textContent, field.value]).toEqual([
    'You can have up to 500 folders.',
    '房子',
  ])
  await userEvent.keyboard('{Escape}')
  expect(screen.queryByRole('alertdialog')).toBeNull()
})

test('when the open question is removed elsewhere, one that still exists opens', async () => {
  useAppMode.getState().openQuestion('Two')
  await show()
  // `One` goes first and the open `Two` after it, which leaves `Three` as the only one to open.
  for (const questionId of ['One', 'Two']) await main.push('chat.updated', { questionId, view: null })
  expect(useAppMode.getState().chatQuestionId).toBe('Three')
})

test('an open folder asks again for a page that a reload overtook, but not for one that failed', async () => {
  const pages = main.hold('chat.listPage')
  const first = { ...page('One'), next: { updatedAt: 1, id: 'One' } }
  // `Old` is filed in the house but is on no loaded page, which gives the open folder a reason to
  // ask for more.
  await show({ assignments: { Old: 'house' } }, false)
  await pages.answer(first)
  // The reload starts while the older page is still on its way, so the reply that comes next
  // belongs to a request that was overtaken.
  act(chatListChanged)
  await pages.answer(page('Old'))
  await pages.answer(first)
  await pages.fail()
  const asksForMore = main.sent('chat.listPage').map((input) => Object.hasOwn(Object(input), 'before'))
  // In order: first page, older page, reload, older page again. The last one fails, and no fifth
  // request follows.
  expect(asksForMore).toEqual([false, true, false, true])
})

test.each([
  ['lease', ['Old lease']],
  ['zebra', []],
])('a search for "%s" looks through the older questions too', async (query, found) => {
  // `Old lease` comes only to a request with `before`, so the search finds it only by going past
  // the first page.
  main.answer('chat.listPage', ({ before }) =>
    before === undefined ? { ...page('New'), next: { updatedAt: 1, id: 'New' } } : page('Old lease'),
  )
  await act(async () =>
    render(<FolderChatList query={query} onOpen={() => {}} scrollRef={{ current: null }} />),
  )
  expect([...document.querySelectorAll('.item__title')].map((each) => each.textContent)).toEqual(found)
  // The line for no hits must appear exactly when nothing was found, so `zebra` gets it once both
  // pages are through.
  expect(screen.queryByText('No questions match') !== null).toBe(found.length === 0)
})
