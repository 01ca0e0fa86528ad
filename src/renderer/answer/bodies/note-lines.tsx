/** Small grey lines under a claim. */
import { inOrder } from '../../controls/in-order'
import { inline } from '../prose/inline'

export function NoteLines({ lines }: { readonly lines: readonly string[] }) {
  return inOrder(lines, (line) => <p className="note">{inline(line)}</p>)
}
