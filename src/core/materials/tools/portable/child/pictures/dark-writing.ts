/**
 * Makes all writing dark on white, whatever it stands on: the engine loses light words on a coloured bar, and what lies
 * in the shade of a photo. Writing is whatever is darker or lighter than the ground around it.
 */
import type { Sharp } from 'sharp'
import { type GreyPicture, greysOf, pictureOf } from './greys'
import { roomyGrounds } from './roomy-grounds'

/**
 * The ground is the middle grey of so many heights of a line, told by so many samples along the way. In less, thick
 * figures would be taken for ground, and in more the bar below a line for writing. Grounds that must have room are told
 * by fewer samples in a picture of so many pixels, which would take seconds.
 */
const AROUND = Object.freeze({ lines: 1.2, samples: 11, fewer: 7, pixels: 4_000_000 })
/** Looking once more, at the grounds alone, removes what the middle of thick figures has left there. */
const SAMPLES_OF_GROUNDS = 15
/** In samples: so near to the edge of a bar, what looks like either ground is no writing. */
const EDGE = 2
/**
 * As parts of the way from the ground to black or white. Less is grain, more is as dark as ink can be. Where no ink around
 * is darker, that of coloured words is.
 */
const CONTRAST = Object.freeze({ grain: 0.15, coloured: 0.7, ink: 0.9 })
/** Of 255. On a middle grey that way is so long at least. */
const LEAST_WAY = 128

/**
 * `isTilted`: a sheet that lies askew in its photo. The wedges between it and the photo's edge end as thin as strokes.
 * `room`: in pixels; what is nowhere as high and wide is no ground.
 */
export async function darkWriting(
  picture: GreyPicture,
  lineHeight: number,
  isTilted: boolean,
  room = 0,
): Promise<GreyPicture> {
  const { data: page, info } = picture
  const { width, height } = info
  const samples = room > 0 && page.length > AROUND.pixels ? AROUND.fewer : AROUND.samples
  const step = Math.max(1, Math.round((lineHeight * AROUND.lines) / samples))
  const [columns, rows] = [Math.ceil(width / step), Math.ceil(height / step)]
  const middle = (greys: Sharp, size: number) => greysOf(greys.median(Math.min(size, columns, rows)))
  const sampled = pictureOf(picture).resize(columns, rows, { fit: 'fill', kernel: 'nearest' })
  const seen = await middle(sampled, samples)
  const greys =
    room > 0
      ? roomyGrounds(seen.data, columns, room / step)
      : (await middle(pictureOf(seen), SAMPLES_OF_GROUNDS)).data
  const groundsAround = (column: number, row: number) => {
    let [darkest, lightest] = [255, 0]
    for (let y = Math.max(0, row - EDGE); y <= Math.min(rows - 1, row + EDGE); y++) {
      for (let x = Math.max(0, column - EDGE); x <= Math.min(columns - 1, column + EDGE); x++) {
        const grey = greys[y * columns + x] ?? 0
        darkest = Math.min(darkest, grey)
        lightest = Math.max(lightest, grey)
      }
    }
    return { darkest, lightest }
  }
  const eachPixel = (at: number, visit: (pixel: number) => void) => {
    const [left, top] = [(at % columns) * step, Math.floor(at / columns) * step]
    const [right, bottom] = [Math.min(width, left + step), Math.min(height, top + step)]
    for (let y = top; y < bottom; y++) for (let x = left; x < right; x++) visit(y * width + x)
  }

  const contrasts = new Uint8ClampedArray(page.length)
  const strongest = new Uint8Array(greys.length)
  for (let at = 0; at < greys.length; at++) {
    const [column, row] = [at % columns, Math.floor(at / columns)]
    const toEdge = Math.min(column, row, columns - 1 - column, rows - 1 - row)
    if (isTilted && toEdge < EDGE) continue
    const { darkest, lightest } = groundsAround(column, row)
    const [toBlack, toWhite] = [Math.max(LEAST_WAY, darkest), Math.max(LEAST_WAY, 255 - lightest)]
    eachPixel(at, (pixel) => {
      const grey = page[pixel] ?? 0
      contrasts[pixel] = 255 * Math.max((darkest - grey) / toBlack, (grey - lightest) / toWhite)
      strongest[at] = Math.max(strongest[at] ?? 0, contrasts[pixel] ?? 0)
    })
  }

  const writing = new Uint8ClampedArray(page.length)
  const inks = mostAround(strongest, columns, Math.round(lineHeight / step / 2))
  const grain = 255 * CONTRAST.grain
  for (let at = 0; at < greys.length; at++) {
    const ink = CONTRAST.ink * Math.max(255 * CONTRAST.coloured, inks[at] ?? 0)
    eachPixel(at, (pixel) => {
      writing[pixel] = (255 * (ink - (contrasts[pixel] ?? 0))) / (ink - grain)
    })
  }
  return { data: new Uint8Array(writing.buffer), info }
}

/** Of each cell and of those so near to it. */
function mostAround(cells: Uint8Array, columns: number, reach: number): Uint8Array {
  const spread = (from: Uint8Array, step: number) => {
    const most = new Uint8Array(from)
    for (let away = step; away <= reach * step; away += step) {
      for (let at = away; at < most.length; at++) {
        most[at] = Math.max(most[at] ?? 0, from[at - away] ?? 0)
        most[at - away] = Math.max(most[at - away] ?? 0, from[at] ?? 0)
      }
    }
    return most
  }
  return spread(spread(cells, 1), columns)
}
