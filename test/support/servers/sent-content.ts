/** The content of a request body, whichever dialect and form it has. */
import { isRecord } from '../../../src/shared/basics/is-record'

type Body = Readonly<Record<string, unknown>>
export type Block = Readonly<Record<string, unknown>> & { readonly text?: string }

/** The blocks of each turn; a plain text is one block. */
export function sentTurns({ messages, input }: Body): readonly (readonly Block[])[] {
  return [messages ?? input]
    .flat()
    .map((turn) => [isRecord(turn) ? turn['content'] : turn].flat())
    .map((content) => content.map((block) => (isRecord(block) ? block : { text: String(block) })))
}

/** All that the user's turn says. */
export function sentPrompt(body: Body): string {
  const [prompt = []] = sentTurns(body)
  return prompt.map(({ text = '' }) => text).join('')
}
