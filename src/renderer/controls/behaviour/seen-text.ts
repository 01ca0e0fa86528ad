/**
 * A text as the window shows it. Unseen letters can hold an order that nobody has read, for the AI into which the copied text is
 * pasted. Those stay that the eye sees the work of: the region of a flag, and the variant of a Han character.
 */
export function seenText(text: string): string {
  return text.replace(UNSEEN, '$<seen>')
}

const UNSEEN =
  /(?<seen>\u{1f3f4}[\u{e0030}-\u{e0039}\u{e0061}-\u{e007a}]{1,6}\u{e007f}|\p{Script=Han}[\u{e0100}-\u{e01ef}])|[\u{e0000}-\u{e0fff}]/gu
