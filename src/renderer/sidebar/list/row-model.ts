/** How the sidebar orders questions: newest first, under their folders or else under their days; and its search. */
import { ownValue } from '../../../shared/basics/own-value'
import type { ChatListItem } from '../../../shared/library'
import { type Assignments, type Folder, type FolderState, filingOf } from '../folders/folder-state'

/**
 * A question without the starred mark counts as not starred.
 */
type Question = Pick<ChatListItem, 'questionId' | 'title' | 'excerpt' | 'updatedAt'> & {
  readonly starred?: boolean
}

type Library = {
  readonly questions: readonly Question[]
  readonly folders: readonly Folder[]
  readonly assignments: Assignments
}

export type DateGroup = 'today' | 'yesterday' | 'last7days' | 'earlier'

/**
 * One flat list, top to bottom: a section, folder or group row heads the question rows after it,
 * and only the indent tells that a question lies in a folder.
 */
export type SidebarRow =
  | { readonly kind: 'section'; readonly section: 'starred' | 'folders' | 'unfiled' }
  | {
      readonly kind: 'folder'
      readonly folderId: string
      readonly name: string
      /** Of the given questions. */
      readonly count: number
      readonly collapsed: boolean
    }
  | { readonly kind: 'group'; readonly group: DateGroup }
  | {
      readonly kind: 'question'
      readonly questionId: string
      readonly title: string
      /**
       * Null when the question is unfiled, and also when its folder is no longer live.
       */
      readonly folderId: string | null
      readonly indent: 0 | 1
    }

type SearchHit = {
  readonly questionId: string
  readonly title: string
  readonly folderName: string | null
}

type RowsInput = Library & {
  readonly collapsed: FolderState['collapsed']
  readonly now: number
  /**
   * Must answer the start of the day that holds the given time; the local calendar day unless
   * given.
   */
  readonly dayStart?: (time: number) => number
}

/**
 * Sorts the questions once, then deals them out to their folders in that order, so every folder
 * and the unfiled rest stay newest first. A starred question stands twice, in the starred section
 * and again in its own place, so a question's id alone does not identify a row.
 */
export function buildSidebarRows(input: RowsInput): SidebarRow[] {
  const { assignments, now, dayStart = localDayStart } = input
  const live = liveFolders(input.folders)
  const questions = newestFirst(input.questions)

  // Each live folder gets a list even if it stays empty, so that it still has a row with a count
  // of 0. The null key collects the unfiled questions, among them those whose folder was deleted.
  const byFolder = new Map<string | null, Question[]>([...live.keys(), null].map((id) => [id, []]))
  for (const each of questions) byFolder.get(folderOf(each.questionId, assignments, live))?.push(each)

  const starred = questions
    .filter((each) => each.starred === true)
    .map((each) => questionRow(each, folderOf(each.questionId, assignments, live), 0))
  const filed = inDisplayOrder(input.folders).flatMap((folder) =>
    folderRows(folder, byFolder.get(folder.id) ?? [], ownValue(input.collapsed, folder.id) === true),
  )
  // The starred and folders headings go away with their rows, but the unfiled one stays even with
  // nothing under it.
  return [
    ...sectionIfAny('starred', starred),
    ...sectionIfAny('folders', filed),
    { kind: 'section', section: 'unfiled' },
    ...dayRows(byFolder.get(null) ?? [], now, dayStart),
  ]
}

/** The questions whose title and beginning hold every word of the query, in any case. Folders are not searched. */
export function searchWithFolders({ questions, folders, assignments }: Library, query: string): SearchHit[] {
  if (query === '') return []
  // Blanks at either end leave an empty word, which every text includes: "flat " becomes "flat"
  // and "", and finds the same as "flat".
  const words = query.toLocaleLowerCase().split(/\s+/)
  const live = liveFolders(folders)
  const found = questions.filter(({ title, excerpt }) => {
    // A title may have been typed, and then says something else than the question.
    const text = `${title}\n${excerpt}`.toLocaleLowerCase()
    return words.every((word) => text.includes(word))
  })
  return newestFirst(found).map(({ questionId, title }) => {
    // A question in a deleted folder is still found, but without a folder name.
    const folderId = filingOf(assignments, questionId)
    return { questionId, title, folderName: folderId === null ? null : (live.get(folderId)?.name ?? null) }
  })
}

/** The live folders, as the sidebar and the move picker list them. */
export function inDisplayOrder(folders: readonly Folder[]): Folder[] {
  // The id settles what sort order and name leave equal, so the result does not hang on the order
  // the folders came in.
  return [...liveFolders(folders).values()].sort(
    (a, b) => a.sortOrder - b.sortOrder || a.name.localeCompare(b.name) || a.id.localeCompare(b.id),
  )
}

/**
 * An assignment may outlive its folder. Whoever places a question must ask here and not read the
 * assignment alone, or the question would belong to a folder that has no row.
 */
export function folderOf(
  questionId: string,
  assignments: Assignments,
  live: ReadonlyMap<string, Folder>,
): string | null {
  const folderId = filingOf(assignments, questionId)
  return folderId !== null && live.has(folderId) ? folderId : null
}

export function questionRow(
  { questionId, title }: Question,
  folderId: string | null,
  indent: 0 | 1,
): SidebarRow {
  return { kind: 'question', questionId, title, folderId, indent }
}

/**
 * Uses the time zone of the machine; setHours answers the changed time in milliseconds.
 */
export function localDayStart(time: number): number {
  return new Date(time).setHours(0, 0, 0, 0)
}

/**
 * The three bounds must run from latest to earliest, and each belongs to its own group. A time in
 * the future counts as today.
 */
export function dateGroup(time: number, today: number, yesterday: number, seventhDay: number): DateGroup {
  if (time >= today) return 'today'
  if (time >= yesterday) return 'yesterday'
  return time >= seventhDay ? 'last7days' : 'earlier'
}

function liveFolders(folders: readonly Folder[]): ReadonlyMap<string, Folder> {
  return new Map(folders.filter(({ deleted }) => deleted !== true).map((folder) => [folder.id, folder]))
}

/**
 * Sorts a copy, since the input is read-only. Questions of equal time keep the order they were
 * given in.
 */
function newestFirst(questions: readonly Question[]): Question[] {
  return [...questions].sort((a, b) => b.updatedAt - a.updatedAt)
}

function sectionIfAny(section: 'starred' | 'folders', rows: readonly SidebarRow[]): SidebarRow[] {
  return rows.length === 0 ? [] : [{ kind: 'section', section }, ...rows]
}

/**
 * The count is taken from all the folder's questions, so collapsing hides the rows but not the
 * number.
 */
function folderRows({ id, name }: Folder, questions: readonly Question[], collapsed: boolean): SidebarRow[] {
  const shown = collapsed ? [] : questions.map((each) => questionRow(each, id, 1))
  return [{ kind: 'folder', folderId: id, name, count: questions.length, collapsed }, ...shown]
}

/**
 * Needs the questions newest first: a heading is added whenever the group changes, so in mixed
 * order the same heading would come up more than once.
 */
function dayRows(
  questions: readonly Question[],
  now: number,
  dayStart: (time: number) => number,
): SidebarRow[] {
  // A day at a time, since a day may have 23 or 25 hours.
  const daysAgo = (days: number): number => dayStart(days === 0 ? now : daysAgo(days - 1) - 1)
  // Each step back goes one millisecond before a day's start and then to the start of the day it
  // lands in. From 30 March at 09:00 that gives midnight of the 30th, of the 29th and, after seven
  // steps, of the 23rd.
  const [today, yesterday, seventhDay] = [daysAgo(0), daysAgo(1), daysAgo(7)]

  const rows: SidebarRow[] = []
  let lastGroup: DateGroup | undefined
  for (const question of questions) {
    const group = dateGroup(question.updatedAt, today, yesterday, seventhDay)
    if (group !== lastGroup) rows.push({ kind: 'group', group })
    lastGroup = group
    rows.push(questionRow(question, null, 0))
  }
  return rows
}
