/**
 * Each push is a whole new view. The parts that did not change stay the very objects that they were, so that the card which
 * shows them can tell at once. Else each card of a long conversation would compare all of it again.
 */
import { sameData } from '../../../shared/basics/same-data'
import type { QuestionView } from '../../../shared/question/view'

export function withKeptParts(before: QuestionView | null, after: QuestionView): QuestionView {
  if (before === null || before.degraded || after.degraded) return after
  const { phases, windows } = after.timing
  return {
    ...after,
    versions: kept(before.versions, after.versions),
    sources: kept(before.sources, after.sources),
    timing: {
      ...after.timing,
      phases: kept(before.timing.phases, phases),
      windows: kept(before.timing.windows, windows),
    },
  }
}

function kept<Part>(before: readonly Part[], after: readonly Part[]): readonly Part[] {
  return after.map((part, place) => {
    const earlier = before[place]
    return earlier !== undefined && sameData(earlier, part) ? earlier : part
  })
}
