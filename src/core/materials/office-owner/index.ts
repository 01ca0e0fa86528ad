/**
 * Runs a reader program, the leaf, under a supervising helper that confines it and proves that it has ended.
 * The application does not call this room: only a run with a stop deadline comes here, and none has one.
 */
export { createOfficeProcessOwner } from './owner'
