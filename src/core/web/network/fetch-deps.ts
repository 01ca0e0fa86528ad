/** The outside world of a web request, as a record of functions that a test can replace. */
import type { Language } from '../../../shared/question/vocabulary'
import type { EncodingGuess } from '../../materials/texts/text-encoding'
import type { FetchTarget } from '../source-url'

/** By lower-case name. */
export type ResponseHeaders = Readonly<Record<string, string | readonly string[] | undefined>>

/** One GET, bound to an address that was checked. */
export type PinnedRequest = {
  readonly target: FetchTarget
  readonly address: string
  readonly family: 4 | 6
  readonly headers: Readonly<Record<string, string>>
  readonly deadlineAt: number
  readonly now: () => number
  readonly maxBytes: number
  /** Whether the body is wanted. */
  readonly acceptBody: (status: number, headers: ResponseHeaders) => boolean
}

export type PinnedResponse = {
  readonly status: number
  readonly headers: ResponseHeaders
  readonly body: Buffer
  /** The body reached the cap, and was cut there. */
  readonly truncated: boolean
  readonly bodySkipped: boolean
  /** Who answered, as the connection reports it. */
  readonly remoteAddress: string | undefined
}

export class PinnedError extends Error {
  override readonly name = 'PinnedError'
  readonly kind: 'timeout' | 'unreachable'

  constructor(kind: 'timeout' | 'unreachable', detail: string) {
    super(`${kind}: ${detail}`)
    this.kind = kind
  }
}

/** Why a request was not sent, or not answered. */
export type RequestFailure = {
  readonly status: 'robots_disallowed' | 'blocked' | 'timeout' | 'unreachable'
  /** With "blocked" only. */
  readonly refusal?: string
  readonly detail: string
}

export type RobotsVerdict = { readonly allowed: true } | ({ readonly allowed: false } & RequestFailure)

export type RobotsGate = (target: FetchTarget) => Promise<RobotsVerdict>

/** The text of a PDF file. Rejects when it cannot be read before the deadline. */
export type PdfReader = (body: Buffer, deadlineAt: number) => Promise<string>

export type FetchDeps = {
  /** All addresses of a name, in the resolver's order. */
  readonly resolve: (
    name: string,
  ) => Promise<readonly { readonly address: string; readonly family: number }[]>
  /** Rejects with a `PinnedError`. */
  readonly connect: (request: PinnedRequest) => Promise<PinnedResponse>
  readonly now: () => number
  readonly hasNetwork: () => boolean
  /** Whether a public address lies in a network that this machine is part of. */
  readonly isOwnNetwork: (address: string, family: 4 | 6) => boolean
  /** In which pages are asked for; without it, in English. */
  readonly language?: (() => Language) | undefined
  /** Without a gate, no robots file is read. */
  readonly robots?: RobotsGate | undefined
  /** Without a reader, a PDF is an unsupported format. */
  readonly readPdf?: PdfReader | undefined
  /** Without it, a page that does not say how it is encoded is read as UTF-8. */
  readonly guessEncoding?: EncodingGuess | undefined
  readonly sleep?: ((ms: number) => Promise<void>) | undefined
}
