/** Whether a change makes the same point as a remark of the same check, which says it in other words. */
import { differenceOf } from '../../../markdown/difference'
import { FIGURE } from '../../../markdown/figures'
import type { Change } from '../../../markdown/placing'
import type { CheckFinding } from '../../../question/checks'
import { withoutReferences } from '../../claim-ids'

/** What a text speaks of: its figures with what they count, its words, and each three Chinese characters. */
const TERM = new RegExp(
  String.raw`${FIGURE}\s*(?:\p{Script=Han}|\p{L}*)|(?=(\p{Script=Han}{3}))|\p{L}{3,}`,
  'gu',
)
/** Short words, as "when", "nicht" or "every", often stand in two texts by chance. */
const SHORT_WORD = /^(?!\p{Script=Han})\p{L}{3,5}$/u

/** What a finding says, and how it would have the words. */
export function remarkOf({ checkableReason, proposedCorrection }: CheckFinding): string {
  return [checkableReason, proposedCorrection].join('\n')
}

/**
 * Tells whether a change brings what the remark says into the reply: at least half of the remark's telling words that are new
 * there.
 */
export function speaksOf(remark: string, reply: string): (edit: Change) => boolean {
  const known = termsIn(reply)
  const told = tellingOf([...termsIn(withoutReferences(remark))].filter((term) => !known.has(term)))
  return (edit) => {
    const fresh = termsIn(differenceOf(edit).fresh)
    const shared = told.filter((term) => fresh.has(term))
    return shared.length > 0 && 2 * shared.length >= told.length
  }
}

/** Whether the remark has any of the telling words that the change brings in. */
export function touchesOn(remark: string, edit: Change): boolean {
  const said = termsIn(withoutReferences(remark))
  return tellingOf([...termsIn(differenceOf(edit).fresh)]).some((term) => said.has(term))
}

/** Those that share most of the text's telling words, each with the words that it shares. None if no word is shared. */
export function mostAlike<Each extends { readonly terms: ReadonlySet<string> }>(
  text: string,
  among: readonly Each[],
): readonly (Each & { readonly shared: readonly string[] })[] {
  const said = tellingOf([...termsIn(text)])
  const alike = among.map((each) => ({ ...each, shared: said.filter((term) => each.terms.has(term)) }))
  const most = Math.max(...alike.map(({ shared }) => shared.length))
  return most > 0 ? alike.filter(({ shared }) => shared.length === most) : []
}

/** The longer words, or all where there are only short ones. */
export function tellingOf(terms: readonly string[]): readonly string[] {
  const longer = terms.filter((term) => !SHORT_WORD.test(term))
  return longer.length > 0 ? longer : terms
}

/** What the text speaks of. */
export function termsIn(text: string): ReadonlySet<string> {
  return new Set([...text.toLowerCase().matchAll(TERM)].map(([term, letters]) => letters ?? term.trim()))
}
