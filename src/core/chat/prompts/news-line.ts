/**
 * Asks a seat for `news`: a warning to a user who has acted on a draft, since drafts are read while they are checked. `read`
 * is what the user may have read of the `answer`.
 */
export function newsLine(where: string, read: string, answer = 'the answer'): string {
  return [
    `${where} has news: null, unless this user, having read ${read} and no further, would come to harm or be left with a wrong answer.`,
    `Then one short sentence, read first by a user who may have done all that ${answer} says by now, or nothing yet: first what to do now if it's done, with amounts that are right after it, then what to do if not ("If you've given 3.5 ml, give only 1.5 ml more; if not, no more than 5 ml in all."), or else what is right.`,
    'It asks for and allows nothing that could do harm if you err.',
  ].join(' ')
}
