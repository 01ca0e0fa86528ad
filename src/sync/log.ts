/** Where sync writes its lines. It is never given a question's text or an error's message, which could quote one. */
export type SyncLog = (message: string, fields?: Readonly<Record<string, unknown>>) => void

export function neverThrowing(log: SyncLog): SyncLog {
  return (message, fields) => {
    try {
      log(message, fields)
    } catch {
      // The log may be closed while sync still winds down.
    }
  }
}
