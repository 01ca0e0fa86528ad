/** One computer of a user: a sync host over a real question store and folder service, with hand-driven time. */
import { randomUUID } from 'node:crypto'
import type { ChatListIndex } from '../../../src/core/chat/store/list-index'
import { ChatQuestionStore } from '../../../src/core/chat/store/question-store'
import { createFolderService } from '../../../src/main/data/folders/folder-service'
import type { IpcPushes } from '../../../src/shared/ipc/pushes'
import type { QuestionView } from '../../../src/shared/question/view'
import type { SyncHostDeps } from '../../../src/sync/host/host-types'
import { storeLibrary } from '../../../src/sync/host/joints/library'
import { foldersChangedPush, windowNotice } from '../../../src/sync/host/joints/window-notice'
import { SyncMetaStore } from '../../../src/sync/host/sidecar/meta-store'
import { SyncHost } from '../../../src/sync/host/sync-host'
import type { HandClock } from '../hand-clock'
import { bareView } from '../questions/question-view'
import type { MemoryCloud } from './memory-cloud'

/** A question as this program saves it. */
export function savedView(more: Partial<QuestionView> = {}): QuestionView {
  const saved = {
    persistFormat: 1,
    eventSeq: 1,
    eventSeqEpoch: '0123456789ab',
    materials: [],
    seatSwitches: [],
  }
  return bareView({ questionId: randomUUID(), ...saved, ...more })
}

export type DeviceSetup = {
  readonly userData: string
  readonly cloud: MemoryCloud
  readonly clock: HandClock
  readonly index?: ChatListIndex
  /** The computer that this start is on, when the test has several. */
  readonly machine?: string
  /** Changes what the host is built with. */
  readonly adjust?: (deps: SyncHostDeps) => Partial<SyncHostDeps>
}

export type SyncDevice = ReturnType<typeof startDevice>

/** Each call is another start over the folder. Cycles run only when asked for, unless `adjust` gives a timer. */
export function startDevice({ userData, cloud, clock, index, machine = 'one', adjust }: DeviceSetup) {
  const store = new ChatQuestionStore(userData, index)
  const folders = createFolderService(store.root, { now: clock.now })
  const meta = new SyncMetaStore(userData, { machine: () => machine })
  const port = cloud.port()
  const logged: { readonly message: string; readonly fields: unknown }[] = []
  const pushed: IpcPushes['chat.updated'][] = []
  const log = (message: string, fields?: unknown) => void logged.push({ message, fields })
  const push = (payload: IpcPushes['chat.updated']) => void pushed.push(payload)

  const deps: SyncHostDeps = {
    meta,
    library: storeLibrary(store),
    folders,
    cloud: port,
    zoneWatch: { portFor: (generation) => port.zonePort(generation), pauseOnLoss: true },
    nowMs: clock.now,
    after: () => () => {},
    log,
    removeQuestion: async (questionId) => store.remove(questionId),
    notify: windowNotice({ get: (questionId) => store.read(questionId), folders, log, push }),
    notifyFolders: foldersChangedPush(push),
  }
  const host = new SyncHost({ ...deps, ...adjust?.(deps) })
  folders.onChanged(() => host.onLocalFolders())

  /** As the chat service does it. Answers the id. */
  function save(view: QuestionView): string {
    store.write(view)
    host.onLocalPersist(view.questionId, view.run.status)
    return view.questionId
  }

  function edit(questionId: string, change: Partial<QuestionView>): void {
    const view = store.read(questionId)
    if (view === null) throw new Error('no such question')
    save({ ...view, ...change })
  }

  /** As the user's delete does it. */
  function remove(questionId: string): void {
    host.onLocalDelete(questionId)
    store.remove(questionId)
    folders.forget(questionId)
  }

  return { userData, host, store, folders, meta, logged, pushed, save, edit, remove }
}
