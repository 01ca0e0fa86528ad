/**
 * One copy of the question list: it loads in pages, follows the pushes, and asks again while the main process
 * still builds its index. Loads may overlap; the one that began last wins.
 */
import type { IpcPushes } from '../../shared/ipc/pushes'
import { CHAT_PAGE_SIZE, type ChatListCursor, type ChatListItem, PAGE_MAX_ITEMS } from '../../shared/library'
import type { QuestionView } from '../../shared/question/view'
import { invoke, onPush } from './bridge'

const CHAT_RELOAD_DEBOUNCE_MS = 300
const INDEXING_RETRY_MS = [2000, 4000, 8000, 16_000, 30_000] as const

export type ChatListState = {
  /** Newest first. */
  readonly items: readonly ChatListItem[]
  /** The first load has ended, well or not. */
  readonly loaded: boolean
  /** The last full load failed; the items are those from before. */
  readonly failed: boolean
  readonly hasMore: boolean
  readonly loadingMore: boolean
  readonly indexing: boolean
  /** Questions are still missing, perhaps the newest. */
  readonly incomplete: boolean
  readonly loadMore: (count?: number) => void
  /** Loads again, unless a load is under way. */
  readonly retry: () => void
}

type ListedFields = Pick<ChatListItem, 'title' | 'updatedAt' | 'status' | 'versionCount'>

type Timer = ReturnType<typeof setTimeout>

export class ChatListStore {
  #state: ChatListState = {
    items: [],
    loaded: false,
    failed: false,
    hasMore: false,
    loadingMore: false,
    indexing: false,
    incomplete: false,
    loadMore: (count = CHAT_PAGE_SIZE) => void this.#loadMore(count),
    retry: () => {
      if (this.#loadsInFlight === 0) void this.load()
    },
  }
  #onChange: (() => void) | null = null
  #cursor: ChatListCursor | undefined
  /** Raised by each full load, which outdates every answer asked for before it. */
  #generation = 0
  #loadsInFlight = 0
  /** What was pushed since the newest load began, and may be newer than its first pages. */
  readonly #pushedDuringLoad = new Map<string, ListedFields>()
  #reloadAgain = false
  #retriesTaken = 0
  #retryTimer: Timer | undefined
  #reloadTimer: Timer | undefined

  get state(): ChatListState {
    return this.#state
  }

  /** Loads the list and follows the pushes until the returned function is called. */
  follow(onChange: () => void): () => void {
    this.#onChange = onChange
    const stopListening = onPush('chat.updated', (push) => this.#takePush(push))
    void this.load()
    return () => {
      stopListening()
      this.#onChange = null
      this.#generation += 1
      this.#reloadAgain = false
      clearTimeout(this.#retryTimer)
      clearTimeout(this.#reloadTimer)
      this.#reloadTimer = undefined
    }
  }

  /** Loads at least as many items as are shown, so that a reload does not shorten the list. Never rejects. */
  async load(): Promise<void> {
    this.#generation += 1
    const generation = this.#generation
    this.#loadsInFlight += 1
    this.#pushedDuringLoad.clear()
    const pages = await newestItems(Math.max(CHAT_PAGE_SIZE, this.#state.items.length)).catch(() => null)
    this.#loadsInFlight -= 1

    if (generation !== this.#generation) {
      this.#change({ loaded: true })
    } else if (pages === null) {
      this.#change({ loaded: true, failed: true })
    } else {
      const { items, next, indexing, incomplete = false } = pages
      this.#cursor = next
      this.#change({
        items,
        indexing,
        incomplete,
        hasMore: next !== undefined,
        loaded: true,
        failed: false,
      })
      for (const [questionId, fields] of this.#pushedDuringLoad) this.#patchItem(questionId, fields)
      this.#retryWhileIndexing()
    }

    if (this.#loadsInFlight === 0 && this.#reloadAgain) {
      this.#reloadAgain = false
      this.#requestReload()
    }
  }

  async #loadMore(limit: number): Promise<void> {
    const before = this.#cursor
    if (this.#state.loadingMore || before === undefined) return
    const generation = this.#generation
    this.#change({ loadingMore: true })
    // A failure leaves `hasMore` as it is, so the user can simply ask again.
    const page = await invoke('chat.listPage', { limit, before }).catch(() => null)

    // A load that was already under way may have moved the list's end; this page would then leave a gap.
    if (page === null || generation !== this.#generation || before.id !== this.#cursor?.id) {
      this.#change({ loadingMore: false })
      return
    }
    const held = new Set(this.#state.items.map((item) => item.questionId))
    this.#cursor = page.next
    this.#change({
      items: [...this.#state.items, ...page.items.filter((item) => !held.has(item.questionId))],
      hasMore: page.next !== undefined,
      indexing: page.indexing,
      incomplete: page.incomplete === true,
      loadingMore: false,
    })
  }

  #takePush({ questionId, view }: IpcPushes['chat.updated']): void {
    if (view === null || this.#state.indexing) {
      this.#requestReload()
      return
    }
    const fields = listedFields(view)
    if (this.#loadsInFlight > 0) this.#pushedDuringLoad.set(questionId, fields)
    this.#patchItem(questionId, fields)
  }

  #patchItem(questionId: string, patch: ListedFields): void {
    const { items } = this.#state
    const item = items.find((each) => each.questionId === questionId)
    if (item === undefined) {
      this.#requestReload()
      return
    }
    if (holds(item, patch)) return
    const patched = items.map((each) => (each === item ? { ...item, ...patch } : each))
    this.#change({ items: patched.sort((a, b) => b.updatedAt - a.updatedAt) })
  }

  #requestReload(): void {
    this.#reloadTimer ??= setTimeout(() => {
      this.#reloadTimer = undefined
      if (this.#loadsInFlight > 0) this.#reloadAgain = true
      else void this.load()
    }, CHAT_RELOAD_DEBOUNCE_MS)
  }

  #retryWhileIndexing(): void {
    clearTimeout(this.#retryTimer)
    if (!this.#state.indexing) {
      this.#retriesTaken = 0
      return
    }
    const delay = INDEXING_RETRY_MS[this.#retriesTaken]
    if (delay === undefined) return
    this.#retryTimer = setTimeout(() => {
      this.#retriesTaken += 1
      void this.load()
    }, delay)
  }

  #change(patch: Partial<ChatListState>): void {
    if (holds(this.#state, patch)) return
    this.#state = { ...this.#state, ...patch }
    this.#onChange?.()
  }
}

async function newestItems(count: number) {
  const items: ChatListItem[] = []
  let before: ChatListCursor | undefined
  for (;;) {
    const limit = Math.min(PAGE_MAX_ITEMS, count - items.length)
    const page = await invoke('chat.listPage', before === undefined ? { limit } : { limit, before })
    items.push(...page.items)
    if (page.next === undefined || items.length >= count) return { ...page, items }
    before = page.next
  }
}

function listedFields(view: QuestionView): ListedFields {
  const { title, updatedAt } = view
  return { title, updatedAt, status: view.run.status, versionCount: view.versions.length }
}

/** Whether the patch would change nothing. */
function holds<Fields extends object>(record: Fields, patch: Partial<Fields>): boolean {
  return Object.entries(patch).every(([key, value]) => Reflect.get(record, key) === value)
}
