/** What the window is shown about models that vendors have published since this build. */

export type CatalogModel = { readonly id: string; readonly displayName: string }

export type ModelCatalogView = {
  /** When a vendor last answered, in ms since the epoch; absent while none has. */
  readonly checkedAt?: number
  readonly checking: boolean
  readonly sources: readonly {
    readonly key: string
    readonly origin: 'vendor-api'
    readonly models: readonly CatalogModel[]
    readonly checkedAt: number
  }[]
  readonly diffs: readonly {
    readonly key: string
    readonly added: readonly string[]
    readonly removed: readonly string[]
  }[]
  readonly clis: readonly never[]
  readonly signed: { readonly bundled: 'rejected'; readonly remote: 'disabled' }
  readonly notice: false
}
