/**
 * Opens a picture file by what its bytes are. sharp is always handed bytes, never a path: given a path, it lets
 * an SVG embed the files beside it.
 */
import { readFile } from 'node:fs/promises'
import { extname } from 'node:path'
import type { Sharp } from 'sharp'
import { IMAGE_LIMITS } from '../../../../pictures/image-limits'
import type { PictureSize } from '../../../picture-tools'
import { sharp } from './sharp'

/** What the parser of drawings takes for one attribute or text. */
const PARSER_LIMIT = 10_000_000

type HeicPicture = PictureSize & { decode(): Promise<PictureSize & { readonly data: Uint8ClampedArray }> }

type Picture = {
  /** As stored, before any turning. */
  readonly size: PictureSize
  decode(): Promise<Sharp>
}

export async function openPicture(path: string): Promise<Picture> {
  const bytes = await readFile(path)
  if (bytes.toString('latin1', 0, 2) === 'BM') return { size: bmpSize(bytes), decode: () => decodeBmp(bytes) }

  // Only a copy that went through the sanitiser bears that ending.
  const isSafeSvg = extname(path) === '.svg'
  const unlimited = isSafeSvg && isLargeByPhotos(bytes)
  const { width, height, format, compression } = await sharp(bytes, {
    limitInputPixels: false,
    unlimited,
  }).metadata()
  if (format === 'svg' && !isSafeSvg) throw new Error('An SVG under the name of another format')
  const size = { width, height }
  if (compression === 'hevc') return { size, decode: () => decodeHeic(bytes) }
  // An SVG is drawn at the size that is asked for, so the size that it claims costs nothing.
  const limitInputPixels = format === 'svg' ? false : IMAGE_LIMITS.maxPixels
  // Cameras and scanners write files that draw a warning and are sound.
  return { size, decode: async () => sharp(bytes, { limitInputPixels, unlimited, failOn: 'error' }) }
}

/** Only then is the parser's limit lifted: to draw a path or a text of that length takes minutes, and all memory. */
function isLargeByPhotos(svg: Buffer): boolean {
  if (svg.length <= PARSER_LIMIT) return false
  return svg.toString('latin1').replace(/"data:image\/[^"]*"|'data:image\/[^']*'/g, '').length <= PARSER_LIMIT
}

function bmpSize(bmp: Buffer): PictureSize {
  // A negative height means that the rows run from the top.
  return { width: bmp.readInt32LE(18), height: Math.abs(bmp.readInt32LE(22)) }
}

async function decodeBmp(bytes: Buffer): Promise<Sharp> {
  const { decode } = await import('bmp-ts')
  const { data, width, height } = decode(bytes, { toRGBA: true })
  const pixels = sharp(data, { raw: { width, height, channels: 4 } })
  // A file without transparency comes with every alpha at 0.
  return hasAlpha(data) ? pixels : await withoutAlpha(pixels, { width, height })
}

/** In a step of its own: within one, sharp would scale first and so multiply the colours by that 0. */
async function withoutAlpha(pixels: Sharp, size: PictureSize): Promise<Sharp> {
  return sharp(await pixels.removeAlpha().raw().toBuffer(), { raw: { ...size, channels: 3 } })
}

function hasAlpha(rgba: Uint8Array): boolean {
  for (let at = 3; at < rgba.length; at += 4) if (rgba[at] !== 0) return true
  return false
}

async function decodeHeic(buffer: Buffer): Promise<Sharp> {
  const { default: heic } = await import('heic-decode')
  // Its published types leave out the size that each picture comes with.
  const [first] = (await heic.all({ buffer })) as HeicPicture[]
  // The decoder takes the file's first picture, which need not be the one that was measured.
  if (first === undefined || first.width * first.height > IMAGE_LIMITS.maxPixels) {
    throw new Error('No HEIC picture of a size that may be decoded')
  }
  const { data, width, height } = await first.decode()
  return sharp(data, { raw: { width, height, channels: 4 } })
}
