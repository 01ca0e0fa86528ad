/** Everything that reads the web, in one module that is loaded when a question first needs it. */
import type { FetchDeps } from '../../core/web/network/fetch-deps'
import { standInFetchDeps } from '../../core/web/network/stand-in-deps'
import { systemFetchDeps } from '../../core/web/network/system-deps'
import type { SourcePort } from '../../core/web/source-record'
import { createWebSources } from '../../core/web/source-service'
import type { AnswerImageSources } from '../ipc/chat'
import type { AnswerImagesReader } from '../services-types'
import { createAnswerImages } from './answer-images'
import { createImageFetcher } from './image-fetcher'

/** Without a `readPdf` among its dependencies, the service calls a PDF page an unsupported format. */
export function webSourcesAt(standInOrigin: string | null): SourcePort {
  return createWebSources(fetchDepsFor(standInOrigin))
}

export function answerImagesAt(
  standInOrigin: string | null,
  sources: AnswerImageSources,
): AnswerImagesReader {
  return createAnswerImages({ ...sources, fetchImage: createImageFetcher(fetchDepsFor(standInOrigin)) })
}

function fetchDepsFor(standInOrigin: string | null): FetchDeps {
  return standInOrigin === null ? systemFetchDeps : standInFetchDeps(standInOrigin)
}
