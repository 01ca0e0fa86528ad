/** Has pages fetched for a version. The fetches run beside the seat calls; later steps wait for them. */
import type { VersionState } from '../../../../shared/question/version-state'
import { USER_URL_WAIT_MS, userUrlsOf, userWrittenTexts } from '../../../../shared/rules/user-addresses'
import { settledWithin } from '../../runner/waiting'
import type { Stage } from './stage'

/** Every fetch that was started for the version, ended or not. */
export function pendingPages(stage: Stage, state: VersionState): Promise<unknown>[] {
  const { questionVersion } = state.snapshot
  const pending = stage.registrations.get(questionVersion) ?? []
  stage.registrations.set(questionVersion, pending)
  return pending
}

type FetchOptions = {
  /** A page that is on its way when the window ends still counts as long as the version does. */
  readonly keepLate: boolean
}

/** Fetches pages for which the later steps wait. */
export function registerPages(
  stage: Stage,
  state: VersionState,
  addresses: readonly string[],
  options: FetchOptions,
): Promise<unknown> {
  const registration = fetchPages(stage, state, addresses, options)
  pendingPages(stage, state).push(registration)
  return registration
}

/** Fetches the addresses one after another, and none once the window is over. */
export function fetchPages(
  stage: Stage,
  state: VersionState,
  addresses: readonly string[],
  { keepLate }: FetchOptions,
): Promise<unknown> {
  const window = stage.runner.windowSignal
  return (
    stage.registry
      .register(
        addresses,
        state.snapshot.questionVersion,
        ({ sourceId, status }) => stage.tell(state, { type: 'source_registered', sourceId, status }),
        () => stage.isCurrent(state) && !window.aborted,
        () => keepLate && stage.isCurrent(state),
      )
      // The question goes on without the page.
      .catch(() => null)
  )
}

/** Another page would have a written synthesis bought again. */
export function isWritten({ synthesis, answer }: VersionState): boolean {
  return synthesis !== null || answer !== null
}

/** Fetches the addresses that the user wrote, side by side, and gives them a while to arrive. */
export async function registerUserUrls(stage: Stage, state: VersionState): Promise<void> {
  const { registry, runner } = stage
  const { read } = userUrlsOf(userWrittenTexts(state.snapshot), registry.pageAllowance)
  registry.setUserAddresses(read)
  if (read.length === 0 || !registry.fetchesPages || isWritten(state)) return
  const fetches = read.map((address) => registerPages(stage, state, [address], { keepLate: false }))
  await settledWithin(Promise.all(fetches), USER_URL_WAIT_MS, runner.windowSignal, stage.sleep)
}
