/** What the vendor's own search did for one seat, by question version. */
import type { FoundSource } from '../stream/found-sources'

const VENDOR_SOURCES_PER_VERSION = 12

export type VersionSearches = {
  readonly version: number
  readonly searches: number
  /** The cited ones first. */
  readonly sources: readonly FoundSource[]
}

export class VendorSearchLedger {
  private readonly versions = new Map<number, { searches: number; sources: Map<string, FoundSource> }>()

  searched(version: number, count: number): void {
    if (count > 0) this.of(version).searches += count
  }

  /** Keeps a source once. When there is no room, a cited one takes the place of the newest merely retrieved one. */
  add(version: number, source: FoundSource): void {
    const { sources } = this.of(version)
    const known = sources.get(source.url)
    if (known !== undefined) {
      if (known.kind === 'retrieved' && source.kind === 'cited') {
        sources.set(source.url, { ...source, title: source.title ?? known.title })
      }
      return
    }
    if (sources.size >= VENDOR_SOURCES_PER_VERSION) {
      const evicted = [...sources.values()].findLast((each) => each.kind === 'retrieved')
      if (source.kind === 'retrieved' || evicted === undefined) return
      sources.delete(evicted.url)
    }
    sources.set(source.url, source)
  }

  report(): readonly VersionSearches[] {
    return [...this.versions]
      .sort(([a], [b]) => a - b)
      .map(([version, { searches, sources }]) => {
        const all = [...sources.values()]
        const cited = all.filter((source) => source.kind === 'cited')
        return {
          version,
          searches,
          sources: [...cited, ...all.filter((source) => source.kind === 'retrieved')],
        }
      })
  }

  private of(version: number) {
    const known = this.versions.get(version) ?? { searches: 0, sources: new Map<string, FoundSource>() }
    this.versions.set(version, known)
    return known
  }
}
