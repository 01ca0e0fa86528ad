/**
 * The form in which texts are written. Both languages of a text stand side by side under one key, so neither
 * can lack a key that the other has.
 */
import type { Language } from '../../shared/question/vocabulary'
import { onThisDevice } from './labels/platform'

type TextPair = readonly [english: string, chinese: string]

export type TextTree = { readonly [key: string]: TextPair | TextTree }

export type Texts = { readonly [key: string]: string | Texts }

/** A tree's keys with their English texts, from which the compiler reads the values that a lookup must pass. */
export type TextTypes<Tree> = {
  readonly [Key in keyof Tree]: Tree[Key] extends TextPair
    ? WithoutProduct<Tree[Key][0]>
    : TextTypes<Tree[Key]>
}

/** The product's name is supplied to every text, so no caller has to pass it. */
type WithoutProduct<Text> = Text extends `${infer Before}{{product}}${infer After}`
  ? `${Before}${WithoutProduct<After>}`
  : Text

export function textsIn(language: Language, tree: TextTree): Texts {
  return Object.fromEntries(
    Object.entries(tree).map(([key, node]) => [
      key,
      isPair(node) ? onThisDevice(node[language === 'zh' ? 1 : 0]) : textsIn(language, node),
    ]),
  )
}

function isPair(node: TextPair | TextTree): node is TextPair {
  return Array.isArray(node)
}
