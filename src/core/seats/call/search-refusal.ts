/**
 * The models that get no web search from their vendor: an organisation must have allowed it there, and without that
 * every request that offers it is refused. Remembered for all questions of this run, but not for long, since the
 * organisation may allow it as soon as it has read of that.
 */
export const NO_SEARCH_TTL_MS = 2 * 60 * 1000

/** When a model was last refused it. */
const refusedAt = new Map<string, number>()

function keyOf(vendor: string, model: string): string {
  return `${vendor}\0${model}`
}

export function rememberNoSearch(vendor: string, model: string, now: number): void {
  refusedAt.set(keyOf(vendor, model), now)
}

export function noSearchRemembered(vendor: string, model: string, now: number): boolean {
  const at = refusedAt.get(keyOf(vendor, model))
  return at !== undefined && now - at < NO_SEARCH_TTL_MS
}
