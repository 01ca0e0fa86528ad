/** Answers of the real engine that cite the story's pages, in each of the layouts. */
import type { DeepAnswer } from '../../../src/shared/question/answer/deep-synthesis'
import type { QuickAnswer } from '../../../src/shared/question/answer/quick-answer'
import type { SingleAnswer } from '../../../src/shared/question/answer/single-answer'
import type { VersionState } from '../../../src/shared/question/version-state'
import type { QuestionView } from '../../../src/shared/question/view'
import type { Language, QuestionTier } from '../../../src/shared/question/vocabulary'
import type { Staging } from '../scripted/seats'
import { storyIn } from '../scripted/story'
import { sampleView } from './question-run'

type Answers = { readonly quick: QuickAnswer; readonly deep: DeepAnswer; readonly single: SingleAnswer }

export type Answered<Answer> = {
  readonly view: QuestionView
  readonly version: VersionState
  readonly answer: Answer
}

/** The question names the pages, so that the first answers can quote them. */
export async function citedAnswer<Tier extends QuestionTier>(
  tier: Tier,
  staging: Staging = {},
  language: Language = 'en',
): Promise<Answered<Answers[Tier]>> {
  const story = storyIn(language)
  const question = [story.question, ...story.pages.map(({ url }) => url)].join(' ')
  const view = await sampleView({ tier, language, question, staging: { pages: true, ...staging } })
  const [version] = view.versions
  if (version?.answer?.tier !== tier) throw new Error(`The question got no ${tier} answer`)
  return { view, version, answer: version.answer as Answers[Tier] }
}

/** The same question with parts of its answer changed; a part that is undefined is taken away. */
export function withAnswer<Answer extends Answers[QuestionTier]>(
  before: Answered<Answer>,
  changes: { readonly [Key in keyof Answer]?: Answer[Key] | undefined },
): Answered<Answer> {
  const answer = { ...before.answer, ...changes } as Answer
  const version = { ...before.version, answer }
  return { view: { ...before.view, versions: [version] }, version, answer }
}
