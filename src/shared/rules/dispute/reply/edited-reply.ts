/**
 * The text of a reply with what the checks change in it. A change that both AIs agree on is made. In a disputed place the
 * version is read that could harm nobody, and a small line under it tells the other view.
 */
import { Changes } from '../../../markdown/changes'
import { withDoubts } from '../../../markdown/doubt-lines'
import { inSentence } from '../../../markdown/in-sentence'
import { sheetOf } from '../../../markdown/sheet'
import type { Summary } from '../../../question/answer/first-answer'
import type { EditKind, ShownEdit } from '../../../question/checks'
import type { VersionState } from '../../../question/version-state'
import type { SeatSlot } from '../../../question/vocabulary'
import { textsOf } from '../../summaries'
import { writtenIn } from '../../written-in'
import { type InMatter, matterOf } from '../changes/matters'
import { isInBeginning, writtenSummary } from '../changes/proposed'
import { upheldEdits } from '../changes/upheld'
import { enterAgreed, placedEdits } from './agreed-changes'
import { disputedPlaces, type PlacedEdit, type Speakers, speakersOn } from './disputed-places'
import { reviewersWords, viewsOn } from './doubt-words'
import { forgottenMistakes, linesOnStuckMistakes } from './known-mistakes'

/** In these the two AIs say different things. */
export const DIFFERING: ReadonlySet<EditKind> = new Set(['open', 'careful', 'below'])

export type ReadEdit = ShownEdit & InMatter

/** A reply as the user reads it, and what the check did to it. */
export type EditedReply = { readonly summary: Summary; readonly edits: readonly ReadEdit[] }

/**
 * Given the names of the AIs, the text tells what stays in dispute. `isBesideOther`: both replies are read since they say the
 * opposite. Then the text tells only of further disputes in which its own words could do harm, and the other reply tells the
 * rest.
 */
export function editedReply(
  version: VersionState,
  slot: SeatSlot,
  voices: Speakers | null,
  isBesideOther = false,
): EditedReply {
  const { lead, points } = writtenSummary(version, slot)
  const judged = upheldEdits(version, slot)
  const texts = textsOf({ lead, points })
  const isChinese = writtenIn(texts.join('\n')) === 'zh'
  const sheets = texts.map(sheetOf)
  const changes = new Changes()
  const { agreed, refused } = placedEdits(judged, sheets)
  // Agreed changes are made first: a dispute about the same words has no place any more.
  const made = enterAgreed(agreed, sheets, changes, voices !== null)
  const entered = [...made, ...forgottenMistakes(version, slot, made, sheets)]
  const beginning = judged.filter((edit) => isInBeginning(version, slot, edit))
  const opposed = new Set(beginning.map((edit) => matterOf(edit, judged)))
  const isToldHere = ({ edit }: PlacedEdit) =>
    !isBesideOther || (edit.word?.isRisky === true && !opposed.has(matterOf(edit, judged)))
  const toldElsewhere = refused.filter((each) => !isToldHere(each))
  const disputed = [
    ...disputedPlaces(judged, refused.filter(isToldHere), voices, isChinese, changes),
    ...disputedPlaces(judged, toldElsewhere, null, isChinese, changes),
  ]
  const shown = new Map([...entered, ...disputed].map((each) => [each.edit, shownEdit(slot, each)]))
  const edits = [...new Set([...judged, ...shown.keys()])].flatMap((edit) => shown.get(edit) ?? [])

  const reasons = new Set<string>()
  const doubts = [...disputed, ...linesOnStuckMistakes(entered, sheets)].flatMap((dispute) => {
    const { place, told } = dispute
    const edit = shown.get(dispute.edit)
    if (!voices || !place || !edit || !told) return []
    // Several changes may have the same reason. It is told once.
    const { reason, word } = dispute.matter
    const isKnown = dispute.kind === 'open' && reasons.has(reason) && !word?.isTextRisky
    reasons.add(reason)
    const view = isKnown ? { ...dispute, told: 'words' as const } : dispute
    // The text keeps the old words, or has them in several places. So only the new ones are quoted, and no sentence around them.
    const { around: _, ...bare } = edit
    const words = reviewersWords(dispute.kind === 'below' ? bare : edit, edits)
    const lines = viewsOn(version, words, view, speakersOn(edit, voices), isChinese)
    const text = sheets.indexOf(place.sheet)
    // A line about a heading stands under the text below it.
    const isHeading = text % 2 === 1
    return { text: text + Number(isHeading), at: isHeading ? 0 : changes.placeOf(place), lines }
  })
  const [first = '', ...others] = sheets.map((sheet, index) =>
    withDoubts(
      changes.textOf(sheet),
      doubts.filter(({ text }) => text === index),
    ),
  )
  const pointAt = (index: number) => ({ heading: others[2 * index] ?? '', text: others[2 * index + 1] ?? '' })
  return { summary: { lead: first, points: points.map((_, index) => pointAt(index)) }, edits }
}

function shownEdit(
  slot: SeatSlot,
  { edit: { isAgreed: _, ...edit }, place, kind }: PlacedEdit & Pick<ShownEdit, 'kind'>,
): ReadEdit {
  return { ...edit, ...(place && inSentence(place)), slot, kind }
}
