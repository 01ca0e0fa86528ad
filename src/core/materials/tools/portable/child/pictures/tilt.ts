/**
 * By how many degrees a page must be turned for its lines to be level. The engine's own guess fails on a receipt that
 * lies on a dark table. Summed up along the lines, writing is dense in some rows and missing in those between them.
 */
import { type GreyPicture, greysOf, pictureOf } from './greys'

/** In degrees. */
const ANGLES = Object.freeze({ most: 10, step: 0.25 })
const MAX_EDGE = 1_000
/** Between neighbouring pixels, of 255. */
const CONTRAST = 40
/** How much clearer the rows must become. A picture without lines has a best angle too. */
const GAIN = 1.05

export async function tiltOf(picture: GreyPicture): Promise<number> {
  const { data, info } = await greysOf(
    pictureOf(picture).resize(MAX_EDGE, MAX_EDGE, { fit: 'inside', withoutEnlargement: true }),
  )
  const marks: number[] = []
  data.forEach((grey, at) => {
    if (Math.abs(grey - (data[at + 1] ?? 0)) > CONTRAST) marks.push(at)
  })

  const clarity = (degrees: number) => {
    const slope = Math.tan((degrees * Math.PI) / 180)
    const rows = new Float64Array(3 * MAX_EDGE)
    for (const at of marks) {
      const x = at % info.width
      const row = MAX_EDGE + Math.round((at - x) / info.width + x * slope)
      rows[row] = (rows[row] ?? 0) + 1
    }
    return rows.reduce((sum, count) => sum + count * count, 0)
  }

  const level = clarity(0)
  let best = { degrees: 0, clarity: level * GAIN }
  for (let degrees = -ANGLES.most; degrees <= ANGLES.most; degrees += ANGLES.step) {
    const found = clarity(degrees)
    if (found > best.clarity) best = { degrees, clarity: found }
  }
  return best.degrees
}
