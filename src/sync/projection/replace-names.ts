/** Puts placeholders where a text names an attached file, in one pass over the text. */
import { isWordCharacter, type KnownName, type NameScope } from './known-names'
import { placeholder } from './placeholders'

export type Rewrite = (text: string) => string

type Candidate = KnownName & { readonly form: string }

/** By first code unit, the longest first. */
type Matcher = ReadonlyMap<number, readonly Candidate[]>

export function nameReplacer(scope: NameScope): Rewrite {
  if (scope.names.size === 0) return (text) => text
  const matcher = matcherOf(scope)
  return (text) => replaceKnown(text, matcher, scope)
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
  let at = 0
  while (at < text.length) {
    const found = matcher.get(text.charCodeAt(at))?.find((candidate) => standsAt(text, at, candidate))
    if (found === undefined) {
      at += isPairAt(text, at) ? 2 : 1
    } else {
      done += text.slice(from, at) + placeholder(found.n, language)
      at += found.form.length
      from = at
    }
  }
  return done + text.slice(from)
}

function standsAt(text: string, at: number, { form, left, right }: Candidate): boolean {
  const end = at + form.length
  return (
    text.startsWith(form, at) &&
    !isPairAt(text, end - 1) &&
    !(left && isWordCharacter(text[at - 1])) &&
    !(right && isWordCharacter(text[end]))
  )
}

function isPairAt(text: string, at: number): boolean {
  return (text.codePointAt(at) ?? 0) > 0xffff
}
