/** What a scripted seat reads out of its prompt. Like a model, it knows nothing else of the question. */
import type { SeatRequest, SeatSourceEntry } from '../../../src/core/seats/seat-request'
import type { QuestionSnapshot } from '../../../src/shared/question/snapshot'
import type { SourceStatement } from '../../../src/shared/question/statements'

type PromptData = Omit<SeatRequest, 'slot' | 'snapshot' | 'instructions'> &
  Pick<QuestionSnapshot, 'question' | 'materials' | 'outputScope' | 'tier' | 'web'> & {
    readonly sourceConfirmationTargets: readonly string[]
  }

/** A fetched page as the prompt shows it. */
export type ShownPage = { readonly sourceId: string; readonly url: string; readonly text: string }

export type Asked = PromptData & {
  readonly prompt: string
  /** The keys of the reply that the prompt's schema asks for. */
  readonly replyKeys: readonly string[]
  readonly pages: readonly ShownPage[]
  readonly statements: readonly SourceStatement[]
}

export function readPrompt(prompt: string): Asked {
  const data: PromptData = JSON.parse(found(prompt, /^REQUEST \(data\)\n(\{\n.*?\n\})$/ms))
  const schema: { properties: object } = JSON.parse(found(prompt, /^REPLY SCHEMA .*\n(.*)$/m))
  const block = /^BEGIN_CQ_STATEMENTS_\w+\n(.*)$/m.exec(prompt)?.[1]
  return {
    ...data,
    prompt,
    replyKeys: Object.keys(schema.properties),
    pages: data.sources.flatMap(shownPage),
    statements: block === undefined ? [] : JSON.parse(block).statements,
  }
}

/** What the latest message names by its number, in the words that the user has read; null for any other message. */
export function referredTo({ latestUserMessage, shownToUser = [] }: Asked): string | null {
  const [reference] = /\b(?:proposal|risk|step) \d+\b/i.exec(latestUserMessage?.text ?? '') ?? []
  if (reference === undefined) return null
  const line = shownToUser.findLast((each) => each.toLowerCase().startsWith(reference.toLowerCase()))
  return line?.replace(/^[^:]*: /, '') ?? null
}

function shownPage({ sourceId, seatText }: SeatSourceEntry): ShownPage[] {
  const page = /^url: ([^\n]*)$.*?^---\n(.*)\n=== SOURCE/ms.exec(seatText ?? '')
  return page === null ? [] : [{ sourceId, url: page[1] ?? '', text: page[2] ?? '' }]
}

function found(prompt: string, pattern: RegExp): string {
  const text = pattern.exec(prompt)?.[1]
  if (text === undefined) throw new Error(`The prompt has nothing like ${pattern}`)
  return text
}
