/** Everything that reads the web, in one module that is loaded when a question first needs it. */
import type { EncodingGuess } from '../../core/materials/texts/text-encoding'
import type { FetchDeps } from '../../core/web/network/fetch-deps'
import { standInFetchDeps } from '../../core/web/network/stand-in-deps'
import { systemFetchDeps } from '../../core/web/network/system-deps'
import { pdfSourceReader } from '../../core/web/pdf-source-reader'
import type { SourcePort } from '../../core/web/source-record'
import { createWebSources } from '../../core/web/source-service'
import type { Language } from '../../shared/question/vocabulary'
import { type AnswerImageSources, type AnswerImagesReader, createAnswerImages } from './answer-images'
import { createImageFetcher } from './image-fetcher'
import { readerTools } from './reader-access'

export function webSourcesAt(standInOrigin: string | null, language: () => Language): SourcePort {
  // The reading programs are asked for inside the call, so creating the sources loads none of
  // them; the first PDF or encoding guess does. Both share the one set that readerTools keeps.
  const readPdf = pdfSourceReader(async (...call) => (await readerTools()).pdfPages(...call))
  const guessEncoding: EncodingGuess = async (sample) => (await readerTools()).guessEncoding(sample)
  return createWebSources({ ...fetchDepsFor(standInOrigin, language), readPdf, guessEncoding })
}

export function answerImagesAt(
  standInOrigin: string | null,
  language: () => Language,
  sources: AnswerImageSources,
): AnswerImagesReader {
  // These deps are built apart from those of webSourcesAt, and the fetcher puts its own robots
  // gate into them.
  const fetchImage = createImageFetcher(fetchDepsFor(standInOrigin, language))
  return createAnswerImages({ ...sources, fetchImage })
}

function fetchDepsFor(standInOrigin: string | null, language: () => Language): FetchDeps {
  // Null stands for the real web. language is set after the spread, so the window's language is in
  // force whichever deps are chosen.
  return { ...(standInOrigin === null ? systemFetchDeps : standInFetchDeps(standInOrigin)), language }
}
