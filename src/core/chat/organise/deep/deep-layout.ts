/** Gives a deep version its answer: of the organiser's synthesis, or, where there is none, of the seats' own texts. */
import type { DeepSynthesis, SynthesisParagraph } from '../../../../shared/question/answer/deep-synthesis'
import type { NoticeCode, VersionState } from '../../../../shared/question/version-state'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { deepAnswer } from '../../answer/synthesis/deep-answer'
import { joinParagraphs } from '../../answer/synthesis/paragraph-synthesis'
import { boundReview } from '../../version/synthesis-state'
import { clearStop, note, present } from '../../version/version-state'
import { inDefaultOrder } from '../quick/quick-plan'

/** The synthesis becomes the answer, with a notice unless the other seat approved exactly this text. */
export function layOutSynthesis(state: VersionState, synthesis: DeepSynthesis): void {
  const { organizer, revisions } = state
  const answer = deepAnswer(
    synthesis,
    organizer,
    otherSlot(organizer),
    boundReview(state, synthesis),
    revisions,
  )
  state.answer = answer
  if (answer.review === 'missing') note(state, 'final_review_missing')
  if (answer.review === 'open_items') note(state, 'final_review_open_items')
}

/** The host's own layout invents no text, and nobody has reviewed it. The version's synthesis stays as it is. */
export function layOutDeepDefault(
  state: VersionState,
  citable: ReadonlySet<string>,
  notice: NoticeCode,
): void {
  const paragraphs = hostParagraphs(state, citable)
  const synthesis: DeepSynthesis = {
    questionVersion: state.snapshot.questionVersion,
    text: joinParagraphs(paragraphs),
    decisionConditions: null,
    modelProvidedLinks: [],
    usedClaimIds: paragraphs.flatMap((paragraph) => paragraph.claimIds),
    citeSourceIds: [...new Set(paragraphs.flatMap((paragraph) => paragraph.sourceIds))],
    paragraphs,
    equivalentClaims: [],
  }
  state.answer = deepAnswer(synthesis, state.organizer, otherSlot(state.organizer), null, 0)
  clearStop(state)
  state.diagnostics.push({ code: 'organizer_host_layout', slot: null, detail: notice })
  note(state, notice)
}

/** One paragraph for each checked claim that still stands; without any, one for each seat's conclusion. */
function hostParagraphs(state: VersionState, citable: ReadonlySet<string>): SynthesisParagraph[] {
  const standing = (state.checked ?? []).filter((row) => row.replacedBy === undefined)
  if (standing.length === 0) {
    return present(state.initial).map(({ conclusion }) => ({
      text: conclusion,
      correctionOf: [],
      claimIds: [],
      sourceIds: [],
    }))
  }
  return inDefaultOrder(standing).map(({ claim }) => ({
    text: claim.text,
    correctionOf: [],
    claimIds: [claim.claimId],
    sourceIds: claim.evidenceIds.filter((id) => citable.has(id)),
  }))
}
