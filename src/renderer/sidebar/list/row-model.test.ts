/*
 * Checks the sidebar's rows and its search against one small library of questions and folders. The
 * row tests turn each row into a short text, so that a whole sidebar compares as one line or a
 * short list. The last test pins the time zone, since the day groups depend on local midnights.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { buildSidebarRows, type SidebarRow, searchWithFolders } from './row-model'

afterEach(() => vi.unstubAllEnvs())

/**
 * The title doubles as the id, so assignments and expected rows can name a question by its title.
 */
const question = (title: string, updatedAt = 0, excerpt = '') => ({
  questionId: title,
  title,
  excerpt,
  updatedAt,
})

function line(row: SidebarRow): string {
  if (row.kind === 'folder') return `${row.name} (${row.count})`
  if (row.kind === 'question') return `${'-'.repeat(row.indent)}${row.title}`
  return row.kind === 'group' ? row.group : row.section
}

/**
 * Zoo and apple tax share a sort order, so their names decide; the deleted folder would come first
 * if it were listed. A question called __proto__ has no assignment, though a plain property lookup
 * on the object would find one.
 */
const library = {
  questions: [
    question('old Tax', 1),
    question('new tax', 2),
    question('hidden', 0, 'How is my Tax worked out?'),
    question('__proto__'),
  ],
  folders: [
    { id: 'z', name: 'Zoo', sortOrder: 1 },
    { id: 'a', name: 'apple tax', sortOrder: 1 },
    { id: 'gone', name: 'Gone', sortOrder: 0, deleted: true },
  ],
  assignments: { 'old Tax': { folderId: 'z' }, 'new tax': { folderId: 'gone' }, hidden: { folderId: 'a' } },
}

test('questions stand under their live folder, and a collapsed one only counts them', () => {
  const rows = buildSidebarRows({ ...library, collapsed: { a: true }, now: Date.UTC(2026, 0) })
  expect(rows.map(line).join(', ')).toBe(
    'folders, apple tax (1), Zoo (1), -old Tax, unfiled, earlier, new tax, __proto__',
  )
})

test('the search reads titles and what a title leaves out, in any case, newest first', () => {
  expect(searchWithFolders(library, 'TAX').map(({ title, folderName }) => [title, folderName])).toEqual([
    ['new tax', null],
    ['old Tax', 'Zoo'],
    ['hidden', 'apple tax'],
  ])
})

test.each([
  ['deposit  landlord ', ['The flat']],
  ['flat landlord', ['The flat']],
  ['landlord tenant', []],
])('the search for "%s" wants every word, wherever it stands', (query, titles) => {
  const flat = question('The flat', 0, 'May my landlord keep the deposit?')
  const found = searchWithFolders({ ...library, questions: [...library.questions, flat] }, query)
  expect(found.map(({ title }) => title)).toEqual(titles)
})

test.each([
  ['2026-03-31T12:00:00+02:00', 'today'],
  ['2026-03-30T00:00:00+02:00', 'today'],
  ['2026-03-29T23:59:59.999+02:00', 'yesterday'],
  ['2026-03-29T00:00:00+01:00', 'yesterday'],
  ['2026-03-28T23:59:59.999+01:00', 'last7days'],
  ['2026-03-23T00:00:00+01:00', 'last7days'],
  ['2026-03-22T23:59:59.999+01:00', 'earlier'],
])('on the day after the clocks went forward, %s is %s', (time, group) => {
  // The clocks went forward on 29 March, which had 23 hours here. Taking 24 hours from midnight of
  // the 30th would land on 28 March at 23:00, and the fifth case would wrongly count as yesterday.
  vi.stubEnv('TZ', 'Europe/Berlin')
  const rows = buildSidebarRows({
    questions: [question('q', Date.parse(time))],
    folders: [],
    assignments: {},
    collapsed: {},
    now: Date.parse('2026-03-30T09:00:00+02:00'),
  })
  expect(rows.map(line)).toEqual(['unfiled', group, 'q'])
})
