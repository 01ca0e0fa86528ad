/** Tells a managed web search whether the seat turn that asks it is still the one that counts. */
import { sameData } from '../../shared/basics/same-data'
import type { SeatPhase, SeatSlot } from '../../shared/question/vocabulary'

export type SearchOrigin = {
  readonly questionId: string
  readonly questionVersion: number
  readonly slot: SeatSlot
  readonly session: string
  readonly transportGeneration: number
  readonly turnId: string
  readonly phase: SeatPhase
}

export class SearchOriginBindings {
  private readonly origins = new Map<SearchOrigin, () => boolean>()

  /** Gives the function that unbinds this very record. */
  register(origin: SearchOrigin, isLive: () => boolean): () => void {
    this.origins.set(origin, isLive)
    return () => {
      this.origins.delete(origin)
    }
  }

  isCurrent(origin: SearchOrigin): boolean {
    return [...this.origins].some(([bound, isLive]) => sameData(bound, origin) && isLive())
  }
}
