/** The body of a deep answer as plain text, followed by what stays disputed and what the re-check left open. */
import type { DeepAnswer, SynthesisParagraph } from '../../../shared/question/answer/deep-synthesis'
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { otherSlot } from '../../../shared/question/vocabulary'
import { claimTally } from '../../selectors/marks'
import type { Translate } from '../../texts/i18n'
import { attribution, markedClaims, writtenSourceIds } from '../bodies/paragraph-claims'
import { objection } from '../bodies/row-notes'
import { reservationLines } from '../model/reservations'
import { templateSeatName } from '../model/seats'
import { heldPoints } from '../model/verdict'
import { blocks, bullet, citeSuffixes, indent, markSuffix, originLines, plainText } from './lines'
import { structureText } from './structure-text'

export function deepText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  answer: DeepAnswer,
): string {
  // Each part returns an empty string when it has nothing to say, and `blocks` then leaves it out
  // together with its blank line.
  return blocks([
    bodyText(t, view, version, answer),
    disputedText(t, view, version),
    reviewText(t, view, version, answer),
  ])
}

/**
 * Takes the richest form the answer has: its structure, else its paragraphs, else the bare text.
 * Only the bare text gets a tally of the used claims, as it has no paragraphs to carry
 * attributions and marks.
 */
function bodyText(t: Translate, view: QuestionView, version: VersionState, answer: DeepAnswer): string {
  const { structure, paragraphs = [] } = answer
  if (structure) return structureText(t, view, version, structure)
  if (paragraphs.length === 0) {
    return blocks([
      plainText(t, view, answer.text),
      t('chat.deep.tally', claimTally(version, answer.usedClaimIds)),
    ])
  }
  return blocks(paragraphs.map((paragraph) => paragraphText(t, view, version, answer, paragraph)))
}

function paragraphText(
  t: Translate,
  view: QuestionView,
  version: VersionState,
  { organizer }: DeepAnswer,
  paragraph: SynthesisParagraph,
): string {
  // Sources that the text already cites are not cited again at its end: with S1 and S2 listed and
  // S1 in the text, only S2 is added.
  const written = writtenSourceIds(paragraph.text)
  const claims = markedClaims(version, paragraph)
  const lines = [
    `${plainText(t, view, paragraph.text)}${citeSuffixes(paragraph.sourceIds.filter((id) => !written.includes(id)))}`,
    attribution(t, view, version, paragraph) ?? templateSeatName(view, version, organizer, 'organize'),
    ...claims.flatMap(({ source }) => originLines(t, view, source)),
  ]
  // The marks of all the paragraph's claims close its last line, which is the attribution, or the
  // last origin line if a claim has one.
  return `${lines.join('\n')}${markSuffix(t, view, version, claims)}`
}

function disputedText(t: Translate, view: QuestionView, version: VersionState): string {
  // Held points of other kinds, such as changes, are passed over here.
  const disputed = heldPoints(view, version).flatMap((point) => (point.kind === 'claim' ? point.entry : []))
  if (disputed.length === 0) return ''
  const lines = disputed.flatMap((entry) => {
    const { claim, owner, mark, finding } = entry
    const line = bullet(`${claim.text}${markSuffix(t, view, version, [entry])}`)
    // Without a finding there is no objection to quote, so the claim stands with its mark alone.
    if (finding === null) return [line]
    // The objection is put in the name of the seat opposite the claim's owner, in its checking
    // role.
    const reviewer = templateSeatName(view, version, otherSlot(owner), 'check')
    const { checkableReason: reason, proposedCorrection } = finding
    return [line, ...objection(t, reviewer, mark, { reason, proposedCorrection }).map(indent)]
  })
  return [t('chat.quick.disputes'), ...lines].join('\n')
}

function reviewText(t: Translate, view: QuestionView, version: VersionState, answer: DeepAnswer): string {
  // A missing review is said outright and ends here, so that it does not look like a review
  // without reservations, which yields no text.
  if (answer.review === 'missing') return t('chat.deep.unreviewed')
  const lines = reservationLines(t, view, version, answer)
  if (lines.length === 0) return ''
  // Further lines of a reservation are indented by two spaces to stand under the text of its
  // bullet, not under the dash.
  return [t('chat.deep.reservations'), ...lines.map((line) => bullet(line.replaceAll('\n', '\n  ')))].join(
    '\n',
  )
}
