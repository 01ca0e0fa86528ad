/** What the user does while the kill comes. Each activity prepares itself, and answers the part that is to be cut. */
import { setTimeout as sleep } from 'node:timers/promises'
import type { QuestionView } from '../../src/shared/question/view'
import type { QuestionTier } from '../../src/shared/question/vocabulary'
import type { Random } from '../support/mangle'
import { sampleFile } from '../support/materials/sample-files'
import { storyIn } from '../support/scripted/story'
import type { Running } from './device'
import type { Ledger } from './ledger'
import { patiently } from './patiently'
import { type Activity, oneOf, shuffled } from './plan'

/**
 * Each activity works in two stages. The outer function brings the application to a starting
 * state, and the function it resolves to sends the requests that the kill interrupts. Requests go
 * through `run.invoke`, and a promise enters the ledger only after its request has resolved, so a
 * cut request leaves nothing that the later checks would demand. Some of the inner functions loop
 * without end and stop only when a request rejects.
 */
export type User = { readonly run: Running; readonly ledger: Ledger; readonly random: Random }

/**
 * Repeated entries are weights for `oneOf`: quick and deep are each drawn two times in five,
 * single one time in five.
 */
const TIERS = ['quick', 'quick', 'deep', 'deep', 'single'] as const
const FILES = ['txt', 'docx', 'doc', 'xlsx', 'pptx', 'odt', 'rtf', 'pdf', 'png', 'zip', 'html']

export const ACTIVITIES: Readonly<Record<Activity, (user: User) => Promise<() => Promise<void>>>> = {
  // Nothing is awaited but the asking itself, so up to four questions can be running at once when
  // the kill comes.
  asking: async (user) => async () => {
    for (let asked = 0; asked < 4; asked += 1) {
      await ask(user)
      await sleep(user.random() * 600)
    }
  },

  async 'adding a message'(user) {
    // The first message goes to a question that was there before the cut part began, the later two
    // to one that has just been asked and may still be running.
    const answered = await someQuestions(user, 1)
    return async () => {
      await addMessage(user, oneOf(answered, user.random))
      const running = await ask(user)
      for (let added = 0; added < 2; added += 1) {
        await sleep(user.random() * 700)
        await addMessage(user, running)
      }
    }
  },

  'reading files': async (user) => async () => {
    // The inner `ask` resolves before the second `someFiles` draws, so question and message each
    // carry their own one to three files.
    for (;;) await addMessage(user, await ask(user, { files: someFiles(user) }), someFiles(user))
  },

  async filing(user) {
    await someQuestions(user, 3)
    return async () => {
      for (let turn = 1; ; turn += 1) {
        await file(user)
        // Deletes after turns 3, 6, 9 and so on, but never the last question, because `file` needs
        // one to move and `oneOf` throws on an empty list.
        if (turn % 3 === 0 && user.ledger.questions.size > 1) await deleteOne(user)
      }
    }
  },

  async syncing(user) {
    await someQuestions(user, 2)
    return async () => {
      await user.run.invoke('sync.setEnabled', { enabled: true })
      await ask(user)
      for (;;) {
        await file(user)
        // A folder and a filing have changed just before, so each sync has something new to carry.
        await user.run.invoke('sync.syncNow', {})
        await sleep(20)
      }
    }
  },

  async clearing(user) {
    const { page, driver } = user.run
    await someQuestions(user, 2)
    await page.keyboard.press('ControlOrMeta+,')
    await page.getByRole('button', { name: 'Clear all data and keys', exact: true }).click()
    await driver.click('Continue')
    // Preparation ends with the last box open, which leaves only the decisive click to the cut
    // part.
    await patiently(async () => {
      if (!(await driver.shows('Clear everything'))) throw new Error('The last box is not shown.')
    })
    // Not waited for, so the clear can meet a question that is still running.
    await ask(user)
    return async () => {
      // Set before the click, since a click that arrived may still reject here. `settleClear`
      // later reads from the profile what really happened.
      user.ledger.clearConfirmed = true
      // The window may be gone before the driver hears that its click arrived.
      await driver.click('Clear everything').catch(() => {})
    }
  },
}

type Asking = { readonly tier?: QuestionTier; readonly files?: readonly string[] }

/**
 * Resolves as soon as the question is accepted, not when it is answered; `finished` waits for
 * that. The numbered text is also what later matches seat calls to this question.
 */
export async function ask({ run, ledger, random }: User, asking: Asking = {}): Promise<string> {
  const { tier = oneOf(TIERS, random), files = [] } = asking
  const text = ledger.newText(storyIn('en').question)
  const answer = await run.invoke('chat.ask', { text, tier, materials: files.map((path) => ({ path })) })
  if ('status' in answer) throw new Error(`The files were refused: ${JSON.stringify(answer.materials)}`)
  ledger.questions.set(answer.questionId, { text, messages: [], files: files.length })
  return answer.questionId
}

/** Waits until the question no longer runs. */
export function finished({ invoke }: Running, questionId: string): Promise<QuestionView> {
  return patiently(async () => {
    const view = await invoke('chat.get', { questionId })
    // A question that is gone counts as not finished, so waiting for a deleted one fails only when
    // the patience runs out.
    if (view === null || view.run.status === 'running')
      throw new Error(`${questionId} does not come to an end`)
    return view
  })
}

/** The promised questions, after asking as many as it takes to have `count`. */
async function someQuestions(user: User, count: number): Promise<readonly string[]> {
  // With 1 question in the ledger and a `count` of 3, two are asked; with 5 the difference is -2
  // and none is.
  const missing = Math.max(0, count - user.ledger.questions.size)
  await Promise.all(Array.from({ length: missing }, async () => await finished(user.run, await ask(user))))
  // Includes the questions of earlier rounds, so there may be more than `count`.
  return [...user.ledger.questions.keys()]
}

function someFiles({ random }: User): readonly string[] {
  // Cutting a shuffled list gives distinct endings, so no file is attached twice in one request.
  const endings = shuffled(FILES, random).slice(0, oneOf([1, 2, 3], random))
  return endings.map((ending) => sampleFile(`lease.${ending}`))
}

async function addMessage({ run, ledger, random }: User, questionId: string, files: readonly string[] = []) {
  const text = ledger.newText('And in a cold winter?')
  const mode = oneOf(['soft', 'hard'] as const, random)
  const materials = files.map((path) => ({ path }))
  const answer = await run.invoke('chat.interject', { questionId, text, mode, materials })
  if ('status' in answer) throw new Error(`The files were refused: ${JSON.stringify(answer.materials)}`)
  const promised = ledger.questions.get(questionId)
  if (promised === undefined) return
  promised.messages.push(text)
  // `losses` compares this total with the stored materials, so it grows only once the files have
  // been accepted.
  promised.files += files.length
}

/** Until a change has resolved either state is right, so the earlier promise is taken back before it is sent. */
async function file({ run, ledger, random }: User): Promise<void> {
  // A fresh name for each call lets the checks tell a rename that was kept from one that was lost.
  const name = ledger.newText('Folder')
  // The eighth folder is still created; from then on an existing one is renamed.
  const isNew = ledger.folders.size < 8
  const folderId = isNew
    ? (await run.invoke('chat.folderCreate', { name })).folder.id
    : oneOf([...ledger.folders.keys()], random)
  if (!isNew) {
    ledger.folders.delete(folderId)
    await run.invoke('chat.folderRename', { folderId, name })
  }
  ledger.folders.set(folderId, name)

  const questionId = oneOf([...ledger.questions.keys()], random)
  // If the move is cut, the question has no entry here and `checkFolders` accepts it in either
  // folder.
  ledger.filings.delete(questionId)
  await run.invoke('chat.folderMove', { questionIds: [questionId], folderId })
  ledger.filings.set(questionId, folderId)
}

async function deleteOne({ run, ledger, random }: User): Promise<void> {
  const questionId = oneOf([...ledger.questions.keys()], random)
  // Between this line and `gone.add` the question is neither promised nor forbidden, so a cut
  // delete may leave it there or not.
  ledger.questions.delete(questionId)
  ledger.filings.delete(questionId)
  await run.invoke('chat.delete', { questionId })
  ledger.gone.add(questionId)
}
