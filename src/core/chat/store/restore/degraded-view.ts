/** What can still be shown of a question whose state cannot be trusted: its plain texts, whatever else is damaged. */
import { isRecord } from '../../../../shared/basics/is-record'
import { itemsOf } from '../../../../shared/basics/items-of'
import type { DegradedBlock, DegradedView } from '../../../../shared/question/view'
import { IN_TEXT } from '../../../../shared/rules/dispute'
import { type Fields, fieldsOf } from '../validation/values'

const MAX_ADDITIONS = 50
const MAX_BLOCKS = 120
/**
 * Holds for each text by itself, not for the sum of them.
 */
const MAX_TEXT = 20_000
/**
 * Widened to `unknown` so that `has` can be asked about a `kind` straight from the file, whatever
 * its type.
 */
const PUT_RIGHT: ReadonlySet<unknown> = IN_TEXT

/** Null when not even the question's text is left. Takes any JSON value, and never throws. */
export function degradedView(stored: unknown): DegradedView | null {
  const snapshot = fieldsOf(fieldsOf(stored).snapshot)
  // Entries that are no records go first, so `versions[0]` below is the first usable version and
  // not a null in its place.
  const versions = itemsOf(fieldsOf(stored).versions).filter(isRecord)
  const question = plain(snapshot.question) ?? plain(fieldsOf(versions[0]?.snapshot).question)
  if (question === null) return null

  // When no version has anything to show, `answered` stays undefined; the answer is then an empty
  // list and its version null, and the question is still shown.
  const answered = versions.findLast((version) => versionBlocks(version).length > 0)
  const { questionVersion } = fieldsOf(answered?.snapshot)
  return {
    question,
    additions: itemsOf(snapshot.additions)
      .flatMap((addition) => plain(fieldsOf(addition).text) ?? [])
      .slice(0, MAX_ADDITIONS),
    answer: versionBlocks(answered),
    answerVersion:
      typeof questionVersion === 'number' && Number.isInteger(questionVersion) ? questionVersion : null,
  }
}

/** The reply comes first. */
export function versionBlocks(version: unknown): DegradedBlock[] {
  // A synthesis is read only when the answer is no record. Within an answer, text that is not
  // blank decides before `tier` does.
  const { answer, synthesis } = fieldsOf(version)
  const blocks: DegradedBlock[] = []
  if (isRecord(answer)) {
    summaryBlocks(answer.summary, blocks)
    if (plain(answer.text) !== null) textBlock(answer, blocks)
    else if (answer.tier === 'single') singleBlocks(answer, blocks)
    else quickBlocks(answer, blocks)
  } else if (isRecord(synthesis)) {
    summaryBlocks(synthesis.summary, blocks)
    textBlock(synthesis, blocks)
  }
  // The cut falls on the end of the list, so the summary is kept and the last disputed claims are
  // lost first.
  return blocks.slice(0, MAX_BLOCKS)
}

export function summaryBlocks(summary: unknown, blocks: DegradedBlock[]): void {
  const { lead, points } = fieldsOf(summary)
  addBlock(blocks, lead)
  for (const point of recordsOf(points)) addBlock(blocks, point.text, plain(point.heading))
}

/** A deep answer that is one statement has the same words in both. */
function textBlock({ text, summary }: Fields, blocks: DegradedBlock[]): void {
  if (text !== fieldsOf(summary).lead) addBlock(blocks, text)
}

/**
 * Must run after `summaryBlocks` on the same list: `blocks.length` is how it knows that a summary
 * was shown. A page whose summary gave nothing is treated as an ordinary quick answer, with its
 * sections and all its disputed claims.
 */
export function quickBlocks(answer: Fields, blocks: DegradedBlock[]): void {
  const titles = groupTitles(answer.groups)
  const titleOf = (item: Fields) => titles.get(item.claimId) ?? null
  // Below a reply that stands alone, the claims only say again what it says.
  const isReply = answer.page === true && blocks.length > 0
  const sections = isReply ? [] : recordsOf(answer.sections)
  const disputed = recordsOf(answer.disagreements).filter((item) => !isReply || isOpen(item, answer))
  for (const item of sections.flatMap((section) => recordsOf(section.items))) {
    addBlock(blocks, item.text, titleOf(item))
  }
  for (const item of disputed) addBlock(blocks, item.text, titleOf(item), { disputed: true })
}

/** Whether the disputed claim is one of the reply, and was not put right there. */
function isOpen({ claimId, owner }: Fields, { summaryFrom, summaryEdits }: Fields): boolean {
  // Suppose the summary is from seat `A` and a `corrected` edit names claim `a`. A dispute over
  // `a` is dropped, one over `b` owned by `A` stays, and one owned by `B` is dropped because the
  // reply does not rest on that seat.
  const corrected = recordsOf(summaryEdits)
    .filter(({ kind }) => PUT_RIGHT.has(kind))
    .flatMap(({ claimIds }) => itemsOf(claimIds))
  return itemsOf(summaryFrom).includes(owner) && !corrected.includes(claimId)
}

export function singleBlocks(answer: Fields, blocks: DegradedBlock[]): void {
  for (const text of singleTexts(answer)) addBlock(blocks, text)
}

function singleTexts({ page, summary, conclusion, analysis, claims }: Fields): readonly unknown[] {
  // `summaryBlocks` has already added the lead of such a page, so the conclusion only stands in
  // when there is none. With a lead this gives null and the analysis, and `addBlock` drops the
  // null.
  if (page === true) return [plain(fieldsOf(summary).lead) === null ? conclusion : null, analysis]
  // Outside a page, an analysis replaces the conclusion and the claims instead of joining them.
  if (plain(analysis) !== null) return [analysis]
  return [conclusion, ...recordsOf(claims).map(({ text }) => text)]
}

/** By claim id. */
function groupTitles(groups: unknown): Map<unknown, string> {
  const titles = new Map<unknown, string>()
  for (const group of recordsOf(groups)) {
    const title = plain(group.title)
    if (title === null) continue
    // A later group overwrites an earlier one for the same claim. Ids that are no strings are left
    // out, so an item without a `claimId` cannot find a title under `undefined`.
    for (const claimId of itemsOf(group.claimIds)) if (typeof claimId === 'string') titles.set(claimId, title)
  }
  return titles
}

function addBlock(
  blocks: DegradedBlock[],
  value: unknown,
  heading: string | null = null,
  mark: Pick<DegradedBlock, 'disputed'> = {},
): void {
  // The one gate for every block: callers pass raw values, and anything that is not text, or is
  // blank, adds nothing. `disputed` is absent, not false, on an unmarked block.
  const text = plain(value)
  if (text !== null) blocks.push({ heading, text, ...mark })
}

function recordsOf(value: unknown): Fields[] {
  return itemsOf(value).filter(isRecord)
}

function plain(value: unknown): string | null {
  // Trimming only decides whether the text is blank; what is returned keeps its outer spaces.
  return typeof value === 'string' && value.trim() !== '' ? value.slice(0, MAX_TEXT) : null
}
