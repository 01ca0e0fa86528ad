/*
 * Runs both removal functions through the same two cases in a scratch folder: a plain removal,
 * tried first while nothing is there, and a link standing in the question's place. Both functions
 * rely on the real-path check in `ownFolder`, so a link resolves to some other path and nothing is
 * removed.
 */
import { existsSync, mkdirSync, readdirSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, it } from 'vitest'
import { scratchFolder } from '../../../../test/support/scratch-folder'
import { removeSeatWorkspaces, removeUnsavedQuestionDirectory } from './question-folders'

const ID = 'a'.repeat(36)
const OTHER = 'b'.repeat(36)

describe.each([
  ['removeSeatWorkspaces', (userData: string) => removeSeatWorkspaces(userData, ID)],
  [
    'removeUnsavedQuestionDirectory',
    (userData: string) =>
      removeUnsavedQuestionDirectory(join(userData, 'chat-seats'), ID, join(userData, 'chat-seats', ID)),
  ],
])('%s', (_, remove) => {
  it("removes the question's own folder, and minds no missing one", () => {
    const userData = scratchFolder()
    remove(userData)
    for (const id of [ID, OTHER]) mkdirSync(join(userData, 'chat-seats', id, 'A'), { recursive: true })

    remove(userData)

    expect(readdirSync(join(userData, 'chat-seats'))).toEqual([OTHER])
  })

  it.each([`elsewhere/${ID}`, `chat-seats/${OTHER}`])('does not follow a link to %s', (target) => {
    const userData = scratchFolder()
    // Each target holds a `kept` folder, so a removal that followed the link would show. The
    // second target is inside `chat-seats` itself and is refused because its last part is not
    // `ID`.
    for (const folder of ['chat-seats', `${target}/kept`])
      mkdirSync(join(userData, folder), { recursive: true })
    symlinkSync(join(userData, target), join(userData, 'chat-seats', ID))

    remove(userData)

    expect(existsSync(join(userData, 'chat-seats', ID, 'kept'))).toBe(true)
  })
})
