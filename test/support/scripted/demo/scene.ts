/** The form of the demonstration's questions: what the user writes, what each model answers, and what the other finds. */
import type { ClaimKind, DepthDimension } from '../../../../src/shared/question/answer/first-answer'
import type { Language, SeatSlot } from '../../../../src/shared/question/vocabulary'

export type Scene = {
  readonly question: string
  /** What the user attaches. */
  readonly file?: { readonly name: string; readonly text: string }
  /** The stand-in page that B names. */
  readonly page?: ScenePage
  readonly A: Voice
  /** Absent where the scene is for one model; a second one then says the same. */
  readonly B?: Voice
  /** What a deep reply makes of both. Without it the better answer is laid out, as the other model left it. */
  readonly joint?: JointReply
  readonly followUp?: Scene
  /** The answer itself says that it is scripted; any other gets a line for it. */
  readonly saysScripted?: true
}

export type SceneIn = Readonly<Record<Language, Scene>>

export type ScenePage = {
  readonly url: string
  readonly title: string
  /** The first one is what the other model quotes. */
  readonly sentences: readonly [quoted: string, ...rest: string[]]
}

export type Voice = {
  /** In Markdown. The first paragraph gives the answer. */
  readonly says: string
  readonly claims: readonly SceneClaim[]
  /** What the other model changes in it, why, and how the user can settle it where its author would change that back. */
  readonly edits?: readonly (readonly [passage: string, text: string, reason: string, settle?: string])[]
  /** What the other model tells somebody who has followed it before it was put right. */
  readonly news?: string
  /** Why the other model finds all of it wrong. */
  readonly refuted?: string
  /** The other model would rather give the user this answer than its own. */
  readonly preferred?: true
}

export type SceneClaim = {
  readonly text: string
  /** A fact unless it says otherwise. */
  readonly kind?: ClaimKind
  /** What it serves in a deep answer. */
  readonly serves?: DepthDimension
  /** Why the other model finds it wrong, or right only on a condition. */
  readonly wrong?: string
  readonly limited?: string
  /** The scene's page speaks for it, or against it where it is wrong. */
  readonly onPage?: true
}

export type JointReply = {
  readonly decision: string
  readonly passages: readonly {
    readonly title: string
    readonly text: string
    /** The claims behind it, by seat and position. */
    readonly from: readonly `${SeatSlot}${number}`[]
  }[]
  readonly disagreement: {
    readonly question: string
    readonly topic: string
    /** Each position in a few words, and in words of the model's answer. */
    readonly A: readonly [label: string, quote: string]
    readonly B: readonly [label: string, quote: string]
    readonly settledBy: string
  }
}
