/**
 * The models that get no web search from their vendor: an organisation must have allowed it there, and without that
 * every request that offers it is refused. Remembered for all questions of this run.
 */
const refused = new Set<string>()

function keyOf(vendor: string, model: string): string {
  return `${vendor}\0${model}`
}

export function rememberNoSearch(vendor: string, model: string): void {
  refused.add(keyOf(vendor, model))
}

export function noSearchRemembered(vendor: string, model: string): boolean {
  return refused.has(keyOf(vendor, model))
}
