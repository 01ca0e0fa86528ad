/** Remembers the results last asked for. Callers who come while one is being made share that work. */
export class RecentResults<Result> {
  /** The one asked for longest ago comes first. */
  readonly #entries = new Map<string, Promise<Result>>()
  readonly #size: number
  readonly #worthKeeping: (result: Result) => boolean

  /** Work that fails, or whose result is not worth keeping, is done again for the next caller. */
  constructor(size: number, worthKeeping: (result: Result) => boolean = () => true) {
    this.#size = size
    this.#worthKeeping = worthKeeping
  }

  get(key: string, make: () => Promise<Result>): Promise<Result> {
    const entry = this.#entries.get(key) ?? this.#watched(key, make())
    this.#entries.delete(key)
    this.#entries.set(key, entry)
    const [oldest] = this.#entries.keys()
    if (oldest !== undefined && this.#entries.size > this.#size) this.#entries.delete(oldest)
    return entry
  }

  #watched(key: string, entry: Promise<Result>): Promise<Result> {
    const forget = () => {
      if (this.#entries.get(key) === entry) this.#entries.delete(key)
    }
    entry.then((result) => {
      if (!this.#worthKeeping(result)) forget()
    }, forget)
    return entry
  }
}
