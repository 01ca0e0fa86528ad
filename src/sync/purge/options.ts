/** What the host hands the engine for a generation driver. */
import type { CloudPort } from '../protocol/cloud-port'

export type ClearRequest = {
  /** A purge begun on this device, one made by another, or the user's answer to a pause. */
  readonly origin: 'settings' | 'remotePurge' | 'choice'
  readonly deleteKeys: boolean
}

export type GenerationOptions = {
  portFor(generation: number): CloudPort
  /** Clears the sync data that the host keeps on disk. */
  clearSyncDataset(request: ClearRequest): Promise<void>
  /** Stops work in flight before a clear. */
  cancelInFlight?(): Promise<void>
  /** The user's answer has turned sync off. */
  onSwitchOff?(): void
  /** The count of local writes. A purge is resumed only while it stands where it stood at the beginning. */
  writeMark?(): number
  boundAccount?(): string | null
}
