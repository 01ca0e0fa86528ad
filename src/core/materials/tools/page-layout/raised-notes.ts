/** "500.00" with a note 1 must not read "500.001", nor 10⁻³ "10-3". */
import { raisedDigits } from '../../../../shared/basics/raised-digits'
import { height, isBeside, isFarBehind, middle, type Placed } from './places'

/** A note or an exponent is smaller than what it stands at, higher by a share of that one's height, and near. */
const RAISED = Object.freeze({ size: 0.85, by: 0.05, within: 1 })
const LETTER = /\p{L}/u

export function withRaisedDigits(characters: readonly Placed[]): readonly Placed[] {
  const behind = raisedBehind(characters)
  const before = raisedBehind(characters.toReversed()).toReversed()
  const written: Placed[] = []
  let note: Placed[] = []
  for (const [at, character] of characters.entries()) {
    if (behind[at] || before[at]) {
      note.push(character)
    } else {
      for (const raised of asNote(note)) written.push(raised)
      written.push(character)
      note = []
    }
  }
  return [...written, ...asNote(note)]
}

/** For each character whether it is raised beside what stands before it. */
function raisedBehind(characters: readonly Placed[]): readonly boolean[] {
  let last: Placed | undefined
  return characters.map((character) => {
    if (character.text.trim() === '') return false
    const isNote = last !== undefined && isRaised(character, last)
    // The next digit of a long note is as near to the text as the first. Behind a small word it is of that word.
    last =
      last && isNote && !LETTER.test(character.text)
        ? { ...last, box: [character.box[0], last.box[1], character.box[2], last.box[3]] }
        : character
    return isNote
  })
}

function isRaised(character: Placed, beside: Placed): boolean {
  return (
    height(character) < RAISED.size * height(beside) &&
    middle(character) - middle(beside) > RAISED.by * height(beside) &&
    isBeside(character, beside) &&
    !isFarBehind(character, beside, RAISED.within) &&
    !isFarBehind(beside, character, RAISED.within)
  )
}

/** With a letter in it, as in 2ⁿ⁻¹, it stays as it is: half of it raised would say something else. */
function asNote(note: readonly Placed[]): readonly Placed[] {
  if (note.some(({ text }) => LETTER.test(text))) return note
  return note.map((character, at) => {
    // A sign is raised only before a digit.
    const raised = raisedDigits(character.text + (note[at + 1]?.text ?? ''))
    return { ...character, text: raised.slice(0, character.text.length) }
  })
}
