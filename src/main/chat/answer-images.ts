/** The pictures under an answer: taken from the pages that it cites, and handed to the window ready to draw. */
import { sha256Hex } from '../../core/files/sha256'
import { RecentResults } from '../../core/tasks/recent-results'
import { USER_POSTED_HOSTS } from '../../core/web/hosts'
import { withinDomain } from '../../core/web/source-url'
import { parseUrl } from '../../shared/basics/parse-url'
import { TaskSlots } from '../../shared/basics/task-slots'
import type { AnswerImages, SourceRecord } from '../../shared/question/sources'
import type { QuestionView } from '../../shared/question/view'
import { pageAddressOf, picturePages } from '../../shared/rules/chat-answer-media'
import type { ImageFetcher, ImageLimits } from './image-fetcher'
import {
  logoLikeAddress,
  type PageOffer,
  type PagePicture,
  PictureStrip,
  worthShowing,
} from './picture-strip'

/** What an answer-image reader may see of the application. */
export type AnswerImageSources = {
  readonly view: (questionId: string) => Promise<QuestionView | null>
  readonly webAllowed: () => boolean
}

/** Reads the pictures of one answer version; a picture that cannot be fetched is left out. */
export type AnswerImagesReader = (questionId: string, questionVersion: number) => Promise<AnswerImages>

type AnswerImagesDeps = AnswerImageSources & { readonly fetchImage: ImageFetcher }

const ANSWER_IMAGE_LIMITS = Object.freeze({ quick: 3, single: 3, deep: 6 })
const FETCH_LIMITS: ImageLimits = Object.freeze({ maxBytes: 5_000_000, timeoutMs: 8000, maxRedirects: 5 })
const CACHE_ENTRIES = 64
const FETCH_CONCURRENCY = 4

/** A picture that cannot be had is left out, and tried again at the next request. */
export function createAnswerImages({ view, webAllowed, fetchImage }: AnswerImagesDeps): AnswerImagesReader {
  const cache = new RecentResults<PagePicture | null>(CACHE_ENTRIES, (picture) => picture !== null)

  // Hashed as it arrives: all the pictures of a strip at once would hold the event loop.
  const pictureAt = async (address: string): Promise<PagePicture | null> => {
    const image = await fetchImage(address, FETCH_LIMITS)
    return image.ok ? { address, image, hash: sha256Hex(image.buffer) } : null
  }

  const offerOf = async (page: SourceRecord): Promise<PageOffer> => {
    const pictures: PagePicture[] = []
    for (const address of page.imageUrls ?? []) {
      if (logoLikeAddress(address)) continue
      // A picture is an ornament; not even a fault in fetching one may cost the others.
      const picture = await cache.get(address, () => pictureAt(address)).catch(() => null)
      if (picture !== null) pictures.push(picture)
    }
    return { page, pictures: worthShowing(pictures) }
  }

  return async (questionId, questionVersion) => {
    const question = await view(questionId)
    const version = question?.versions.find(({ snapshot }) => snapshot.questionVersion === questionVersion)
    if (!question || !version?.answer || version.snapshot.web !== 'on' || !webAllowed()) {
      return { questionId, questionVersion, images: [] }
    }

    const limit = ANSWER_IMAGE_LIMITS[version.answer.tier]
    const strip = new PictureStrip(limit)
    const slots = new TaskSlots(FETCH_CONCURRENCY)
    for (const group of picturePages(question, version)) {
      if (strip.isFull) break
      const pages = group.filter(mayGivePictures).slice(0, 2 * limit)
      strip.fill(await Promise.all(pages.map((page) => slots.run(() => offerOf(page)))))
    }
    return { questionId, questionVersion, images: strip.images }
  }
}

function mayGivePictures(record: SourceRecord): boolean {
  const host = parseUrl(pageAddressOf(record))?.hostname ?? ''
  return !USER_POSTED_HOSTS.some((domain) => withinDomain(host, domain))
}
