/** The kinds of thing that can be attached, and how large one may be. */
import { z } from 'zod'

export const attachmentKindSchema = z.enum(['image', 'file', 'folder'])

export const ATTACHMENT_BYTE_LIMITS = Object.freeze({ image: 10 * 1024 * 1024, file: 30_000_000 })
