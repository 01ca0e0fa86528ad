/** The cite buttons after a claim or a paragraph. */
import type { VersionState } from '../../../shared/question/version-state'
import type { QuestionView } from '../../../shared/question/view'
import { type CitingParagraph, citeWarn } from '../../selectors/sources/cite-warning'
import { isSourceId } from '../../selectors/sources/links'
import { Cite } from '../sources/cite'

type CitesProps = {
  readonly view: QuestionView
  readonly version: VersionState
  /** Evidence of any kind; only sources get a button, and each one once. */
  readonly ids: readonly string[]
  readonly claimIds?: readonly string[]
  readonly paragraph?: CitingParagraph
  readonly onCite: (sourceId: string) => void
}

export function Cites({ view, version, ids, claimIds, paragraph, onCite }: CitesProps) {
  return [...new Set(ids)]
    .filter(isSourceId)
    .map((id) => (
      <Cite key={id} sourceId={id} warn={citeWarn(view, version, id, claimIds, paragraph)} onCite={onCite} />
    ))
}
