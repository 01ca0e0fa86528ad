/** Queues by name: the tasks of one queue run one after another, however the earlier ones ended. */
export class Queues<Name> {
  /** The newest task of each queue that has any. */
  readonly #newest = new Map<Name, Promise<unknown>>()

  /** How many queues have a task. */
  get size(): number {
    return this.#newest.size
  }

  has(name: Name): boolean {
    return this.#newest.has(name)
  }

  /** When the caller learns that the last task has ended, the queue is gone already. */
  run<Result>(name: Name, task: () => Promise<Result>): Promise<Result> {
    const earlier = this.#newest.get(name) ?? Promise.resolve()
    const run = earlier.then(task, task).finally(() => {
      if (this.#newest.get(name) === run) this.#newest.delete(name)
    })
    this.#newest.set(name, run)
    return run
  }

  /** Resolves when the tasks that the queue, or without a name every queue, holds by now have ended. */
  async ended(name?: Name): Promise<void> {
    await Promise.allSettled(name === undefined ? this.#newest.values() : [this.#newest.get(name)])
  }
}
