/** The web addresses that a question has asked for, so that no page is fetched twice. */

export type Reservation = {
  /** In normal form. */
  readonly address: string
  readonly version: number
  /** Whether the caller still waits for the page. */
  readonly active: () => boolean
  /** Null until the page is known; from then on the address is not asked for again. */
  sourceId: string | null
  /** Settles once the page is kept or given up. */
  outcome?: Promise<unknown>
}

export class AskedAddresses {
  readonly #reservations = new Map<string, Reservation>()

  /**
   * Null when the page is known or on its way. A fetch for an earlier version, or one that its caller has given up, does not
   * count.
   */
  reserve(address: string, version: number, active: () => boolean): Reservation | null {
    const earlier = this.#reservations.get(address)
    if (earlier !== undefined) {
      const isAwaited = earlier.version === version && earlier.active()
      if (earlier.sourceId !== null || isAwaited) return null
    }
    const reservation: Reservation = { address, version, active, sourceId: null }
    this.#reservations.set(address, reservation)
    return reservation
  }

  /** Waits until none of the pages is on its way any more. */
  async settled(addresses: readonly string[]): Promise<void> {
    await Promise.allSettled(addresses.map((address) => this.#reservations.get(address)?.outcome))
  }

  /** Whether nobody else has reserved the address since. */
  holds(reservation: Reservation): boolean {
    return this.#reservations.get(reservation.address) === reservation
  }

  release(reservation: Reservation): void {
    if (this.holds(reservation)) this.#reservations.delete(reservation.address)
  }

  /** Enters an address whose page is known from an earlier run. */
  restore(address: string, version: number, sourceId: string): void {
    this.#reservations.set(address, { address, version, active: () => true, sourceId })
  }
}
