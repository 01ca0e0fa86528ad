/** The user's own text of a question, and whether another text repeats it. */
import { foldSpace } from '../../../../shared/basics/fold-space'
import type { QuestionSnapshot } from '../../../../shared/question/snapshot'
import { userWrittenTexts } from '../../../../shared/rules/user-addresses'
import { numbersAreKnown } from './numbers'

export const HAN = /[\u3400-\u9fff]/
/** How many code points in a row are no chance; with a Han character among them fewer will do. */
const ECHO_RUN = 12
const ECHO_RUN_WITH_HAN = 5

export function userTextOf(snapshot: QuestionSnapshot): string {
  return userWrittenTexts(snapshot).join('\n')
}

/**
 * Whether a fact repeats some of the user's words and writes no number that the user did not write. `userRuns`
 * are the `echoRuns` of the user's text, made once for however many facts there are.
 */
export function echoesUserText(
  factText: string,
  userRuns: ReadonlySet<string>,
  userNumbers: ReadonlySet<string>,
): boolean {
  if (!numbersAreKnown(factText, userNumbers)) return false
  for (const run of echoRuns(factText)) if (userRuns.has(run)) return true
  return false
}

/**
 * The runs of characters by which two texts are compared, letter case and kind of white space aside: one for
 * each place where a run can start. A long run that begins with a short one need not be kept as well, because
 * wherever the long one stands, the short one stands too.
 */
export function echoRuns(text: string): Set<string> {
  const folded = foldSpace(text).toLowerCase()
  const starts = [0]
  let length = 0
  for (const character of folded) {
    length += character.length
    starts.push(length)
  }

  const runs = new Set<string>()
  for (const [index, start] of starts.entries()) {
    const shortEnd = starts[index + ECHO_RUN_WITH_HAN]
    if (shortEnd === undefined) break
    const short = folded.slice(start, shortEnd)
    const longEnd = starts[index + ECHO_RUN]
    if (HAN.test(short)) runs.add(short)
    else if (longEnd !== undefined) runs.add(folded.slice(start, longEnd))
  }
  return runs
}
