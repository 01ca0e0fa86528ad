/** How failures are named in logs: an error's message could quote the user's text, its class name cannot. */

/** The class name of an error, or the type of another value; "Error" when that is no short identifier. */
export function errorKindOf(error: unknown): string {
  const kind = error instanceof Error ? error.constructor.name : typeof error
  return /^[A-Za-z][A-Za-z0-9_]{0,39}$/.test(kind) ? kind : 'Error'
}
