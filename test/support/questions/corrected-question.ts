/** Quick questions in which each seat says, doubts and changes what a test wants, played through the real engine. */
import type { ProposedChange } from '../../../src/core/seats/seat-request'
import { isEitherIn } from '../../../src/shared/markdown/difference'
import { withoutDoubts } from '../../../src/shared/markdown/doubt-lines'
import type { AnswerEdit, CheckVerdict, JudgesWord } from '../../../src/shared/question/checks'
import { otherSlot, SEAT_SLOTS, type SeatSlot } from '../../../src/shared/question/vocabulary'
import { beginningOf, leadingReplies, type Point, pointsHeld } from '../../../src/shared/rules/dispute'
import { heldWords } from '../scripted/held-words'
import { QuestionRun, type RunSetup } from './question-run'

type Correction = Pick<
  AnswerEdit,
  'passage' | 'text' | 'claimIds' | 'ownClaimIds' | 'ownPassage' | 'quote' | 'news' | 'isRisky'
> & {
  /** What the other seat says of it; it agrees unless told otherwise. */
  readonly word?: JudgesWord['right']
  /** What its own author says of it by then; unless told otherwise it holds what its last word on its own reply leaves. */
  readonly held?: JudgesWord['right']
  /** Its own author says by then that the other seat's change of these words already tells all of it. */
  readonly isNeedless?: boolean
  /** Whether it is about the passage wherever that stands; it is unless told otherwise. */
  readonly fitsEverywhere?: boolean
  /** What the other seat then tells of `news`: put right, or to those who have followed it in vain. */
  readonly lastNews?: string
  /** The number of the change that it follows from. Models count from 1, the record from 0. */
  readonly follows?: number
  /** With which version it says that the user could come to harm, if the other one is right. */
  readonly risky?: 'passage' | 'text' | 'both'
  /** Why the new words are better. */
  readonly reason?: string
}

export type Part = {
  /** Its reply. */
  readonly says: string
  /** "A.c1.v1" is the first one of seat A; the reply alone unless named. */
  readonly claims?: readonly string[]
  /** Further ones, on which the answer does not stand or fall. */
  readonly asides?: readonly string[]
  /** What it calls the other seat's claims and conclusion, by their ids; the rest is supported. */
  readonly calls?: Readonly<Record<string, CheckVerdict>>
  /** Why it does. */
  readonly reason?: string
  /** How the claims should read that it finds fault with. */
  readonly corrects?: string
  /** What somebody is told, with each fault of a deep answer, who has acted on it. */
  readonly news?: string | undefined
  /** What it would change in the other seat's reply. */
  readonly edits?: readonly Correction[]
  /** What it puts right in its own. */
  readonly ownEdits?: readonly Correction[]
  readonly better?: 'own' | 'other'
  /** Which of the two replies it would have the user read with its last word; nothing of that unless told. */
  readonly finallyBetter?: 'other' | null
  /** What it would do in the user's place, other than the other seat advises. */
  readonly otherwise?: string
}

/** Ready to start. Seat A begins to write first. */
export function correctedQuestion(a: Part, b: Part, setup: RunSetup = { web: 'off' }): QuestionRun {
  const run = new QuestionRun(setup)
  const parts: Readonly<Record<SeatSlot, Part>> = { A: a, B: b }
  for (const slot of SEAT_SLOTS) {
    const { says, claims = [says], asides = [], calls = {}, edits = [], ownEdits = [] } = parts[slot]
    const { better = null, otherwise = null, reason = 'So it is.', corrects, news } = parts[slot]
    run.script.rewrite({ slot, phase: 'initial' }, (reply) => {
      const [sample] = reply['claims'] as readonly object[]
      return {
        ...reply,
        summary: { lead: says, points: [] },
        claims: [...claims, ...asides].map((text) => ({
          ...sample,
          text,
          essential: !asides.includes(text),
        })),
      }
    })
    run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as readonly { readonly targetClaimId: string }[]).map(
        ({ targetClaimId: id }) => ({
          targetClaimId: id,
          verdict: calls[id] ?? 'supported',
          reason,
        }),
      ),
      ...((corrects || news) && {
        issues: Object.keys(calls).map((id) => ({
          targetClaimId: id,
          proposedCorrection: corrects ?? null,
          news,
        })),
      }),
      // What else a correction holds here is about the last words, and no check reads it.
      edits: [...edits, ...ownEdits].map((edit) => ({
        reason: 'I know it so.',
        isOwn: ownEdits.includes(edit),
        ...edit,
      })),
      better,
      otherwise,
    }))
    const { finallyBetter } = parts[slot]
    const others = parts[otherSlot(slot)]
    const corrections = [...(others.edits ?? []), ...(others.ownEdits ?? [])]
    run.script.rewrite({ slot, phase: 'source_confirm' }, (_, asked) => {
      const correctionOf = ({ text, passage }: ProposedChange, among: readonly Correction[]) =>
        among.find((each) => each.text === text && each.passage === passage)
      const words = (asked.changes ?? []).map((change) => {
        const { number, text } = change
        const correction = correctionOf(change, corrections)
        const {
          word = 'text',
          follows = null,
          risky,
          fitsEverywhere = true,
          lastNews = null,
        } = correction ?? {}
        return {
          number,
          right: word,
          reason: 'I worked it out again.',
          settle: `**Ask first.** “${text}” is in dispute.`,
          follows,
          isRisky: risky === 'passage' || risky === 'both',
          isTextRisky: risky === 'text' || risky === 'both',
          fitsEverywhere,
          news: lastNews,
        }
      })
      /** Its new words rest on none of its own claims that it has let be corrected. */
      const areApart = (own: ProposedChange, accepted: ProposedChange) => {
        const { ownClaimIds } = correctionOf(own, [...edits, ...ownEdits]) ?? {}
        const { claimIds } = correctionOf(accepted, corrections) ?? {}
        return Boolean(ownClaimIds && claimIds && !ownClaimIds.some((id) => claimIds.includes(id)))
      }
      const further = heldWords(asked, words, areApart).map(({ number, right }, at) => {
        const own = asked.further?.[at]
        const { held = right, isNeedless = false } = (own && correctionOf(own, [...edits, ...ownEdits])) ?? {}
        const same = asked.changes?.find(
          ({ isInOther, passage }) => isInOther === own?.isInOther && isEitherIn(passage, own?.passage ?? ''),
        )
        return { number, right: held, sameAs: (isNeedless && same?.number) || null }
      })
      return { words, further, ...(finallyBetter !== undefined && { better: finallyBetter }) }
    })
  }
  return run
}

/** Plays it to its end, though no last word arrives, or none of that seat. */
export async function playUnheard(run: QuestionRun, slot?: SeatSlot): Promise<void> {
  run.script.hold({ phase: 'source_confirm', ...(slot && { slot }) })
  await run.start()
  await run.pass(90_000)
}

/**
 * The replies as they are read, without the small lines in them, then what is still held against them: the new words, the
 * claim or the reason.
 */
export function readOf({
  version,
}: QuestionRun): readonly [replies: readonly string[], held: readonly string[]] {
  const held = pointsHeld(version).filter(({ isOpen }) => isOpen)
  return [leadingReplies(version).map(({ summary }) => withoutDoubts(summary.lead)), held.map(wordsOf)]
}

function wordsOf(point: Point): string {
  switch (point.kind) {
    case 'premise':
    case 'otherwise':
      return point.reason
    case 'rival':
      return beginningOf(point.summary)
    case 'whole':
      return point.finding.targetClaimId
    case 'claim':
      return point.entry.claim.text
    case 'change':
      return point.edit.text
  }
}
