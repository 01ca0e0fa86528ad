/** Which changes stand or fall together: a matter is a disputed change, with all disputed ones that only follow from it. */
import type { AnswerEdit } from '../../../question/checks'
import { otherSlot, type SeatSlot } from '../../../question/vocabulary'
import { isOldHarmful } from './harm'

/** Each change has a name, since its place in a list is lost as soon as that is filtered or joined with another. */
export type InMatter = {
  readonly id: string
  /** The id of the change that its matter starts from: its own where it follows from none. */
  readonly matter: string
  /** The id of the other AI's change beside which its proposer calls it needless (`sameAs`). */
  readonly twin?: string
}

/**
 * Names the changes of a whole list, in which `follows` is a place. Says of each change in a matter what is said of one of
 * them: that the old words could do harm, or the new ones.
 */
export function groupedByMatter<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isDisputed: (edit: Edit) => boolean,
  proposer: SeatSlot,
): readonly (Edit & InMatter)[] {
  const matters = edits.map((edit) => startOf(edits, isDisputed, edit))
  return edits.map((given, place) => {
    const matter = matters[place] ?? given
    const edit = {
      ...given,
      id: `${proposer}${place}`,
      matter: `${proposer}${edits.indexOf(matter)}`,
      ...(given.sameAs !== undefined && { twin: `${otherSlot(proposer)}${given.sameAs}` }),
    }
    if (!edit.word) return edit
    const alike = edits.filter((_, at) => matters[at] === matter)
    const isRisky = alike.some(isOldHarmful)
    const isTextRisky = alike.some(({ word }) => word?.isTextRisky)
    const word = { ...edit.word, isRisky, isTextRisky }
    return { ...edit, ...(alike.some((each) => each.isRisky) && { isRisky: true }), word }
  })
}

/** The change that the matter starts from. If that one is in the other reply, it is the first of the matter in this list. */
export function matterOf<Edit extends InMatter>(edit: Edit, edits: readonly Edit[]): Edit {
  const end = edits.find(({ id }) => id === edit.matter)
  return end ?? edits.find(({ matter }) => matter === edit.matter) ?? edit
}

/**
 * The disputed change that this one goes back to: up along `follows` as long as the changes are disputed. If they follow from
 * each other in a circle, it is the first that the judge did not accept.
 */
function startOf<Edit extends AnswerEdit>(
  edits: readonly Edit[],
  isDisputed: (edit: Edit) => boolean,
  edit: Edit,
): Edit {
  const passed: Edit[] = []
  let next: Edit | undefined = edit
  while (next && isDisputed(next)) {
    if (passed.includes(next))
      return edits.find((each) => passed.includes(each) && each.word?.right !== 'text') ?? edit
    passed.push(next)
    next = edits[next.word?.follows ?? -1]
  }
  return passed.at(-1) ?? edit
}
