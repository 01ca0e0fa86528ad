/** Puts placeholders where a text names an attached file, in one pass over the text. */
import { oneLine } from '../../core/chat/store/view/titles'
import { isWordCharacter, type KnownName, MIN_CODE_POINTS, type NameScope } from './known-names'
import { memberOf, PLACEHOLDER_SHAPE, placeholder } from './placeholders'

export type Rewrite = (text: string) => string

type Candidate = KnownName & { readonly form: string }

type Found = { readonly at: number; readonly end: number; readonly name: Candidate }

/** By first code unit, the longest first. */
type Matcher = ReadonlyMap<number, readonly Candidate[]>

/** What Markdown takes a backslash before. */
const SIGN = /[!-/:-@[-`{-~]/
const ELLIPSIS = '…'
/** In code units. No title is longer, and those of other devices are not searched any further. */
const TITLE_MAX = 400
/** No file system takes a longer one. */
const FILE_NAME_MAX = 255

export function nameReplacer(scope: NameScope): Rewrite {
  if (scope.names.size === 0) return (text) => text
  const matcher = matcherOf(scope)
  return (text) => replaceKnown(text, matcher, scope)
}

/** For a title of the question, which may have been cut within a name that the question holds. */
export function titleReplacer(scope: NameScope, view: object): Rewrite {
  const asked = namesAsTitled(memberOf(memberOf(view, 'snapshot'), 'question'), scope)
  const rewrite = nameReplacer(scope)
  return (title) => {
    const named = rewrite(title)
    if (!named.endsWith(ELLIPSIS)) return named
    const kept = named.slice(0, -ELLIPSIS.length)
    const cut = cutName(kept, asked)
    return cut ? kept.slice(0, cut.at) + placeholder(cut.n, scope.language) + ELLIPSIS : named
  }
}

/** The names that the question holds, spelled as its title has them: with its backslashes, and one space for several. */
function namesAsTitled(question: unknown, scope: NameScope): NameScope['names'] {
  if (typeof question !== 'string' || scope.names.size === 0) return new Map()
  const found = [...namesIn(question, matcherOf(scope))]
  return new Map(found.map(({ at, end, name }) => [oneLine(question.slice(at, end), TITLE_MAX), name]))
}

function matcherOf({ names }: NameScope): Matcher {
  const groups = new Map<number, Candidate[]>()
  for (const [form, name] of names) {
    const group = groups.get(form.charCodeAt(0)) ?? []
    group.push({ ...name, form })
    groups.set(form.charCodeAt(0), group)
  }
  for (const group of groups.values()) group.sort((a, b) => b.form.length - a.form.length)
  return groups
}

function replaceKnown(text: string, matcher: Matcher, { language }: NameScope): string {
  let done = ''
  let from = 0
  for (const { at, end, name } of namesIn(text, matcher)) {
    done += text.slice(from, at) + placeholder(name.n, language)
    from = end
  }
  return done + text.slice(from)
}

function* namesIn(text: string, matcher: Matcher): Generator<Found> {
  for (let at = 0; at < text.length; ) {
    const found = nameAt(text, at, matcher)
    if (found !== undefined) yield found
    at = found?.end ?? at + (isPairAt(text, at) ? 2 : 1)
  }
}

function nameAt(text: string, at: number, matcher: Matcher): Found | undefined {
  for (const name of matcher.get(text.charCodeAt(at)) ?? []) {
    const { form, left, right } = name
    const end = endOf(form, text, at)
    const stands =
      end !== null &&
      !isPairAt(text, end - 1) &&
      !(left && isWordCharacter(text[at - 1])) &&
      !(right && isWordCharacter(text[end]))
    if (stands) return { at, end, name }
  }
  return undefined
}

/** Where the name ends if it begins here, also when Markdown has backslashes in it: "tax\_return.txt". */
function endOf(form: string, text: string, at: number): number | null {
  if (text.startsWith(form, at)) return at + form.length
  if (form.length > FILE_NAME_MAX) return null
  let end = at
  for (let place = 0; place < form.length; place++, end++) {
    const unit = form.charAt(place)
    if (text[end] === '\\' && text[end + 1] === unit && SIGN.test(unit)) end++
    if (text[end] !== unit) return null
  }
  return end
}

/** The beginning of one of the names, with which the text ends. */
function cutName(text: string, names: NameScope['names']): { at: number; n: string } | undefined {
  for (let at = Math.max(0, text.length - TITLE_MAX); at < text.length; at++) {
    const part = text.slice(at)
    if ([...part].length < MIN_CODE_POINTS) return undefined
    if (PLACEHOLDER_SHAPE.test(part)) continue
    for (const [form, { n, left }] of names) {
      if (form.startsWith(part) && !(left && isWordCharacter(text[at - 1]))) return { at, n }
    }
  }
  return undefined
}

function isPairAt(text: string, at: number): boolean {
  return (text.codePointAt(at) ?? 0) > 0xffff
}
