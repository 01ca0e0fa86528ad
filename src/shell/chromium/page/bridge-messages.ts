/** What the bridge's world and this process tell each other. Absent fields stand for nothing (`undefined`). */
export type FromBridge =
  | {
      readonly kind: 'request'
      readonly id: number
      readonly channel: string
      readonly input?: unknown
      readonly byUser: boolean
    }
  /** The page's own scripts have run. */
  | { readonly kind: 'loaded' }
  /** The files in `shellHeldFiles` wait for their paths; a drop tells where it fell. */
  | { readonly kind: 'files'; readonly drop?: { readonly x: number; readonly y: number } }

export type ToBridge =
  | { readonly kind: 'reply'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly text: string }
  | { readonly kind: 'push'; readonly channel: string; readonly payload?: unknown }
  /** In the order of the held files; a file without a path has the empty text. */
  | { readonly kind: 'paths'; readonly paths: readonly string[] }

/** What the bridge's world and the page's own world tell each other, as the details of events. */
export type PageCall = {
  readonly call: number
  readonly member: string
  readonly args: readonly PageArgument[]
}

export type PageArgument =
  | { readonly kind: 'data'; readonly value?: unknown }
  | { readonly kind: 'function' }
  /** The next file of those handed over before the call. */
  | { readonly kind: 'file' }

export type PageOutcome =
  | { readonly kind: 'data'; readonly value?: unknown }
  /** The call answers later, with a "settled" event. */
  | { readonly kind: 'pending' }
  /** The call answered a function, which ends what the call began. */
  | { readonly kind: 'end' }
  | { readonly kind: 'failed'; readonly failure: PageFailure }

export type PageFailure =
  | { readonly kind: 'error'; readonly message: string }
  /** Anything but an error is thrown as it is, frozen. */
  | { readonly kind: 'value'; readonly value?: unknown }

export type PageSettled =
  | { readonly call: number; readonly kind: 'data'; readonly value?: unknown }
  | { readonly call: number; readonly kind: 'failed'; readonly failure: PageFailure }

export type PageCallback = {
  readonly call: number
  readonly argument: number
  readonly args: readonly unknown[]
}
