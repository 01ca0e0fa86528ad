/** The name of an error's class, for a log: the error's own text can hold a path, a key or the user's words. */
export function errorClassOf(error: unknown): string {
  return error instanceof Error ? error.constructor.name : 'unknown'
}
