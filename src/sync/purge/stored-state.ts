/** The one generation state that the driver and the initiator share, saved before either goes on. */
import { type PurgeState, switchChanged, toSnapshot } from './state'

export class StoredState {
  /** Setting it saves nothing. */
  current: PurgeState
  readonly #checkpoint: () => Promise<void>

  constructor(initial: PurgeState, checkpoint: () => Promise<void>) {
    this.current = initial
    this.#checkpoint = checkpoint
  }

  /** After a failed save the new state stays, and the host's next save writes it. */
  async commit(next: PurgeState): Promise<void> {
    const before = this.current
    // The switch may have moved since `next` was decided.
    const { syncSwitch } = before
    const awayFromSync = next.awayFromSync || (!syncSwitch && next.syncState !== 'never')
    this.current = { ...next, syncSwitch, awayFromSync }
    if (storedText(this.current) !== storedText(before)) await this.#checkpoint()
  }

  /** For a state that nothing may act on unless it is on disk: a failed save puts the old one back. */
  async commitOrRevert(next: PurgeState): Promise<void> {
    const before = this.current
    try {
      await this.commit(next)
    } catch (error) {
      const { syncSwitch } = this.current
      this.current = syncSwitch === before.syncSwitch ? before : switchChanged(before, syncSwitch)
      throw error
    }
  }
}

function storedText(state: PurgeState): string {
  return JSON.stringify(toSnapshot(state))
}
