/** A point at which something waits until the test lets it go on. */
export class Gate {
  private readonly arrival = new Signal()
  private readonly opening = new Signal()

  /** Resolves when something has come to wait here. */
  get reached(): Promise<void> {
    return this.arrival.given
  }

  open(): void {
    this.opening.give()
  }

  /** Waits until the gate is open. */
  pass(): Promise<void> {
    this.arrival.give()
    return this.opening.given
  }
}

/** A promise that the test, or what it watches, resolves from outside. */
export class Signal {
  give: () => void = () => {}
  readonly given = new Promise<void>((resolve) => {
    this.give = resolve
  })
}
