/**
 * Leaves out what a viewer does not show. Of the children of a `switch` it shows the first whose conditions it meets; the
 * others are for lesser viewers, and say the same in fewer words, or that they cannot show it.
 */
import type { XmlToken } from '../../containers/xml-tokens'

/** The only extension that viewers have. */
const HTML = 'http://www.w3.org/1999/xhtml'

/** An open `switch`. */
type Choice = {
  isMade: boolean
  /** The name of the last child, and how many elements of that name are open in it with itself. */
  child: string
  open: number
  isShown: boolean
}

export function* shownTokens(tokens: Iterable<XmlToken>): Generator<XmlToken, void, void> {
  const choices: Choice[] = []
  for (const token of tokens) {
    const choice = choices.at(-1)
    if (choice !== undefined && token.name !== '#text' && !follow(choice, token)) choices.pop()
    const isShown = choice === undefined || choice.isShown
    if (isShown && /^(?:.*:)?switch$/.test(token.name) && !token.close && !token.self) {
      choices.push({ isMade: false, child: '', open: 0, isShown: true })
    }
    // An empty text lets the caller pause.
    yield isShown ? token : { ...token, name: '#text', text: '' }
  }
}

/** Answers false at the end of the `switch`. */
function follow(choice: Choice, { name, close, self, attrs }: XmlToken): boolean {
  if (choice.open > 0) {
    if (name === choice.child && !self) choice.open += close ? -1 : 1
    return true
  }
  if (close) return false
  const isMet = (attrs.get('requiredExtensions') ?? HTML) === HTML
  choice.isShown = isMet && !choice.isMade
  // Whose language it is nobody knows here, so that all of them are read.
  choice.isMade ||= isMet && !attrs.has('systemLanguage')
  choice.child = name
  choice.open = self ? 0 : 1
  return true
}
