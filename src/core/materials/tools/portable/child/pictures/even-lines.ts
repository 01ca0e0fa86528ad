/**
 * Draws large writing, such as a balance or a reading in a diary, as high as the other lines of its page. The engine expects
 * lines of one height: it misses a far larger figure, or takes it for another one.
 */
import type { OverlayOptions } from 'sharp'
import { clearPage, type OpenPage, scaled } from './clear-page'
import { type GreyPicture, greysOf, pictureOf } from './greys'
import type { Box } from './reads-across'
import { heightOf, type Sign, signsIn, widthOf } from './signs'

/** Large writing is looked for in a copy in which a line has so many pixels. */
const LINE = 24
/**
 * In heights of a line, how far around a place its ground is looked for, and how much room a ground has: little, since a
 * figure may stand near the edge of its card, and more than the strokes of large writing.
 */
const AROUND = Object.freeze({ ground: 0.5, room: 1.3 })
/** In heights of a line: what has a sign of the second is large; the first may belong to it, and more than the last is a picture. */
const LARGE = Object.freeze({ least: 1.1, sure: 1.6, most: 12 })
/** In heights of the larger sign: how much lower its neighbour may be, and how far away. */
const NEIGHBOUR = Object.freeze({ height: 0.4, distance: 1.2 })
/** No figure fills more of its box, and none that is as wide as high fills more than the second. */
const GROUND = Object.freeze({ fill: 0.75, wide: 0.6 })
/** So much wider than high, and in heights of a figure no farther before it. */
const MINUS = Object.freeze({ wide: 1.7, distance: 0.4 })
/** In pixels of the copy. */
const SOFT_EDGE = 1

export async function withEvenLines(
  clear: GreyPicture,
  page: OpenPage,
  lineHeight: number,
): Promise<GreyPicture> {
  const copy = await clearPage(
    await scaled(page, LINE / lineHeight),
    AROUND.ground * LINE,
    AROUND.room * LINE,
  )
  const signs = signsIn(copy.data, copy.info.width)
  const rows = largeRows(signs)
  if (rows.length === 0) return clear
  const shrunk = await Promise.all(rows.map((row) => shrunkRow(row, signs, copy, clear)))
  return await greysOf(pictureOf(clear).composite(shrunk))
}

/** Each from left to right. A sign alone may be a piece of a coloured ground with writing on it. */
function largeRows(signs: readonly Sign[]): readonly (readonly Sign[])[] {
  const written = signs.filter((sign) => heightOf(sign) > LINE / 2)
  const large = written
    .filter((sign) => heightOf(sign) >= LARGE.least * LINE && heightOf(sign) <= LARGE.most * LINE)
    .filter((sign) => widthOf(sign) < 2 * heightOf(sign) && !written.some((other) => isFrameOf(sign, other)))
    .sort((a, b) => a.x0 - b.x0)
  const rows: Sign[][] = []
  for (const sign of large) {
    const row = rows.find((others) => others.some((other) => areNeighbours(other, sign)))
    if (row) row.push(sign)
    else rows.push([sign])
  }
  return rows.filter(
    (row) =>
      row.length > 1 &&
      row.some((sign) => heightOf(sign) >= LARGE.sure * LINE) &&
      row.filter(isGround).length < row.length / 2,
  )
}

/** The ring around a figure, or the box that it is written into. A Chinese character fills its own frame. */
function isFrameOf(frame: Box, { x0, y0, x1, y1 }: Box): boolean {
  const isInside = x0 >= frame.x0 && x1 <= frame.x1 && y0 >= frame.y0 && y1 <= frame.y1
  return isInside && y1 - y0 < heightOf(frame) / 2
}

function areNeighbours(left: Box, right: Box): boolean {
  const [lower = 0, higher = 0] = [heightOf(left), heightOf(right)].sort((a, b) => a - b)
  const shared = Math.min(left.y1, right.y1) - Math.max(left.y0, right.y0)
  const isNear = right.x0 - left.x1 < NEIGHBOUR.distance * higher
  return isNear && lower > NEIGHBOUR.height * higher && shared > 0.3 * lower
}

/** A button or a bar, with light writing of the usual height on it. */
function isGround(sign: Sign): boolean {
  return sign.fill > GROUND.fill || (sign.fill > GROUND.wide && widthOf(sign) >= 0.95 * heightOf(sign))
}

/** It stays on its line, and beside the unit that mostly follows it. */
async function shrunkRow(
  row: readonly Sign[],
  signs: readonly Sign[],
  copy: GreyPicture,
  { info }: GreyPicture,
): Promise<OverlayOptions> {
  const figures = boxAround(row)
  const isAmong = ({ x0, y0, x1 }: Box) =>
    x0 < figures.x1 && x1 > figures.x0 && y0 >= figures.y0 && y0 < figures.y1
  const isMinus = (sign: Sign) =>
    widthOf(sign) > MINUS.wide * heightOf(sign) &&
    isAmong({ ...sign, x1: sign.x1 + MINUS.distance * heightOf(figures) })
  // A minus stands before the figures, commas reach below them, and all have soft edges.
  const box = boxAround([...row, ...signs.filter((sign) => isAmong(sign) || isMinus(sign))])
  const [x0, y0] = [Math.max(0, box.x0 - SOFT_EDGE), Math.max(0, box.y0 - SOFT_EDGE)]
  const x1 = Math.min(copy.info.width, box.x1 + SOFT_EDGE)
  const y1 = Math.min(copy.info.height, box.y1 + SOFT_EDGE)
  const scale = info.width / copy.info.width
  const [left, top] = [Math.floor(x0 * scale), Math.floor(y0 * scale)]
  const width = Math.min(info.width, Math.ceil(x1 * scale)) - left
  const height = Math.min(info.height, Math.ceil(y1 * scale)) - top

  const times = LINE / Math.max(...row.map(heightOf))
  const small = { width: Math.ceil(width * times), height: Math.ceil(height * times) }
  const above = Math.floor(((row[0]?.y1 ?? y1) - y0) * scale * (1 - times))
  const input = await pictureOf(copy)
    .extract({ left: x0, top: y0, width: x1 - x0, height: y1 - y0 })
    .resize({ ...small, fit: 'fill' })
    .normalise()
    .extend({
      left: width - small.width,
      top: above,
      bottom: Math.max(0, height - above - small.height),
      background: 'white',
    })
    .png()
    .toBuffer()
  return { input, left, top }
}

function boxAround(boxes: readonly Box[]): Box {
  return boxes.reduce((all, { x0, y0, x1, y1 }) => ({
    x0: Math.min(all.x0, x0),
    y0: Math.min(all.y0, y0),
    x1: Math.max(all.x1, x1),
    y1: Math.max(all.y1, y1),
  }))
}
