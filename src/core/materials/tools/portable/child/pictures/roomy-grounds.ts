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
  const reached: number[] = []
  for (let at = 0; at < greys.length; at++) {
    const [left, above, corner] = [at - 1, at - columns, at - columns - 1]
    const isEven =
      at > columns && at % columns > 0 && areEven(left, at) && areEven(above, at) && areEven(corner, at)
    const side = isEven ? 1 + Math.min(sides[left] ?? 0, sides[above] ?? 0, sides[corner] ?? 0) : 1
    sides[at] = side
    if (side >= room) reached.push(at)
  }
  const known = new Uint8Array(greys.length)
  for (const cell of reached) known[cell] = 1
  const grounds = new Uint8Array(greys)
  const spread = (isGround: (cell: number, next: number) => boolean) => {
    for (let done = 0; done < reached.length; done++) {
      const cell = reached[done] ?? 0
      for (const next of [cell - 1, cell + 1, cell - columns, cell + columns]) {
        if (known[next] !== 0 || !isGround(cell, next)) continue
        known[next] = 1
        grounds[next] = grounds[cell] ?? 0
        reached.push(next)
      }
    }
  }
  spread((cell, next) => Math.abs((grounds[cell] ?? 0) - (greys[next] ?? 0)) <= EVEN)
  spread(() => true)
  return grounds
}
