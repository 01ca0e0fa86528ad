/** Gives a deep version its answer: of the organiser's synthesis, or, where there is none, of the seats' own replies. */
import type { DeepSynthesis, SynthesisParagraph } from '../../../../shared/question/answer/deep-synthesis'
import type { AnswerClaim, FirstAnswer } from '../../../../shared/question/answer/first-answer'
import type { NoticeCode, VersionState } from '../../../../shared/question/version-state'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { leadingReplies } from '../../../../shared/rules/dispute'
import { pointText, wholeReply } from '../../../../shared/rules/summaries'
import { deepAnswer } from '../../answer/synthesis/deep-answer'
import { joinParagraphs } from '../../answer/synthesis/paragraph-synthesis'
import { sourcePlaceholders } from '../../answer/synthesis/synthesis-checks'
import { standingReview } from '../../version/synthesis-state'
import { clearStop, note } from '../../version/version-state'
import type { Voices } from '../../version/voices'

/** The synthesis becomes the answer, with a notice unless the other seat approved exactly this text. */
export function layOutSynthesis(version: VersionState, synthesis: DeepSynthesis): void {
  const { organizer, revisions } = version
  const answer = deepAnswer(
    synthesis,
    organizer,
    otherSlot(organizer),
    standingReview(version, synthesis),
    revisions,
  )
  version.answer = answer
  if (answer.review === 'missing') note(version, 'final_review_missing')
  if (answer.review === 'open_items') note(version, 'final_review_open_items')
}

/**
 * The host's own layout: the reply that leads, or both where neither does, and behind it what the pages put right. It
 * invents no text, and nobody has reviewed it. The version's synthesis stays as it is.
 */
export function layOutDeepDefault(
  version: VersionState,
  citable: ReadonlySet<string>,
  notice: NoticeCode,
  authors: Voices['authors'],
): void {
  const answers = leadingReplies(version).flatMap(({ slot }) => version.initial[slot] ?? [])
  const paragraphs = [
    ...answers.map((answer) => {
      const text = replyText(answer)
      return hostParagraph(
        answers.length > 1 ? `**${authors[answer.slot]}**\n\n${text}` : text,
        answer.claims.filter(({ claimId }) => !isReplaced(version, claimId)),
        sourcePlaceholders(text),
        citable,
      )
    }),
    ...(version.checked ?? [])
      .filter(({ source, replacedBy }) => source !== undefined && replacedBy === undefined)
      .map(({ claim }) => hostParagraph(claim.text, [claim], [], citable)),
  ]
  const synthesis: DeepSynthesis = {
    questionVersion: version.snapshot.questionVersion,
    text: joinParagraphs(paragraphs),
    decisionConditions: null,
    modelProvidedLinks: [],
    usedClaimIds: paragraphs.flatMap((paragraph) => paragraph.claimIds),
    citeSourceIds: [...new Set(paragraphs.flatMap((paragraph) => paragraph.sourceIds))],
    paragraphs,
    equivalentClaims: [],
  }
  version.answer = {
    ...deepAnswer(synthesis, version.organizer, otherSlot(version.organizer), null, 0),
    replyFrom: answers.map(({ slot }) => slot),
  }
  clearStop(version)
  version.diagnostics.push({ code: 'organizer_host_layout', slot: null, detail: notice })
  note(version, notice)
}

function replyText(answer: FirstAnswer): string {
  const { lead, points } = wholeReply(answer)
  return [lead, ...points.map(pointText)].join('\n\n')
}

function isReplaced({ checked }: VersionState, claimId: string): boolean {
  return (checked ?? []).some(
    ({ claim, replacedBy }) => claim.claimId === claimId && replacedBy !== undefined,
  )
}

function hostParagraph(
  text: string,
  claims: readonly AnswerClaim[],
  cited: readonly string[],
  citable: ReadonlySet<string>,
): SynthesisParagraph {
  const sourceIds = new Set([...cited, ...claims.flatMap(({ evidenceIds }) => evidenceIds)])
  return {
    text,
    correctionOf: [],
    claimIds: claims.map(({ claimId }) => claimId),
    sourceIds: [...sourceIds].filter((id) => citable.has(id)),
  }
}
