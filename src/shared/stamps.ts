/**
 * When a synced field was last written, and by which device. Stamps are totally ordered, so every device that
 * merges the same records picks the same winner; their texts have fixed widths and sort in the same order.
 */
import { LOWER_CASE_UUID } from './library'

/** The largest time of 13 digits. */
export const MAX_MS = 9_999_999_999_999
const MAX_COUNTER = 99_999

const STAMP_TEXT = /^(\d{13})-(\d{5})-(.*)$/

export class Stamp {
  /** Never written: earlier than every other stamp, and the only one without a device. */
  static readonly zero = new Stamp(0, 0, '')

  readonly ms: number
  /** Tells apart the writes of one millisecond. */
  readonly counter: number
  readonly device: string

  constructor(ms: number, counter: number, device: string) {
    if (!isWithin(ms, MAX_MS)) throw new RangeError('stamp ms out of range')
    if (!isWithin(counter, MAX_COUNTER)) throw new RangeError('stamp counter out of range')
    if (!fitsDevice(ms, counter, device)) throw new RangeError('stamp device must be a lowercase UUID')
    this.ms = ms
    this.counter = counter
    this.device = device
    Object.freeze(this)
  }

  static compare(a: Stamp, b: Stamp): -1 | 0 | 1 {
    if (a.ms !== b.ms) return a.ms < b.ms ? -1 : 1
    if (a.counter !== b.counter) return a.counter < b.counter ? -1 : 1
    if (a.device !== b.device) return a.device < b.device ? -1 : 1
    return 0
  }

  /** Null for anything but the text of a stamp. */
  static decode(text: unknown): Stamp | null {
    const parts = typeof text === 'string' ? STAMP_TEXT.exec(text) : null
    if (parts === null) return null
    const [ms, counter, device] = [Number(parts[1]), Number(parts[2]), parts[3] ?? '']
    return fitsDevice(ms, counter, device) ? new Stamp(ms, counter, device) : null
  }

  /** Strictly later: an equal stamp never wins. */
  isAfter(other: Stamp): boolean {
    return Stamp.compare(this, other) > 0
  }

  encode(): string {
    return `${String(this.ms).padStart(13, '0')}-${String(this.counter).padStart(5, '0')}-${this.device}`
  }
}

/** Issues one device's stamps. They keep rising when the wall clock stands still or goes back. */
export class HybridClock {
  readonly device: string
  #last: Stamp

  constructor(device: string, seed = Stamp.zero) {
    this.device = device
    this.#last = new Stamp(0, 0, device)
    this.observe(seed)
  }

  /** The clock's position, as a stamp of this device. */
  get last(): Stamp {
    return this.#last
  }

  /** A stamp later than every one issued or observed before. */
  tick(wallMs: number): Stamp {
    const wall = Math.floor(wallMs)
    const { ms, counter } = this.#last
    if (wall > ms) this.#last = new Stamp(wall, 0, this.device)
    else if (counter < MAX_COUNTER) this.#last = new Stamp(ms, counter + 1, this.device)
    else this.#last = new Stamp(ms + 1, 0, this.device)
    return this.#last
  }

  /** Makes later ticks come after a stamp seen elsewhere, however far ahead it lies. */
  observe({ ms, counter }: Stamp): void {
    const last = this.#last
    if (ms > last.ms || (ms === last.ms && counter > last.counter)) {
      this.#last = new Stamp(ms, counter, this.device)
    }
  }
}

function isWithin(value: number, max: number): boolean {
  return Number.isInteger(value) && value >= 0 && value <= max
}

function fitsDevice(ms: number, counter: number, device: string): boolean {
  return device === '' ? ms === 0 && counter === 0 : LOWER_CASE_UUID.test(device)
}
