/** Recent readings, so that a file read when it was attached is not read again by the send that follows. */
import { type After, afterMsInBackground } from '../../tasks/after'
import { type MaterialReading, textLength } from '../material-reading'
import type { ReadingCache } from './reading'

export const MATERIAL_CACHE_IDLE_MS = 900_000

const LIMITS = Object.freeze({
  chars: 32_000_000,
  imageBytes: 256 * 1024 * 1024,
  entries: 60,
  minSweepDelayMs: 1_000,
})

type Entry = { readonly reading: MaterialReading; readonly imageBytes: number; readonly usedAt: number }

type CacheOptions = { readonly now?: () => number; readonly idleMs?: number; readonly after?: After }

export class MaterialCache implements ReadingCache {
  /** The least recently used first. */
  private readonly entries = new Map<string, Entry>()
  private chars = 0
  private imageBytes = 0
  private cancelSweep: (() => void) | null = null
  private readonly options: Required<CacheOptions>

  constructor({
    now = Date.now,
    idleMs = MATERIAL_CACHE_IDLE_MS,
    after = afterMsInBackground,
  }: CacheOptions = {}) {
    this.options = { now, idleMs, after }
  }

  get size(): number {
    return this.entries.size
  }

  /** Not what lacks a part that there may be time for next time. */
  get(key: string): MaterialReading | undefined {
    const reading = this.getAny(key)
    return reading?.partial && !reading.sameNextTime ? undefined : reading
  }

  getAny(key: string): MaterialReading | undefined {
    this.expire()
    const entry = this.entries.get(key)
    if (entry === undefined) return undefined
    this.entries.delete(key)
    this.entries.set(key, { ...entry, usedAt: this.options.now() })
    return entry.reading
  }

  /** A reading that alone exceeds a limit is not kept. */
  set(key: string, reading: MaterialReading): void {
    const imageBytes = imageBytesOf(reading)
    if (textLength(reading) > LIMITS.chars || imageBytes > LIMITS.imageBytes) return
    this.expire()
    this.delete(key)
    this.entries.set(key, { reading, imageBytes, usedAt: this.options.now() })
    this.chars += textLength(reading)
    this.imageBytes += imageBytes
    this.dropOldestWhile(
      () => this.chars > LIMITS.chars || this.imageBytes > LIMITS.imageBytes || this.size > LIMITS.entries,
    )
    this.armSweep()
  }

  delete(key: string): boolean {
    const entry = this.entries.get(key)
    if (entry === undefined) return false
    this.entries.delete(key)
    this.chars -= textLength(entry.reading)
    this.imageBytes -= entry.imageBytes
    if (this.size === 0) {
      this.cancelSweep?.()
      this.cancelSweep = null
    }
    return true
  }

  scope(): MaterialCacheScope {
    return new MaterialCacheScope(this)
  }

  private expire(): void {
    const cutOff = this.options.now() - this.options.idleMs
    this.dropOldestWhile(({ usedAt }) => usedAt <= cutOff)
  }

  private dropOldestWhile(mustGo: (entry: Entry) => boolean): void {
    for (const [key, entry] of this.entries) {
      if (!mustGo(entry)) return
      this.delete(key)
    }
  }

  /** Frees the memory even when nobody touches the cache again. */
  private armSweep(): void {
    const [oldest] = this.entries.values()
    if (oldest === undefined || this.cancelSweep !== null) return
    const { now, idleMs, after } = this.options
    this.cancelSweep = after(Math.max(oldest.usedAt + idleMs - now(), LIMITS.minSweepDelayMs), () => {
      this.cancelSweep = null
      this.expire()
      this.armSweep()
    })
  }
}

/** The cache as one send sees it: it notes what the send used. A file is sent as it was read when it was attached. */
export class MaterialCacheScope implements ReadingCache {
  private readonly used = new Set<string>()

  constructor(private readonly base: MaterialCache) {}

  get size(): number {
    return this.base.size
  }

  get(key: string): MaterialReading | undefined {
    this.used.add(key)
    return this.base.getAny(key)
  }

  set(key: string, reading: MaterialReading): void {
    this.used.add(key)
    this.base.set(key, reading)
  }

  /** For when the send is saved: what it used is on disk now. */
  discardUsed(): void {
    for (const key of this.used) this.base.delete(key)
    this.used.clear()
  }
}

function imageBytesOf({ image, pictures = [] }: MaterialReading): number {
  return pictures.reduce((total, { png }) => total + png.length, image?.length ?? 0)
}
