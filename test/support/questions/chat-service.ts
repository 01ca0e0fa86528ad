/** The chat service over a folder of its own, with scripted seats in the test's process. */
import { existsSync, readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { onTestFinished } from 'vitest'
import { createChatService } from '../../../src/core/chat/service/chat-service'
import type { ChatPush, ChatServiceDeps } from '../../../src/core/chat/service/deps'
import type { ChatListIndex } from '../../../src/core/chat/store/list-index'
import type { SeatFactory } from '../../../src/core/seats/chat-seat'
import { createSeat } from '../../../src/core/seats/seat-factory'
import { createDirectApiFetch } from '../../../src/core/seats/transport/vendor-network'
import type { IpcInputs } from '../../../src/shared/ipc/inputs'
import type { SavedQuestion } from '../../../src/shared/question/view'
import { eventually } from '../eventually'
import { HandClock } from '../hand-clock'
import { scratchFolder } from '../scratch-folder'
import { Script } from '../scripted/seats'
import { storyIn } from '../scripted/story'
import type { StandInVendors } from '../servers/vendors'

/** The application's own seats, asking the stand-in vendors. */
export function seatsAt(
  vendors: StandInVendors,
  more: Partial<Parameters<typeof createSeat>[3]>,
): SeatFactory {
  // `more` is spread last, so a `keyFor` or `fetch` that a test passes replaces the one given
  // here.
  const deps = { keyFor: () => 'a-key-of-the-user', fetch: createDirectApiFetch(vendors), ...more }
  return (slot, provider, workspace, ...rest) => createSeat(slot, provider, workspace, deps, ...rest)
}

/** A user's data folder. Each `open` is another start of the application over it. */
export function library() {
  // Folder, script, clock and settings are made once and shared by each `open`: a second start
  // finds the files and settings that the first one left, and the clock goes on from where it
  // stood.
  const userData = scratchFolder()
  const script = new Script()
  const clock = new HandClock()
  const settings = new Map<string, unknown>()
  const fileOf = (questionId: string) => join(userData, 'chat', questionId, 'question.json')
  // Reads the file anew at each call, so it shows what has been written by now; it throws while
  // there is no such file.
  const onDisk = (questionId: string): SavedQuestion => JSON.parse(readFileSync(fileOf(questionId), 'utf8'))
  // The names in both folders together, without telling which folder a name is from. A folder that
  // does not exist yet counts as empty, since listing it would throw.
  const folders = () =>
    ['chat', 'chat-seats'].flatMap((name) =>
      existsSync(join(userData, name)) ? readdirSync(join(userData, name)) : [],
    )

  // `deps` comes after the defaults, so a test can replace any of them, even the clock. `pushes`
  // and `logged` belong to this one start; a test that replaces `push` or `log` leaves its list
  // empty.
  const open = (deps: Partial<ChatServiceDeps> = {}, index: ChatListIndex | null = null) => {
    const pushes: ChatPush[] = []
    const logged: string[] = []
    const chat = createChatService(
      {
        userData,
        settings,
        language: () => 'en',
        seatFactory: script.factory,
        push: (...push) => void pushes.push(push),
        log: (message) => void logged.push(message),
        autoResume: false,
        now: clock.now,
        after: clock.after,
        ...deps,
      },
      index,
    )
    // The disposal is begun, then the clock is moved, and only then is it awaited. The service
    // takes its time from the hand clock, which the test moves, so awaiting first could leave the
    // disposal waiting for a clock that nobody advances.
    onTestFinished(async () => {
      const disposed = chat.dispose(0)
      clock.advance(0)
      await disposed
    })
    const ask = async (input: Partial<IpcInputs['chat.ask']> = {}) =>
      (await chat.ask({ text: storyIn('en').question, tier: 'quick', ...input })).questionId
    // Throwing makes `eventually` try again, both for a question that `get` does not know and for
    // one that still runs. Any other status counts as over, so a test that needs an answer must
    // look at the view it gets.
    const finished = (questionId: string) =>
      eventually(() => {
        const view = chat.get(questionId)
        if (view === null || view.run.status === 'running') throw new Error('The question is not over')
        return view
      })
    return { chat, pushes, logged, ask, finished }
  }
  return { userData, script, clock, settings, fileOf, onDisk, folders, open }
}
