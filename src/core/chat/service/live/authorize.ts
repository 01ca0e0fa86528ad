/**
 * The step before every run: it must still be wanted and allowed. A seat that failed gets the model that the user has
 * chosen since, and a managed search is made ready.
 */
import { CHAT_SEAT_WEB_SEARCH_SETTING_KEY } from '../../../../shared/settings'
import type { ManagedSearchFactory } from '../../../seats/managed-search'
import { seatSearchFor, webAccessFrom } from '../question-settings'
import type { ServiceCore } from '../service-core'
import { settled } from '../settled'
import type { LiveQuestion } from './live-question'
import { modelsChosenSince, replaceSeat } from './replace-seat'

/** Answers what `run` answers, or null without calling it when the run was stopped before it began. */
export async function authorizeSearch<Outcome>(
  service: ServiceCore,
  live: LiveQuestion,
  run: () => Promise<Outcome>,
): Promise<Outcome | null> {
  const { questionId, operation } = live
  if (operation === null) return null
  const { signal } = operation
  const isActive = () =>
    !signal.aborted && !live.disposed && !live.persistenceError && service.live.get(questionId) === live

  // Without such a seat nothing may be awaited: the question's writes would come in another order.
  for (const replacement of isActive() ? modelsChosenSince(service, live) : []) {
    await replaceSeat(service, live, replacement).catch(() =>
      service.deps.log('chat seat kept its model', { questionId }),
    )
  }
  const factory = service.deps.managedSearchFactory
  if (isActive() && factory !== undefined && live.search !== null) {
    service.assertMayRun(questionId, live)
    await untilAborted(prepareSearch(service, live, factory, { signal, isActive }), signal)
  }
  if (!isActive()) return null
  service.assertMayRun(questionId, live)
  return await run()
}

export async function disposeBroker({ managedSearch }: LiveQuestion): Promise<void> {
  const { broker } = managedSearch
  managedSearch.broker = null
  await settled(() => broker?.dispose())
}

/** Never rejects: a run goes on without a search that cannot be had. */
async function prepareSearch(
  { deps }: ServiceCore,
  live: LiveQuestion,
  factory: ManagedSearchFactory,
  { signal, isActive }: { readonly signal: AbortSignal; readonly isActive: () => boolean },
): Promise<void> {
  const { questionId, tier, managedSearch, searchMode } = live
  const { settings } = deps
  const isPermitted = () =>
    seatSearchFor(webAccessFrom(settings), settings.get(CHAT_SEAT_WEB_SEARCH_SETTING_KEY), tier) !== null
  try {
    if (managedSearch.broker === null) {
      const broker = await factory(questionId, tier, managedSearch.bindings, isPermitted, searchMode)
      if (!isActive()) return await settled(() => broker.dispose())
      managedSearch.broker = broker
    }
    await managedSearch.broker.renewWindow(signal)
  } catch {
    if (!isActive()) return
    await disposeBroker(live)
    deps.log('managed search unavailable', { questionId })
  }
}

function untilAborted(work: Promise<void>, signal: AbortSignal): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      signal.removeEventListener('abort', end)
      resolve()
    }
    signal.addEventListener('abort', end)
    work.then(end, end)
  })
}
