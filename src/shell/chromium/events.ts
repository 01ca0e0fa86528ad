/** A set of named events: listeners run in the order of their subscription. */
import type { Preventable, Subscribe } from '../shell'

export type Events<Table extends Record<string, readonly unknown[]>> = {
  readonly on: Subscribe<Table>
  /** A listener's failure reaches the caller; the listeners after it then don't run. */
  raise<Name extends keyof Table>(name: Name, ...details: Table[Name]): void
}

export function createEvents<Table extends Record<string, readonly unknown[]>>(): Events<Table> {
  const listeners: { [Name in keyof Table]?: readonly ((...details: Table[Name]) => void)[] } = {}
  return {
    on(name, listener) {
      // A subscription of its own for every call, also when the same function subscribes twice.
      const subscribed: typeof listener = (...details) => listener(...details)
      listeners[name] = [...(listeners[name] ?? []), subscribed]
      return () => {
        listeners[name] = listeners[name]?.filter((each) => each !== subscribed)
      }
    },
    raise(name, ...details) {
      for (const listener of listeners[name] ?? []) listener(...details)
    },
  }
}

/** An event that remembers whether a listener has prevented its default action. */
export function preventable<Details extends object>(
  details: Details,
): Details & Preventable & { readonly prevented: boolean } {
  const state = { prevented: false }
  return {
    ...details,
    get prevented() {
      return state.prevented
    },
    preventDefault() {
      state.prevented = true
    },
  }
}
