/** What the look of some words says beside their letters, whatever the format of the file. */
import { raisedDigits } from '../../../shared/basics/raised-digits'
import { struck } from '../../html/struck-words'
import { typedSigns } from './symbol-font'

export type Look = {
  readonly raised?: boolean
  readonly struck?: boolean
  readonly font?: string | null | undefined
}

export function inLook(text: string, look: Look = {}): string {
  const signs = typedSigns(text, look.font)
  const digits = look.raised ? raisedDigits(signs) : signs
  return look.struck ? struck(digits) : digits
}
