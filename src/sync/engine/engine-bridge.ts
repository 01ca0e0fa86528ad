/** What the engine lets a generation driver do to it. */

export type EngineBridge = {
  /** Whether a cycle is running. */
  busy(): boolean
  /** Empties the queue. */
  discardUnsynced(): void
  /** Forgets the change token and the quarantine table. */
  resetCloudSession(): void
  markAllDirty(): void
  turnOff(): void
  /** Empties the state, the queue and the notes, and resets the cloud session. */
  emptyLocal(): void
  /** Has the host store the engine's snapshot. */
  checkpoint(): Promise<void>
}
