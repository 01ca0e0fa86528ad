/** Small grey lines under a claim. */
import { inOrder } from '../../controls/in-order'
import { hasOneLine } from '../prose/blocks'
import { ChatProse } from '../prose/chat-prose'
import { inline } from '../prose/inline'

export function NoteLines({ lines }: { readonly lines: readonly string[] }) {
  return inOrder(lines, (line) =>
    hasOneLine(line) ? (
      <p className="note">{inline(line)}</p>
    ) : (
      <div className="note">
        <ChatProse text={line} />
      </div>
    ),
  )
}
