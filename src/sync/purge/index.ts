/**
 * Wiping the cloud copy: each purge begins a new generation in a zone of its own, and every device follows.
 * The application does not call this room: it gives the sync host no `generations`, so no driver is made.
 */
export { GenerationDriver } from './driver'
export type { InitiateOptions, InitiateResult } from './initiator'
export type { GenerationOptions } from './options'
