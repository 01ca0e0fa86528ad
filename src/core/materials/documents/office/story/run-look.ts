/** What the properties of a run, or of a style, say of how its words look. What they leave out is as in the text around. */
import { attributeOf, isOn, type Tag } from './tag-scan'

/** The switches have Word's own names. */
export type RunLook = { raised?: boolean; strike?: boolean; dstrike?: boolean; vanish?: boolean }

export const LOOK_TAGS = ['vertAlign', 'strike', 'dstrike', 'vanish'] as const

export function readLook(look: RunLook, tag: Tag): void {
  switch (tag.local) {
    case 'vertAlign':
      look.raised = attributeOf(tag, 'val') === 'superscript'
      break
    case 'strike':
    case 'dstrike':
    case 'vanish':
      look[tag.local] = isOn(attributeOf(tag, 'val'))
  }
}
