/** The hash that binds a review, an approval and a revision to one exact deep synthesis. */
import type { DeepSynthesis, SynthesisRevision } from '../../../../shared/question/answer/deep-synthesis'
import { sha256Hex } from '../../../files/sha256'

type ReviewedContent = Pick<
  DeepSynthesis,
  'text' | 'decisionConditions' | 'citeSourceIds' | 'summary' | 'structure' | 'news'
> & { readonly revision?: Pick<SynthesisRevision, 'kept'> }

/** SHA-256 of the text's UTF-8 bytes, as lower-case hexadecimal digits. */
export function textHash(text: string): string {
  return sha256Hex(text)
}

export function synthesisHash(synthesis: ReviewedContent): string {
  const { text, decisionConditions, citeSourceIds, summary, structure, revision, news } = synthesis
  const { kept } = revision ?? {}
  // Saved questions hold these hashes: the fields' order must stay, and those that are absent are left out.
  return textHash(JSON.stringify({ text, decisionConditions, citeSourceIds, summary, structure, kept, news }))
}

/** Whether the user would read the same in both: the order of the cited sources says nothing. */
export function sameContent(one: ReviewedContent, other: ReviewedContent): boolean {
  const hashOf = (synthesis: ReviewedContent) =>
    synthesisHash({ ...synthesis, citeSourceIds: [...synthesis.citeSourceIds].sort(), revision: {} })
  return hashOf(one) === hashOf(other)
}
