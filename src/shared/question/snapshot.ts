/** The question as it is frozen for one version; every seat request of the version carries it. */
import type { Language, QuestionKind, QuestionTier, WebAccess } from './vocabulary'

/** A message the user added; the n-th has the id "u" followed by n. */
export type UserMessage = {
  readonly id: string
  readonly text: string
  /** Milliseconds since the epoch. */
  readonly at: number
}

/** An accepted material: the id is "M" and a number. */
export type SnapshotMaterial = { readonly id: string; readonly title: string }

export type QuestionSnapshot = {
  /** From 1; each user message adds 1. */
  readonly questionVersion: number
  readonly question: string
  readonly additions: readonly UserMessage[]
  readonly userFacts: readonly string[]
  readonly preferences: readonly string[]
  readonly materials: readonly SnapshotMaterial[]
  readonly outputScope: { readonly language: Language; readonly kind: QuestionKind }
  readonly tier: QuestionTier
  readonly web: WebAccess
}
