/** What a seed decides: the activity of each round, and the moment of its kill. */
import { type Random, seededRandom } from '../support/mangle'

/** How many of twelve rounds an activity gets, and how long it lasts on a busy machine. */
const ACTIVITIES = [
  { activity: 'asking', share: 3, lastsMs: 2_000 },
  { activity: 'adding a message', share: 3, lastsMs: 2_000 },
  { activity: 'reading files', share: 2, lastsMs: 2_500 },
  { activity: 'filing', share: 1, lastsMs: 500 },
  { activity: 'syncing', share: 2, lastsMs: 1_000 },
  { activity: 'clearing', share: 1, lastsMs: 1_000 },
] as const

export type Activity = (typeof ACTIVITIES)[number]['activity']

export type Round = {
  readonly number: number
  readonly activity: Activity
  /** From the beginning of the activity to the kill. */
  readonly afterMs: number
  /** The round's own, so that one round's choices do not depend on how far another came. */
  readonly random: Random
}

export function planRounds(seed: number, count: number): readonly Round[] {
  const random = seededRandom(seed)
  const deck = ACTIVITIES.flatMap((each) => Array.from({ length: each.share }, () => each))
  const dealt = Array.from({ length: Math.ceil(count / deck.length) }, () => shuffled(deck, random)).flat()
  return dealt.slice(0, count).map(({ activity, lastsMs }, index) => ({
    number: index + 1,
    activity,
    afterMs: Math.floor(random() * lastsMs),
    random: seededRandom(Math.floor(random() * 2 ** 32)),
  }))
}

export function shuffled<Item>(items: readonly Item[], random: Random): Item[] {
  const placed = items.map((item) => ({ item, place: random() }))
  return placed.sort((one, other) => one.place - other.place).map(({ item }) => item)
}

export function oneOf<Item>(items: readonly Item[], random: Random): Item {
  const item = items[Math.floor(random() * items.length)]
  if (item === undefined) throw new Error('There is nothing to choose from.')
  return item
}
