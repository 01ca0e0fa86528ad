/**
 * Reads a robots.txt, and decides by it whether this program may ask for a path. A file may hold tens of
 * thousands of rules, so both are done in slices.
 */
import { runInSlices, type Steps } from '../../tasks/steps'
import { SOURCE_FETCH_IDENTITY } from '../network/headers'
import { SOURCE_URL_MAX_LENGTH } from '../source-url'

type RobotsRule = { readonly allow: boolean; readonly pattern: string }
type RobotsGroup = { readonly agents: readonly string[]; readonly rules: readonly RobotsRule[] }
export type RobotsFile = { readonly groups: readonly RobotsGroup[] }

/** No path is longer, even with every character escaped. A rule is one step of work, so a longer one is not read. */
const MAX_RULE_CHARS = 9 * SOURCE_URL_MAX_LENGTH

export function parseRobots(text: string): Promise<RobotsFile> {
  return runInSlices(parseSteps(text))
}

function* parseSteps(text: string): Steps<RobotsFile> {
  const groups: { agents: string[]; rules: RobotsRule[] }[] = []
  let afterAgentLine = false
  for (const [line] of text.matchAll(/[^\r\n]+/g)) {
    yield
    const [, name = '', written = ''] = /^([^#:]*):([^#]*)/.exec(line) ?? []
    const key = name.trim().toLowerCase()
    const value = written.trim()
    // A sitemap belongs to no group, wherever its line stands.
    if (key === '' || key === 'sitemap') continue
    if (key === 'user-agent') {
      if (!afterAgentLine) groups.push({ agents: [], rules: [] })
      groups.at(-1)?.agents.push(value.toLowerCase())
    } else if ((key === 'allow' || key === 'disallow') && value !== '' && value.length <= MAX_RULE_CHARS) {
      groups.at(-1)?.rules.push({ allow: key === 'allow', pattern: normalizePath(value) })
    }
    afterAgentLine = key === 'user-agent'
  }
  return { groups }
}

/** `path` includes the query. Groups that name this program take the place of those for everybody. */
export async function robotsAllows({ groups }: RobotsFile, path: string): Promise<boolean> {
  const target = normalizePath(path || '/')
  if (target === '/robots.txt') return true
  const groupsFor = (agent: string) => groups.filter(({ agents }) => agents.includes(agent))
  const own = SOURCE_FETCH_IDENTITY.robotsTokens.map(groupsFor).filter((found) => found.length > 0)
  for (const found of own.length > 0 ? own : [groupsFor('*')]) {
    if (!(await runInSlices(allowedBy(found, target)))) return false
  }
  return true
}

/** The longest pattern that matches decides, and an allowing one wins a tie. */
export function* allowedBy(groups: readonly RobotsGroup[], target: string): Steps<boolean> {
  let decisive: RobotsRule = { allow: true, pattern: '' }
  for (const { rules } of groups) {
    for (const rule of rules) {
      const longerBy = rule.pattern.length - decisive.pattern.length
      const outranks = longerBy > 0 || (longerBy === 0 && rule.allow)
      if (outranks && patternMatches(rule.pattern, target)) decisive = rule
      yield
    }
  }
  return decisive.allow
}

/** Printable ASCII only, with percent escapes in upper case. */
export function normalizePath(value: string): string {
  return value.replace(/%[0-9a-fA-F]{2}|[^!-~]+/g, (found) =>
    (found.startsWith('%') ? found : Buffer.from(found).toString('hex').replace(/../g, '%$&')).toUpperCase(),
  )
}

/** "*" stands for any text and a final "$" for the path's end. No piece is ever searched for twice. */
export function patternMatches(pattern: string, path: string): boolean {
  const anchored = pattern.endsWith('$')
  const [first = '', ...pieces] = (anchored ? pattern.slice(0, -1) : pattern).split('*')
  if (!path.startsWith(first)) return false
  const last = anchored ? pieces.pop() : undefined
  let matched = first.length
  for (const piece of pieces) {
    const at = path.indexOf(piece, matched)
    if (at === -1) return false
    matched = at + piece.length
  }
  if (!anchored) return true
  return last === undefined ? matched === path.length : path.slice(matched).endsWith(last)
}
