/** The pictures under an answer: taken from the pages that it cites, and handed to the window ready to draw. */
import { sha256Hex } from '../../core/files/sha256'
import { RecentResults } from '../../core/tasks/recent-results'
import { USER_POSTED_HOSTS } from '../../core/web/hosts'
import { parseUrl } from '../../shared/basics/parse-url'
import { withinDomain } from '../../shared/basics/same-site'
import { TaskSlots } from '../../shared/basics/task-slots'
import type { AnswerImages, SourceRecord } from '../../shared/question/sources'
import type { QuestionView } from '../../shared/question/view'
import { offersPictures, pageAddressOf, picturePages } from '../../shared/rules/chat-answer-media'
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

type AnswerImagesDeps = AnswerImageSources & {
  readonly fetchImage: ImageFetcher
  readonly now?: () => number
}

const ANSWER_IMAGE_LIMITS = Object.freeze({ quick: 3, single: 3, deep: 6 })
const ASKED_PAGES = Object.freeze({ quick: 12, single: 12, deep: 24 })
const FETCH_LIMITS: Omit<ImageLimits, 'timeoutMs'> = Object.freeze({ maxBytes: 5_000_000, maxRedirects: 5 })
/** For all the pictures of one page. The strip waits for every page that is asked. */
const PAGE_MS = 8000
/** All the pictures of the pages that are asked for one answer: a page offers up to three. */
const CACHE_ENTRIES = 72
const FETCH_CONCURRENCY = 4

/** A picture that cannot be had is left out, and tried again at the next request. */
export function createAnswerImages(deps: AnswerImagesDeps): AnswerImagesReader {
  const { view, webAllowed, fetchImage, now = Date.now } = deps
  const cache = new RecentResults<PagePicture | null>(CACHE_ENTRIES, (picture) => picture !== null)

  // Hashed as it arrives: all the pictures of a strip at once would hold the event loop.
  const pictureAt = async (address: string, timeoutMs: number): Promise<PagePicture | null> => {
    const image = await fetchImage(address, { ...FETCH_LIMITS, timeoutMs })
    return image.ok ? { address, image, hash: sha256Hex(image.buffer) } : null
  }

  const offerOf = async (page: SourceRecord): Promise<PageOffer> => {
    const pictures: PagePicture[] = []
    const deadline = now() + PAGE_MS
    for (const address of page.imageUrls ?? []) {
      const timeoutMs = deadline - now()
      if (timeoutMs <= 0) break
      if (logoLikeAddress(address)) continue
      // A picture is an ornament; not even a fault in fetching one may cost the others.
      const picture = await cache.get(address, () => pictureAt(address, timeoutMs)).catch(() => null)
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

    const groups = picturePages(question, version)
    if (groups.length === 0) return { questionId, questionVersion, images: [] }

    // The newest ones, cited or not. A stranger's text can tell a model which pages to cite for the digits of a number in
    // the user's files, and the sites must not learn that from who is asked for pictures.
    const asked = question.sources
      .map(({ record }) => record)
      .filter((record) => record.registeredAtVersion <= questionVersion && mayGivePictures(record))
      .slice(-ASKED_PAGES[version.answer.tier])
    const slots = new TaskSlots(FETCH_CONCURRENCY)
    const offers = await Promise.all(asked.map((page) => slots.run(() => offerOf(page))))

    const strip = new PictureStrip(ANSWER_IMAGE_LIMITS[version.answer.tier])
    for (const group of groups) {
      strip.fill(group.flatMap((record) => offers.find(({ page }) => page === record) ?? []))
    }
    return { questionId, questionVersion, images: strip.images }
  }
}

function mayGivePictures(record: SourceRecord): boolean {
  const host = parseUrl(pageAddressOf(record))?.hostname ?? ''
  return offersPictures(record) && !USER_POSTED_HOSTS.some((domain) => withinDomain(host, domain))
}
