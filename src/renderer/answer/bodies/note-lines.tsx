/** Small grey lines under a claim. */
import { inOrder } from '../../controls/in-order'

export function NoteLines({ lines }: { readonly lines: readonly string[] }) {
  return inOrder(lines, (line) => <p className="note">{line}</p>)
}
