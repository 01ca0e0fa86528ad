/** Which of the pictures that pages offer are worth showing, and how they share the few places under an answer. */
import { SAME_NAME_LETTERS } from '../../core/html/pictures/picture-choice'
import { beginAlike } from '../../core/html/pictures/words'
import { parseUrl } from '../../shared/basics/parse-url'
import type { AnswerImage, SourceRecord } from '../../shared/question/sources'
import { pageAddressOf } from '../../shared/rules/chat-answer-media'
import type { FetchedImage } from './image-fetcher'

export type PagePicture = {
  readonly address: string
  readonly image: FetchedImage
  /** Of the picture's bytes. */
  readonly hash: string
}

export type PageOffer = { readonly page: SourceRecord; readonly pictures: readonly PagePicture[] }

/**
 * Counted in raw bytes; base64 makes them a third longer, so a full strip holds about 16 million
 * characters.
 */
const ANSWER_IMAGES_TOTAL_BYTES = 12_000_000
const SIZES = Object.freeze({
  minWidth: 200,
  minHeight: 120,
  minSquareSide: 400,
  minRatio: 0.33,
  maxRatio: 4,
})
/**
 * Each word has to stand between separators or at an end of the path: site-logo.png is caught,
 * logotype.png is not.
 */
const LOGO_NAME =
  /(?:^|[/_.-])(?:logos?|favicon|apple-touch-icon|sprite|spinner|loading|placeholder|blank|spacer|default[-_]?(?:og|share|social|image|thumb))(?:$|[/_.-])/i

/**
 * An address that cannot be parsed counts as a logo, so the reader skips it. Host and query are
 * not looked at.
 */
export function logoLikeAddress(address: string): boolean {
  const url = parseUrl(address)
  return url === null || LOGO_NAME.test(url.pathname)
}

/** Square pictures are mostly emblems and portraits, so one is kept only when a page has nothing else. */
export function worthShowing(pictures: readonly PagePicture[]): PagePicture[] {
  const fit = pictures.filter(({ image }) => isFit(image))
  const oblong = fit.filter(({ image }) => !isNearSquare(image))
  return oblong.length > 0 ? oblong : fit.slice(0, 1)
}

function isFit(image: FetchedImage): boolean {
  const { width, height } = image
  if (width < SIZES.minWidth || height < SIZES.minHeight) return false
  // The longer side decides, so 400 x 320 is enough. The ratio limits below need no check for a
  // near square.
  if (isNearSquare(image)) return Math.max(width, height) >= SIZES.minSquareSide
  return width / height >= SIZES.minRatio && width / height <= SIZES.maxRatio
}

/**
 * The bounds are each other's inverse, so 500 x 400 and 400 x 500 are judged alike.
 */
function isNearSquare({ width, height }: FetchedImage): boolean {
  return width / height >= 0.8 && width / height <= 1.25
}

/** The letters of the file's name, without its ending. */
function pictureName(address: string): string {
  const file = parseUrl(address)?.pathname.split('/').at(-1) ?? ''
  return file.toLowerCase().replace(/\.[a-z]+$|[^a-z]/g, '')
}

/**
 * Holds the places of one answer. fill may be called for several groups of pages in turn: what an
 * earlier group took stays, and later groups share the places and bytes that remain.
 */
export class PictureStrip {
  readonly #limit: number
  readonly #taken: { readonly shown: AnswerImage; readonly hash: string; readonly name: string }[] = []
  #bytes = 0

  constructor(limit: number) {
    this.#limit = limit
  }

  get images(): AnswerImage[] {
    return this.#taken.map(({ shown }) => shown)
  }

  get isFull(): boolean {
    return this.#taken.length >= this.#limit
  }

  /** Every page has its first chance before any has a second, and none a third. */
  fill(offers: readonly PageOffer[]): void {
    for (const { page, pictures } of offers) this.#takeOneOf(page, pictures.slice(0, 1))
    for (const { page, pictures } of offers) this.#takeOneOf(page, pictures.slice(1))
  }

  #takeOneOf(page: SourceRecord, pictures: readonly PagePicture[]): void {
    for (const { address, image, hash } of pictures) {
      // Goes on instead of stopping, because a later, smaller picture may still fit the bytes that
      // are left.
      if (this.isFull || this.#bytes + image.buffer.length > ANSWER_IMAGES_TOTAL_BYTES) continue
      const name = pictureName(address)
      // The same bytes are a repeat on whichever page they appear; a similar name is one only
      // within a page, since different sites may give one name to different pictures.
      const isRepeat = this.#taken.some(
        (taken) =>
          taken.hash === hash ||
          (taken.shown.sourceId === page.sourceId && beginAlike(taken.name, name, SAME_NAME_LETTERS)),
      )
      if (isRepeat) continue
      this.#taken.push({ shown: answerImage(page, image, hash), hash, name })
      this.#bytes += image.buffer.length
      // One picture ends the turn. A repeat does not, so the next picture in the list gets its
      // chance.
      return
    }
  }
}

function answerImage(page: SourceRecord, image: FetchedImage, hash: string): AnswerImage {
  const pageUrl = pageAddressOf(page)
  return {
    key: hash.slice(0, 16),
    sourceId: page.sourceId,
    pageUrl,
    host: parseUrl(pageUrl)?.hostname ?? '',
    title: page.title,
    dataUrl: `data:${image.contentType};base64,${image.buffer.toString('base64')}`,
    width: image.width,
    height: image.height,
  }
}
