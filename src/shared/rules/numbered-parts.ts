/** Finds the parts that a user numbered in a text, so that an answer can keep the user's own numbers. */

/** One or two digits at the start of a phrase, and their mark. The point of a decimal has no blank after it. */
const MARKER = /(?<=^|[\s.;:,!?()、。！（），：；？])([0-9]{1,2})(?:[)、）]|\.(?=\s))(?![0-9])/g

/** The markers that count up from 1, as they were written; none unless there are at least two. */
export function numberedParts(text: string): string[] {
  const markers: string[] = []
  for (const [marker, digits] of text.matchAll(MARKER)) {
    if (Number(digits) === markers.length + 1) markers.push(marker)
  }
  return markers.length < 2 ? [] : markers
}
