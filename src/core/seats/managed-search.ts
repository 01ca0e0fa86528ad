/** Web searches that the program runs for the seats through a broker, where the vendors' own do not serve. */
import type { QuestionTier } from '../../shared/question/vocabulary'
import type { SearchOriginBindings } from './search-origins'

interface ManagedSearchBroker {
  /** Prepares for one run, which the signal ends. */
  renewWindow(signal: AbortSignal): Promise<void>
  dispose(): Promise<void>
}

export type ManagedSearchState = {
  readonly questionId: string
  broker: ManagedSearchBroker | null
  readonly bindings: SearchOriginBindings
}

/** Whether the question was just asked, or brought back from its file. */
export type SearchMode = 'new' | 'restore'

export type ManagedSearchFactory = (
  questionId: string,
  tier: QuestionTier,
  bindings: SearchOriginBindings,
  isPermitted: () => boolean,
  mode: SearchMode,
) => ManagedSearchBroker | Promise<ManagedSearchBroker>
