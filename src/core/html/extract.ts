/** The readable text of a web page, with its title, publisher, date and pictures, under limits of size and time. */
import { runSteps, type Steps } from '../tasks/steps'
import { decodeEntitySteps } from './entities'
import { Notation } from './notation'
import { PageNotes } from './page-notes'
import { PageOutline } from './page-outline'
import { pagePictures } from './pictures/picture-choice'
import { listingPage } from './structured-data'
import { markupTokens } from './tag-scanner'
import { tidyTextSteps, withoutOuterLines } from './tidy-text'

export type PageExtract = {
  readonly text: string
  readonly title: string | null
  readonly publisher: string | null
  /** As the page writes it. */
  readonly publishedAt: string | null
  readonly hadScripts: boolean
  readonly signInWall: boolean
  /** Addresses as the page writes them, relative ones too. */
  readonly images: readonly string[]
}

type ExtractLimits = { readonly maxChars: number; readonly maxMs: number; readonly now?: () => number }

export const EXTRACT_LIMITS: ExtractLimits = Object.freeze({ maxChars: 5_000_000, maxMs: 2000 })

/** Characters between two looks at the clock, which are also the places to pause. */
const CHECK_EVERY = 65_536
const SIGN_IN_WALL_CHARS = 600
const SIGN_IN_TITLE = /登录|登入|登陆|\b(?:(?:log|sign)\W*in|sign\W*up|authenticate)\b/

export class ExtractionLimitError extends Error {
  override readonly name = 'ExtractionLimitError'
  readonly reason: 'too_long' | 'too_slow'

  constructor(reason: 'too_long' | 'too_slow') {
    super(`extraction limit: ${reason}`)
    this.reason = reason
  }
}

/** Throws `ExtractionLimitError`, and nothing else. */
export function extractHtml(html: string, limits: ExtractLimits = EXTRACT_LIMITS): PageExtract {
  return runSteps(extractHtmlSteps(html, limits))
}

export function* extractHtmlSteps(html: string, limits: ExtractLimits = EXTRACT_LIMITS): Steps<PageExtract> {
  if (html.length > limits.maxChars) throw new ExtractionLimitError('too_long')
  const time = new WorkTime(limits)
  const outline = new PageOutline()
  const notes = new PageNotes(outline)
  yield* time.spend(scan(html, outline, notes))
  const text = yield* time.spend(tidyTextSteps(outline.chosenText()))
  const { title, hadScripts } = notes
  const isListing = listingPage(html, notes.meta('type'), outline.articleCount, () => time.check())
  const extract = {
    text,
    title,
    publisher: notes.publisher(),
    publishedAt: notes.publishedAt(html),
    hadScripts,
    signInWall: text.length < SIGN_IN_WALL_CHARS && isSignInTitle(title),
    images: isListing ? [] : pagePictures(notes.pictureClues()),
  }
  time.check()
  return extract
}

/** The same record for a text that is no markup. */
export function extractPlain(text: string, limits: ExtractLimits = EXTRACT_LIMITS): PageExtract {
  return runSteps(extractPlainSteps(text, { limits }))
}

/** Where blanks keep the columns of a table apart, the text `isLaidOut` and stays as it stands. */
export function* extractPlainSteps(
  text: string,
  { limits = EXTRACT_LIMITS, isLaidOut = false }: { limits?: ExtractLimits; isLaidOut?: boolean } = {},
): Steps<PageExtract> {
  if (text.length > limits.maxChars) throw new ExtractionLimitError('too_long')
  return {
    text: isLaidOut ? withoutOuterLines(text) : yield* tidyTextSteps(text),
    title: null,
    publisher: null,
    publishedAt: null,
    hadScripts: false,
    signInWall: false,
    images: [],
  }
}

export function isSignInTitle(title: string | null): boolean {
  return title !== null && SIGN_IN_TITLE.test(title.toLowerCase())
}

function* scan(html: string, outline: PageOutline, notes: PageNotes): Steps<void> {
  const notation = new Notation()
  let nextPause = CHECK_EVERY
  for (const token of markupTokens(html)) {
    if (typeof token === 'number') {
      if (token < nextPause) continue
      nextPause = token + CHECK_EVERY
      yield
    } else if ('name' in token) {
      notes.addTag(token)
      outline.addText(notation.meet(token))
      outline.addTag(token)
    } else {
      const raw = html.slice(token.from, token.to)
      notes.addText(raw)
      outline.addText(notation.write(yield* decodeEntitySteps(raw)))
    }
  }
  outline.addText(notation.end())
}

/** The time that one extraction has worked. What others do while it pauses is not held against it. */
class WorkTime {
  readonly #now: () => number
  #endsAt: number

  constructor({ maxMs, now = Date.now }: ExtractLimits) {
    this.#now = now
    this.#endsAt = now() + maxMs
  }

  /** Answers the time, or throws when it is up. */
  check(): number {
    const now = this.#now()
    if (now > this.#endsAt) throw new ExtractionLimitError('too_slow')
    return now
  }

  *spend<Result>(steps: Steps<Result>): Steps<Result> {
    for (;;) {
      const step = steps.next()
      const pausedAt = this.check()
      if (step.done) return step.value
      yield
      this.#endsAt += this.#now() - pausedAt
    }
  }
}
