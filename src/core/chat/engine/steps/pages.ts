/** Has pages fetched for a version. The fetches run beside the seat calls; later steps wait for them. */
import type { VersionState } from '../../../../shared/question/version-state'
import { USER_URL_WAIT_MS, userUrlsOf, userWrittenTexts } from '../../../../shared/rules/user-addresses'
import { settledWithin } from '../../runner/waiting'
import type { EngineView } from './engine-view'

/** Every fetch that was started for the version, ended or not. */
export function pendingPages(engine: EngineView, version: VersionState): Promise<unknown>[] {
  const { questionVersion } = version.snapshot
  const pending = engine.registrations.get(questionVersion) ?? []
  engine.registrations.set(questionVersion, pending)
  return pending
}

type FetchOptions = {
  /**
   * Whether a page that is still on its way when the window ends is kept, as long as no message has overtaken the version.
   */
  readonly keepLate: boolean
}

/** Fetches pages for which the later steps wait. */
export function registerPages(
  engine: EngineView,
  version: VersionState,
  addresses: readonly string[],
  options: FetchOptions,
): Promise<unknown> {
  const registration = fetchPages(engine, version, addresses, options)
  pendingPages(engine, version).push(registration)
  return registration
}

/** Fetches the addresses one after another, and none once the window is over. */
export function fetchPages(
  engine: EngineView,
  version: VersionState,
  addresses: readonly string[],
  { keepLate }: FetchOptions,
): Promise<unknown> {
  const window = engine.runner.windowSignal
  return (
    engine.registry
      .register(
        addresses,
        version.snapshot.questionVersion,
        ({ sourceId, status }) => engine.tell(version, { type: 'source_registered', sourceId, status }),
        () => engine.isCurrent(version) && !window.aborted,
        () => keepLate && engine.isCurrent(version),
      )
      // The question goes on without the page.
      .catch(() => null)
  )
}

/** Whether the version has a text already. Another page would only have that text written, and paid for, once more. */
export function isWritten({ synthesis, answer }: VersionState): boolean {
  return synthesis !== null || answer !== null
}

/** Fetches the addresses that the user wrote, side by side, and gives them a while to arrive. */
export async function registerUserUrls(engine: EngineView, version: VersionState): Promise<void> {
  const { registry, runner } = engine
  const { read } = userUrlsOf(userWrittenTexts(version.snapshot), registry.pageAllowance)
  registry.setUserAddresses(read)
  if (read.length === 0 || !registry.fetchesPages || isWritten(version)) return
  const fetches = read.map((address) => registerPages(engine, version, [address], { keepLate: false }))
  await settledWithin(Promise.all(fetches), USER_URL_WAIT_MS, runner.windowSignal, engine.sleep)
}
