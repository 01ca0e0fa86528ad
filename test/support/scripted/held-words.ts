/** What an honest seat says of its own proposals when it is asked for its last word. */
import type { ProposedChange } from '../../../src/core/seats/seat-request'
import { differenceOf, says } from '../../../src/shared/markdown/difference'
import type { JudgesWord } from '../../../src/shared/question/checks'
import type { Asked } from './asked'

type Word = { readonly number: number; readonly right: JudgesWord['right'] }

/**
 * A seat that lets its own words be taken out of its reply no longer writes them into the other one. Nor does it replace words
 * for which it has accepted other ones, unless the program has found a page for its own. All other proposals it still holds. `areApart` tells that two changes are about
 * different matters, though they have words in common.
 */
export function heldWords(
  { changes = [], further = [] }: Asked,
  words: readonly Word[],
  areApart: (own: ProposedChange, accepted: ProposedChange) => boolean = () => false,
): readonly Word[] {
  const accepted = changes.filter(({ number }) =>
    words.some((word) => word.number === number && word.right === 'text'),
  )
  return further.map((own) => {
    const { gone, fresh } = differenceOf(own)
    const isGivenUp = accepted.some((change) => {
      const { gone: old, fresh: accepted } = differenceOf(change)
      if (old === '' || areApart(own, change)) return false
      return change.isInOther === own.isInOther ? old === gone && accepted !== fresh : says(fresh, old)
    })
    return { number: own.number, right: isGivenUp && own.quote?.found !== true ? 'passage' : 'text' }
  })
}
