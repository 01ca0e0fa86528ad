/** What the demonstration can answer: the questions that the window opens with, and those that can be asked in it. */
import { LANGUAGES, type Language, type QuestionTier } from '../../../../src/shared/question/vocabulary'
import type { Scene, ScenePage } from './scene'
import { coffee } from './scenes/coffee'
import { garlicOil } from './scenes/garlic-oil'
import { guitarOrPiano } from './scenes/guitar-or-piano'
import { jobOffer } from './scenes/job-offer'
import { pizzas } from './scenes/pizzas'
import { thunder } from './scenes/thunder'
import { tripCosts } from './scenes/trip-costs'

export type Asking = { readonly scene: Scene; readonly tier: QuestionTier }

/** The window opens with the first. */
export function finishedQuestions(language: Language): Asking[] {
  return [
    { scene: garlicOil[language], tier: 'quick' },
    { scene: coffee[language], tier: 'quick' },
    { scene: jobOffer[language], tier: 'deep' },
    { scene: tripCosts[language], tier: 'single' },
  ]
}

export function liveQuestions(language: Language): string[] {
  return [thunder, pizzas, guitarOrPiano].map((scene) => scene[language].question)
}

const ALL = [garlicOil, coffee, jobOffer, tripCosts, thunder, pizzas, guitarOrPiano]

const SCENES = LANGUAGES.flatMap((language) =>
  ALL.flatMap((scene) => [scene[language], scene[language].followUp ?? []].flat()).map((scene) => ({
    scene,
    language,
  })),
)

export function pages(): ScenePage[] {
  return SCENES.flatMap(({ scene }) => scene.page ?? [])
}

/** What is said to these words, in their language; to any others, which questions there are. */
export function sceneFor(words: string, language: Language): { scene: Scene; language: Language } {
  const asked = lettersOf(words)
  return (
    SCENES.find(({ scene }) => lettersOf(scene.question) === asked) ?? {
      scene: unknown(words, language),
      language,
    }
  )
}

/** Whoever copies a question by hand may leave out its marks. */
function lettersOf(text: string): string {
  return text.toLowerCase().replace(/[^\p{L}\p{N}]/gu, '')
}

function unknown(question: string, language: Language): Scene {
  const intro = {
    en: 'The models in this demonstration are scripted, so they have no answer to that. Ask one of these questions instead:',
    zh: '这个演示里的模型只会照脚本回答，答不了这个问题。请改问下面任意一个：',
  }
  const list = liveQuestions(language).map((each) => `- ${each}`)
  return {
    question,
    saysScripted: true,
    A: { says: [intro[language], list.join('\n')].join('\n\n'), claims: [] },
  }
}
