/**
 * How a seat is asked for what somebody is told first who has acted on a draft: the user reads one while it is checked.
 * `read` is what they may have read of the `answer`.
 */
export function newsLine(where: string, read: string, answer = 'the answer'): string {
  return [
    `${where} has news: null, unless this user, having read ${read} and no further, would come to harm or be left with a wrong answer.`,
    `Then one short sentence, read before all else, to a user who has by now done all that ${answer} says: what to do, undo or stop, with amounts that are right after it ("If you've given 3.5 ml, give only 1.5 ml more."), or else what is right.`,
  ].join(' ')
}
