/** Of 255: neighbouring parts of one ground differ by no more. */
const EVEN = 12

/**
 * Grounds on which a line of writing has room somewhere. What is smaller, such as the stroke of a large figure, gets the ground
 * around it. `greys`: rows of so many columns.
 */
export function roomyGrounds(greys: Uint8Array, columns: number, room: number): Uint8Array {
  const areEven = (one: number, other: number) => Math.abs((greys[one] ?? 0) - (greys[other] ?? 0)) <= EVEN
  /** The side of the largest even square that ends there. */
  const sides = new Uint16Array(greys.length)
  const grounds = new Uint8Array(greys)
  const isKnown = new Uint8Array(greys.length)
  const known = new Uint32Array(greys.length)
  let count = 0
  const learn = (cell: number, ground: number) => {
    grounds[cell] = ground
    isKnown[cell] = 1
    known[count++] = cell
  }
  for (let at = 0; at < greys.length; at++) {
    const above = at - columns
    const isEven =
      above > 0 && at % columns > 0 && areEven(at - 1, at) && areEven(above, at) && areEven(above - 1, at)
    const side = isEven ? 1 + Math.min(sides[at - 1] ?? 0, sides[above] ?? 0, sides[above - 1] ?? 0) : 1
    sides[at] = side
    if (side >= room) learn(at, greys[at] ?? 0)
  }
  const ways = [-1, 1, -columns, columns]
  for (const most of [EVEN, 255]) {
    for (let done = 0; done < count; done++) {
      const cell = known[done] ?? 0
      const ground = grounds[cell] ?? 0
      for (const way of ways) {
        const next = cell + way
        if (next < 0 || isKnown[next] !== 0) continue
        if (Math.abs(ground - (greys[next] ?? 0)) <= most) learn(next, ground)
      }
    }
  }
  return grounds
}
