/** Writes a structured synthesis as the paragraphs and the summary that every deep synthesis has. */
import type {
  DeepStructure,
  ItemHead,
  StructureDisagreement,
  StructureProposal,
} from '../../../../../shared/question/answer/deep-structure'
import type { SynthesisParagraph } from '../../../../../shared/question/answer/deep-synthesis'
import type { Summary } from '../../../../../shared/question/answer/first-answer'
import { joinParagraphs } from '../paragraph-synthesis'

export function deriveLegacy(structure: DeepStructure): {
  summary: Summary
  paragraphs: SynthesisParagraph[]
  text: string
} {
  const { thesis, insights } = structure
  const body = bodyOf(structure)
  const points = body.length === 0 ? [] : insights.map(({ title, text }) => ({ heading: title, text }))
  const paragraphs = body.length === 0 ? withoutBody(structure) : body
  return { summary: { lead: thesis, points }, paragraphs, text: joinParagraphs(paragraphs) }
}

/** Everything but the thesis and the insights, which then are the summary. */
function bodyOf({
  proposals,
  risks,
  disagreements,
  sequence,
  topThree,
}: DeepStructure): SynthesisParagraph[] {
  const body = [
    ...proposals.map((item, index) => paragraph(proposalText(item, index + 1), item)),
    ...risks.map((item) => paragraph(titled(item.title, item.text), item)),
    ...disagreements.map((item) => paragraph(disagreementText(item), item)),
  ]
  if (sequence.length > 0) {
    const sourceIds = [...new Set(sequence.flatMap((step) => step.sourceIds))]
    body.push(paragraph(bullets(sequence.map((step) => titled(step.when, step.text))), { sourceIds }))
  }
  if (topThree.length > 0) {
    const names = new Map(proposals.map(({ id, name }) => [id, name]))
    const picks = topThree.map(({ proposalId, reason }) =>
      titled(names.get(proposalId) ?? proposalId, reason),
    )
    body.push(paragraph(bullets(picks), {}))
  }
  return body
}

function withoutBody({ thesis, insights }: DeepStructure): SynthesisParagraph[] {
  if (insights.length === 0) return [paragraph(thesis, {})]
  return insights.map((item) => paragraph(titled(item.title, item.text), item))
}

function paragraph(
  text: string,
  { claimIds = [], sourceIds = [], correctionOf = [] }: Partial<ItemHead>,
): SynthesisParagraph {
  return { text, claimIds, sourceIds, correctionOf }
}

function proposalText(item: StructureProposal, number: number): string {
  const { name, summary, how, cost, precedent, firstStep } = item
  return blocks([titled(`${number}. ${name}`, summary), bullets([how, cost, precedent, firstStep])])
}

function disagreementText({ question, stances, settledBy }: StructureDisagreement): string {
  return blocks([bold(question), bullets(stances.map(({ label, quote }) => `${label}: ${quote}`)), settledBy])
}

function bold(text: string): string {
  return `**${text.replaceAll('**', '')}**`
}

/** Behind a title, the list or table that a text begins with would be none. */
function titled(title: string, text: string): string {
  if (title === '') return text
  return `${bold(title)}${text.includes('\n') ? '\n\n' : ' '}${text}`
}

function blocks(parts: readonly string[]): string {
  return parts.filter((part) => part !== '').join('\n\n')
}

/** All lines of a part belong to its bullet: at the margin, the end of its code would turn what follows into code. */
function bullets(parts: readonly (string | null)[]): string {
  return parts.flatMap((part) => (part ? `- ${part.replaceAll(/\n(?=.)/g, '\n  ')}` : [])).join('\n')
}
