/** Runs at most `size` tasks at once; the others wait their turn in the order in which they came. */
export class TaskSlots {
  readonly #size: number
  readonly #waiting: (() => void)[] = []
  #taken = 0

  constructor(size: number) {
    this.#size = size
  }

  /** With a slot free, the task begins before this returns. */
  async run<Result>(task: () => Promise<Result>): Promise<Result> {
    if (this.#taken < this.#size) this.#taken += 1
    else await new Promise<void>((resolve) => this.#waiting.push(resolve))
    try {
      return await task()
    } finally {
      // A slot passes straight to the next in line, so that nobody who comes later can take it first.
      const next = this.#waiting.shift()
      if (next === undefined) this.#taken -= 1
      else next()
    }
  }
}
