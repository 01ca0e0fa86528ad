/** The form of what the core knows of a vendor's API and of its models; the records stand in vendor-apis.ts. */
import type { SeatVendor, VENDORS } from '../../shared/seats/vendors'

export const VENDOR_DIALECTS = ['anthropic-messages', 'openai-responses'] as const
export type VendorDialect = (typeof VENDOR_DIALECTS)[number]

export const VENDOR_AUTHS = ['x-api-key', 'bearer'] as const

/** Where and how a seat of one vendor sends its requests. */
export type VendorEndpoint = {
  /** An HTTPS root. */
  readonly base: string
  readonly path: string
  readonly dialect: VendorDialect
  readonly auth: (typeof VENDOR_AUTHS)[number]
}

/** "unproven": no seat of that kind was ever seen to read a picture. */
export type ImageReading = 'direct' | 'unproven' | 'none'

/** US dollars for 1,000,000 tokens. */
export type Rates = {
  readonly input: number
  readonly cachedInput: number
  readonly output: number
  /** Absent where the vendor does not sell cache writes. */
  readonly cacheWrite?: number
}

export type ModelPrice = Rates & {
  /** The rates of a turn whose prompt has more tokens than that. */
  readonly longPrompt?: Rates & { readonly aboveInputTokens: number }
  /** Whether the price holds, beside the model itself, only for its dated snapshots. */
  readonly snapshotsOnly?: boolean
}

/** One entry of a vendor's list of models. */
export type ListEntry = Readonly<Record<string, unknown>>

/** How the vendor tells which models it has, and which of those a seat could use. */
export type ModelList = {
  readonly path: string
  /** Anthropic's lists take the key in a header of their own, write times as texts and name the models. */
  readonly form: 'anthropic' | 'openai'
  /** How the ids of the models for seats begin. */
  readonly ids: RegExp
  readonly olderModels: readonly string[]
  /** Words that tell, between the hyphens of an id, that no seat can use the model. */
  readonly excludedWords: readonly string[]
  /** Whether the vendor still offers the model to everybody who can list it. */
  readonly isOffered: (entry: ListEntry) => boolean
}

type ExperimentalVendor = {
  [Vendor in SeatVendor]: (typeof VENDORS)[Vendor]['experimental'] extends true ? Vendor : never
}[SeatVendor]

export type ModelRecord<Vendor extends SeatVendor> = {
  /** Only an experimental vendor may have models whose spending cannot be told. */
  readonly price: ModelPrice | (Vendor extends ExperimentalVendor ? null : never)
  /** In tokens; null where the default is assumed. */
  readonly contextWindow: number | null
  /** What was seen of this very model; null where nothing was. */
  readonly pictures: ImageReading | null
  /** Whether it takes a mark behind what its vendor shall keep of a prompt. Others may refuse one. */
  readonly takesCacheMark?: true
  /** Whether the vendor catalogue leaves the model out. */
  readonly isUncatalogued?: true
}

export type VendorApi<Vendor extends SeatVendor> = VendorEndpoint & {
  /** The vendor's name in the catalogue. */
  readonly displayName: string
  /** The word before the model in the name of a seat, as saved questions hold it. */
  readonly seatName: string
  /** Other roots of the vendor. */
  readonly aliases: readonly string[]
  /** Whose form of web search the API offers to models. */
  readonly webSearch: 'anthropic' | 'openai' | null
  /** Of its models as a rule. */
  readonly pictures: ImageReading
  /** Null for a vendor that is not asked for new models; without a listed price they could not be used. */
  readonly modelList: ModelList | null
  /**
   * Every model that can be chosen, and those that no longer can but have a price or a window. The first price that
   * fits an id counts, so a model whose id begins with another's stands before it.
   */
  readonly models: Readonly<
    Record<keyof (typeof VENDORS)[Vendor]['models'], ModelRecord<Vendor>> &
      Record<string, ModelRecord<Vendor>>
  >
}
