/** The member that a relationship's target names. */

/** A member's name has at most this many bytes. */
const LONGEST_NAME = 65_535

/** Node's own normalising takes square time on a long path that keeps going down and up. */
export function partPath(folder: string, target: string): string {
  if (target.length > LONGEST_NAME) return target
  const segments: string[] = []
  for (const segment of (target.startsWith('/') ? target : `${folder}/${target}`).split('/')) {
    if (segment === '..' && segments.length > 0 && segments.at(-1) !== '..') segments.pop()
    else if (segment !== '' && segment !== '.') segments.push(segment)
  }
  return segments.join('/')
}
