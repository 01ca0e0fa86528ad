/** The composition root's way to the web. Nothing behind it is loaded before its first use, so the start is not held up. */
import type { SourcePort } from '../../core/web/source-record'
import { parseUrl } from '../../shared/basics/parse-url'
import type { Language } from '../../shared/question/vocabulary'
import { LOOPBACK_HOSTS } from '../../shared/web-addresses'
import { desktop } from '../desktop'
import type { AnswerImageSources, AnswerImagesReader } from './answer-images'

const WEB_ORIGIN_VARIABLE = 'KESTRANE_E2E_WEB_ORIGIN'

/** The server on this machine that stands in for the whole web in a test; never in a packaged application. */
export function standInWebOrigin(packaged: boolean, env: NodeJS.ProcessEnv): string | null {
  const value = env[WEB_ORIGIN_VARIABLE]
  if (packaged || !value) return null
  const url = parseUrl(value)
  if (url?.protocol !== 'http:' || !LOOPBACK_HOSTS.includes(url.hostname)) {
    throw new Error(`${WEB_ORIGIN_VARIABLE} must be an http address on this machine`)
  }
  return url.origin
}

/** `language` is the window's. */
export function makeWebSources(language: () => Language): SourcePort {
  const port = atFirstUse((web, origin) => web.webSourcesAt(origin, language))
  return {
    fetchSource: async (...call) => (await port()).fetchSource(...call),
    locateQuote: async (...call) => (await port()).locateQuote(...call),
    listSources: async (...call) => (await port()).listSources(...call),
    recordSupport: async (...call) => (await port()).recordSupport(...call),
    sourceText: async (...call) => (await port()).sourceText(...call),
    invalidateQuestion: async (...call) => (await port()).invalidateQuestion(...call),
    reopenQuestion: async (...call) => (await port()).reopenQuestion(...call),
  }
}

export function makeAnswerImages(sources: AnswerImageSources, language: () => Language): AnswerImagesReader {
  const reader = atFirstUse((web, origin) => web.answerImagesAt(origin, language, sources))
  return async (...call) => (await reader())(...call)
}

function atFirstUse<Service>(
  make: (web: typeof import('./web-services'), origin: string | null) => Service,
): () => Promise<Service> {
  const origin = standInWebOrigin(desktop().app.isPackaged, process.env)
  let service: Promise<Service> | undefined
  return () => {
    service ??= import('./web-services').then((web) => make(web, origin))
    return service
  }
}
