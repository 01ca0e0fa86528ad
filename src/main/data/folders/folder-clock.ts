/** The folder file's own clock. Each change gets one of its own, so a change that fails leaves no trace in time. */
import { HybridClock, MAX_MS, Stamp } from '../../../shared/stamps'
import type { FoldersState } from './folders-state'

export class FolderClock {
  readonly #clock: HybridClock
  readonly #now: () => number
  #hasRun: boolean

  /** Stands at the latest stamp of the state, whichever device issued that. */
  constructor(state: FoldersState, now: () => number) {
    const latest = Stamp.decode(latestStampOf(state))
    this.#clock = new HybridClock(state.deviceId, latest ?? Stamp.zero)
    this.#now = now
    this.#hasRun = latest !== null
  }

  /** Absent until a stamp was issued or seen. */
  get position(): string | undefined {
    return this.#hasRun ? this.#clock.last.encode() : undefined
  }

  time(): number {
    const time = this.#now()
    if (!Number.isInteger(time) || time < 0 || time > MAX_MS) throw new Error('folder_clock_invalid')
    return time
  }

  stamp(): string {
    const time = this.time()
    this.#hasRun = true
    try {
      return this.#clock.tick(time).encode()
    } catch (cause) {
      throw new Error('folder_clock_exhausted', { cause })
    }
  }
}

function latestStampOf({ clockStamp = '', folders, assignments }: FoldersState): string {
  let latest = clockStamp
  const observe = (stamp: string) => {
    if (stamp > latest) latest = stamp
  }
  for (const { nameStamp, sortOrderStamp, summaryStamp, deletedStamp } of folders.values()) {
    for (const stamp of [nameStamp, sortOrderStamp, summaryStamp, deletedStamp]) observe(stamp)
  }
  for (const { folderIdStamp } of assignments.values()) observe(folderIdStamp)
  return latest
}
