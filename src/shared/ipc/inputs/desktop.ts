/** What the window may send on the channels that reach the desktop: files, addresses, start-up marks. */
import { z } from 'zod'
import { attachmentKindSchema } from '../../attachment-kinds'
import { boundedText } from '../../basics/bounded-text'
import { parseUrl } from '../../basics/parse-url'
import { emptyInput } from './fields'

const webAddress = boundedText({ max: 2_048 }).refine(
  isWebAddress,
  'Only http(s) URLs may be opened externally',
)

export const desktopIpcSchemas = {
  'attachments.pick': z.strictObject({
    kind: attachmentKindSchema,
    previewSizes: z.boolean().optional(),
  }),
  'system.identity': emptyInput,
  'app.relaunch': emptyInput,
  'shell.open': z.strictObject({ url: webAddress }),
} as const

/**
 * `at` may be left out, but a negative number is refused, and so is a name besides these two.
 */
export const pagingIpcSchemas = {
  'perf.mark': z.strictObject({
    name: z.enum(['renderer.dom_ready', 'renderer.first_list_painted']),
    at: z.number().min(0).optional(),
  }),
} as const

/**
 * Goes by the parsed scheme, not by how the text looks: a `file:` or `mailto:` address gives
 * false.
 */
function isWebAddress(text: string): boolean {
  // Without a parsed URL, `protocol` is undefined and equals neither scheme, so the address is
  // refused.
  const protocol = parseUrl(text)?.protocol
  return protocol === 'http:' || protocol === 'https:'
}
