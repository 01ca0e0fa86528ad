/** The picture library, as a process that lives for one job needs it. */
import { createRequire } from 'node:module'
import { availableParallelism } from 'node:os'
import type library from 'sharp'

/** It loads a third faster this way than as a module, and one photo needs three such processes. */
export const sharp: typeof library = createRequire(import.meta.url)('sharp')

// On Linux it keeps to one thread, to spare the memory of a process that lives long.
sharp.concurrency(Math.min(4, availableParallelism()))
