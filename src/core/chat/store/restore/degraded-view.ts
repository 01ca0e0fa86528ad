/** What can still be shown of a question whose state cannot be trusted: its plain texts, whatever else is damaged. */
import { isRecord } from '../../../../shared/basics/is-record'
import { itemsOf } from '../../../../shared/basics/items-of'
import type { DegradedBlock, DegradedView } from '../../../../shared/question/view'
import { type Fields, fieldsOf } from '../validation/values'

const MAX_ADDITIONS = 50
const MAX_BLOCKS = 120
const MAX_TEXT = 20_000

/** Null when not even the question's text is left. Takes any JSON value, and never throws. */
export function degradedView(stored: unknown): DegradedView | null {
  const snapshot = fieldsOf(fieldsOf(stored).snapshot)
  const versions = itemsOf(fieldsOf(stored).versions).filter(isRecord)
  const question = plain(snapshot.question) ?? plain(fieldsOf(versions[0]?.snapshot).question)
  if (question === null) return null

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

export function versionBlocks(version: unknown): DegradedBlock[] {
  const { answer, synthesis } = fieldsOf(version)
  const blocks: DegradedBlock[] = []
  if (isRecord(answer)) {
    summaryBlocks(answer.summary, blocks)
    if (plain(answer.text) !== null) addBlock(blocks, answer.text)
    else if (answer.tier === 'single') singleBlocks(answer, blocks)
    else quickBlocks(answer, blocks)
  } else if (isRecord(synthesis)) {
    summaryBlocks(synthesis.summary, blocks)
    addBlock(blocks, synthesis.text)
  }
  return blocks.slice(0, MAX_BLOCKS)
}

export function summaryBlocks(summary: unknown, blocks: DegradedBlock[]): void {
  const { lead, points } = fieldsOf(summary)
  addBlock(blocks, lead)
  for (const point of recordsOf(points)) addBlock(blocks, point.text, plain(point.heading))
}

export function quickBlocks(answer: Fields, blocks: DegradedBlock[]): void {
  const titles = groupTitles(answer.groups)
  const titleOf = (item: Fields) => titles.get(item.claimId) ?? null
  for (const item of recordsOf(answer.sections).flatMap((section) => recordsOf(section.items))) {
    addBlock(blocks, item.text, titleOf(item))
  }
  for (const item of recordsOf(answer.disagreements)) {
    addBlock(blocks, item.text, titleOf(item), { disputed: true })
  }
}

export function singleBlocks(answer: Fields, blocks: DegradedBlock[]): void {
  const texts =
    plain(answer.analysis) === null
      ? [answer.conclusion, ...recordsOf(answer.claims).map((claim) => claim.text)]
      : [answer.analysis]
  for (const text of texts) addBlock(blocks, text)
}

/** By claim id. */
function groupTitles(groups: unknown): Map<unknown, string> {
  const titles = new Map<unknown, string>()
  for (const group of recordsOf(groups)) {
    const title = plain(group.title)
    if (title === null) continue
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
  const text = plain(value)
  if (text !== null) blocks.push({ heading, text, ...mark })
}

function recordsOf(value: unknown): Fields[] {
  return itemsOf(value).filter(isRecord)
}

function plain(value: unknown): string | null {
  return typeof value === 'string' && value.trim() !== '' ? value.slice(0, MAX_TEXT) : null
}
