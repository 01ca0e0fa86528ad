/** Which generation this device syncs with, and the few ways in which that changes. */
import type { PurgeSnapshot } from '../engine/snapshot'

/** The stored state with the live switch, which is never stored. */
export type PurgeState = PurgeSnapshot & { readonly syncSwitch: boolean }

export function initialPurge(syncSwitch = true): PurgeState {
  return {
    knownEpoch: 0,
    syncEpoch: 0,
    syncState: 'never',
    purgePending: null,
    pausedFor: null,
    awayFromSync: !syncSwitch,
    syncSwitch,
  }
}

/** A device whose switch was off may have missed a purge, so it is asked before it is wiped. */
export function switchChanged(state: PurgeSnapshot, on: boolean): PurgeState {
  return { ...state, syncSwitch: on, awayFromSync: state.awayFromSync || !on }
}

export function settled(state: PurgeState): PurgeState {
  return { ...state, creatingFresh: undefined, syncState: 'active', pausedFor: null, awayFromSync: false }
}

export function settledOn(state: PurgeState, epoch: number): PurgeState {
  return { ...settled(state), knownEpoch: Math.max(state.knownEpoch, epoch), syncEpoch: epoch }
}

/** Keeps the highest generation seen, so that numbering goes on above it. */
export function wipe({ knownEpoch, syncSwitch }: PurgeState): PurgeState {
  return { ...initialPurge(), knownEpoch, syncSwitch }
}

/** The members stand in one order, so that two stored forms can be compared as text. */
export function toSnapshot(state: PurgeState): PurgeSnapshot {
  return {
    knownEpoch: state.knownEpoch,
    syncEpoch: state.syncEpoch,
    syncState: state.syncState,
    purgePending: state.purgePending,
    pausedFor: state.pausedFor,
    awayFromSync: state.awayFromSync,
    ...(state.creatingFresh !== undefined && { creatingFresh: state.creatingFresh }),
    ...(state.remoteNoticeOwed === true && { remoteNoticeOwed: true }),
  }
}
