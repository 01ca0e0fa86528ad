/**
 * The other seat reviews the synthesis and the organiser revises it, until nothing is left to mend.
 * - A review counts only for the exact text that it read, so every revision is reviewed again.
 * - If the organiser keeps its text against an objection, its reasons are reviewed too, once.
 * - Each result goes into the version at once, so a later window asks only for what is missing.
 */
import type { DeepSynthesis, SynthesisReview } from '../../../../shared/question/answer/deep-synthesis'
import { otherSlot } from '../../../../shared/question/vocabulary'
import { answersTo, itemText, openItems, reviewIsClean } from '../../../../shared/rules/deep-answer'
import type { SeatRequest } from '../../../seats/seat-request'
import { sameContent, synthesisHash } from '../../answer/synthesis/synthesis-hash'
import { parseIncrementalReview } from '../../answer/synthesis/synthesis-review'
import { type RevisionMode, reviseRequest, revisionModeFor } from '../../prompts/requests/organize'
import { incrementalReviewRequest } from '../../prompts/requests/review'
import { boundReview } from '../../version/synthesis-state'
import { note } from '../../version/version-state'
import { askSeat, recorded } from '../ask-seat'
import { parseRevision, withReasons } from './revision'
import type { DeepWork } from './synthesis-inputs'
import { raiseThesis, thesisItems } from './thesis'

/** How long a seat may think again about an objection that the organiser does not follow. */
const SECOND_LOOK_MS = 180_000

/** What the organiser is asked to mend. */
type RevisionTask = {
  readonly synthesis: DeepSynthesis
  readonly review: SynthesisReview
  readonly hostItems: readonly string[]
}

/** The synthesis in its final form. The loop ends, since revisions are counted and the thesis is raised only once. */
export async function reviewAndRevise(
  work: DeepWork,
  synthesis: DeepSynthesis,
): Promise<DeepSynthesis | 'interrupted'> {
  const { version, budget } = work
  const review = boundReview(version, synthesis) ?? (await askForReview(work, synthesis))
  if (review === 'interrupted') return 'interrupted'
  if (review === null) return synthesis

  const { kept } = synthesis.revision ?? {}
  const isSecondLook = kept !== undefined
  // If the reviewer upholds an objection against the organiser's reasons, the organiser gets one more revision. It gets
  // another one if the review also says something new, such as that the text still doubts what nobody doubts any more.
  const isNew = isSecondLook && openItems(review).some((item) => answersTo(itemText(item), kept).length === 0)
  const maxRevisions = budget.maxRevisions + Number(isSecondLook) + Number(isNew)
  const isDue = !reviewIsClean(review) && version.revisions < maxRevisions
  const { problems, items: hostItems } = thesisItems(synthesis, version)
  if (!isDue && problems.length === 0) return synthesis
  if (problems.length > 0) raiseThesis(version, version.organizer, problems)

  const task = { synthesis, review: isDue ? review : withoutItems(review), hostItems }
  const mode = revisionModeFor(synthesis)
  let revised = await askForRevision(work, task, mode)
  if (revised === 'unusable' && isDue && mode === 'patch') revised = await askForRevision(work, task, 'full')
  if (revised === 'interrupted') return 'interrupted'
  if (revised === 'unusable' || revised === 'failed') {
    if (isDue && !isSecondLook) note(version, 'revision_not_done')
    return synthesis
  }

  version.synthesis = revised
  // Mending the thesis alone does not use up the revision that a review may still call for.
  if (isDue) version.revisions += 1
  // Both seats have thought again, the text is unchanged, and the reviewer has read it: nothing is left to ask.
  if (isSecondLook && sameContent(revised, synthesis)) return revised
  return reviewAndRevise(work, revised)
}

async function askForReview(
  work: DeepWork,
  synthesis: DeepSynthesis,
): Promise<SynthesisReview | null | 'interrupted'> {
  const { version, checked, crossChecks, sources, budget, analyses } = work
  const reviewer = otherSlot(version.organizer)
  const hash = synthesisHash(synthesis)
  const request = incrementalReviewRequest(
    version.snapshot,
    reviewer,
    synthesis,
    hash,
    checked,
    crossChecks,
    sources,
    budget,
    { analyses, lastReview: version.reviews.at(-1) },
  )
  const review = await ask(
    work,
    synthesis,
    request,
    (reply) => recorded(version, parseIncrementalReview(reply, reviewer, synthesis)).review,
  )
  if (review !== null && review !== 'interrupted') version.reviews.push(review)
  return review
}

/** "unusable": the seat replied with something that cannot be applied. "failed": it did not reply. */
async function askForRevision(
  work: DeepWork,
  { synthesis, review, hostItems }: RevisionTask,
  mode: RevisionMode,
): Promise<DeepSynthesis | 'unusable' | 'failed' | 'interrupted'> {
  const { version, checked, crossChecks, sources, budget, analyses, reading } = work
  const { snapshot, organizer } = version
  const shape = synthesis.structure === undefined ? 'paragraphs' : 'structure'
  const request = reviseRequest(
    snapshot,
    organizer,
    synthesis,
    review,
    checked,
    crossChecks,
    sources,
    budget,
    mode,
    { analyses, shape, hostItems },
  )

  let replied = false
  const revised = await ask(work, synthesis, request, (reply) => {
    replied = true
    const { outcome } = recorded(
      version,
      parseRevision(reply, organizer, snapshot.questionVersion, checked, reading, synthesis),
    )
    if ('synthesis' in outcome) return withReasons(outcome.synthesis, synthesis, review, reply)
    version.diagnostics.push({
      code: 'revision_patch_unusable',
      slot: organizer,
      detail: `${mode}: ${outcome.unusable}`,
    })
    return null
  })
  return revised ?? (replied ? 'unusable' : 'failed')
}

/**
 * Asks a seat. Once the organiser has said why it keeps its text, the answer can do without another reply. Then only the
 * user's own stop leaves it unfinished, since the user can continue after that.
 */
async function ask<Value extends object>(
  { runner, version }: DeepWork,
  synthesis: DeepSynthesis,
  request: SeatRequest,
  parse: (reply: unknown) => Value | null,
): Promise<Value | null | 'interrupted'> {
  if (synthesis.revision?.kept === undefined) return askSeat(runner, version, request, parse)
  const result = await askSeat(runner, version, request, parse, {
    isNeeded: false,
    deadline: runner.deadlineAfter(SECOND_LOOK_MS),
  })
  return result === 'interrupted' && version.stoppedBy !== 'user' ? null : result
}

/** For a revision of the thesis alone: the organiser must change nothing else. */
function withoutItems({ reviewer, questionVersion, textHash }: SynthesisReview): SynthesisReview {
  return {
    reviewer,
    questionVersion,
    textHash,
    newFacts: [],
    changedConditions: [],
    disagreementAsConsensus: [],
  }
}
