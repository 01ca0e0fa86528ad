/**
 * What a cell can hold beside numbers and texts: a picture, or data such as a share price. It lies elsewhere in the
 * package, and the cell itself stores an error, for programs that do not know such values.
 */
import type { Steps } from '../../../../tasks/steps'
import { ElementScan } from '../../../containers/xml-elements'

export const UNREAD_VALUE = '[picture or linked data, unread]'

/** A formula that gives a picture. The errors of others are values of this kind, too, and stay errors. */
const GIVES_PICTURE = /\bIMAGE\(/i

export class RichValues {
  /** A formula that was filled down is written in its first cell. The others only name its number. */
  private readonly pictureFormulas = new Set<string>();

  /** Whether the error of a cell stands for such a value. */
  *isIn(content: string, formula: string | undefined): Steps<boolean> {
    if (formula === undefined) return true
    const shared = (yield* new ElementScan(content, 'f').next())?.attributes.get('si')
    if (!GIVES_PICTURE.test(formula)) return shared !== undefined && this.pictureFormulas.has(shared)
    if (shared !== undefined) this.pictureFormulas.add(shared)
    return true
  }
}
