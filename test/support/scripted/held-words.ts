/** What an honest seat says of its own proposals when it is asked for its last word. */
import type { ProposedChange } from '../../../src/core/seats/seat-request'
import { differenceOf, isEitherIn } from '../../../src/shared/markdown/difference'
import type { JudgesWord } from '../../../src/shared/question/checks'
import type { Asked } from './asked'

type Word = { readonly number: number; readonly right: JudgesWord['right'] }

/**
 * A seat that has just let its own words be taken out of its reply no longer writes them into the other one. If it is not sure
 * of them there, it is not sure of them here either.
 */
export function heldWords({ changes = [], further = [] }: Asked, words: readonly Word[]): readonly Word[] {
  return further.map((own) => {
    const undoing = changes.filter((change) => isUndone(own, change))
    const said = words.filter(({ number }) => undoing.some((change) => change.number === number))
    const right = said.some((word) => word.right === 'text')
      ? 'passage'
      : said.some((word) => word.right === 'unsure')
        ? 'unsure'
        : 'text'
    return { number: own.number, right }
  })
}

/** Whether the change of the one reply takes out what the other change would write in the other reply. */
function isUndone(own: ProposedChange, change: ProposedChange): boolean {
  const [{ fresh }, { gone }] = [differenceOf(own), differenceOf(change)]
  return own.isInOther !== change.isInOther && fresh !== '' && gone !== '' && isEitherIn(fresh, gone)
}
