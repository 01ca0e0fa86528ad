/** Reads the rules by which a Word file counts its clauses. */
import type { Steps } from '../../../../tasks/steps'
import { isPlusBullet } from './bullets'
import { LEVELS, type Level, type List, Numbering, newLevel, type Rules } from './numbering'
import type { Styles } from './styles'
import { attributeOf, isOn, TagScan, tagPattern } from './tag-scan'

/**
 * The pattern wants a space, a slash or ">" behind the name, so "num" does not match "numFmt", nor
 * "lvl" "lvlText".
 */
const NUMBERING_TAGS = tagPattern([
  ...['abstractNum', 'num', 'abstractNumId', 'numStyleLink', 'lvlOverride', 'startOverride'],
  ...['lvl', 'start', 'numFmt', 'lvlText', 'lvlRestart', 'pStyle', 'isLgl', 'rFonts'],
])

/** Word itself takes 31 characters. */
const LONGEST_TEXT = 100

/** `numbering`: that part of the package, empty when it has none. */
export function* readNumbering(numbering: string, styles: Styles): Steps<Numbering> {
  const rules = new Map<string, Rules>()
  const lists = new Map<string, List>()
  let rule: Rules = { levels: new Map(), counts: new Map() }
  let list: List = { rules: '', levels: new Map(), starts: new Map() }
  // The map that the next "lvl" is put into: that of the rules after an "abstractNum", that of the
  // list after a "num". So one branch reads both the rules' levels and a list's own.
  let levels = rule.levels
  let level = newLevel(0)
  let overridden = 0
  let hasPlusBullet = false
  const tags = new TagScan(numbering, NUMBERING_TAGS)
  for (let tag = yield* tags.next(); tag; tag = yield* tags.next()) {
    // An end tag has no attributes. Taken for a start tag, "</w:lvl>" would put an empty level at
    // index 0, over the one just read.
    if (tag.step < 0) continue
    const value = attributeOf(tag, 'val') ?? ''
    const index = levelNumber(attributeOf(tag, 'ilvl'))
    switch (tag.local) {
      case 'abstractNum':
        levels = new Map()
        rule = { levels, counts: new Map() }
        rules.set(attributeOf(tag, 'abstractNumId') ?? '', rule)
        break
      case 'num':
        levels = new Map()
        list = { rules: '', levels, starts: new Map() }
        lists.set(attributeOf(tag, 'numId') ?? '', list)
        break
      case 'rFonts':
        level.font = attributeOf(tag, 'ascii')
        break
      case 'abstractNumId':
        list.rules = value
        break
      case 'numStyleLink':
        rule.style = value
        break
      case 'lvlOverride':
        overridden = index
        break
      case 'startOverride':
        // Belongs to the "lvlOverride" opened last, which alone carries the index.
        list.starts.set(overridden, Number(value) || 0)
        break
      case 'lvl':
        level = newLevel(index)
        levels.set(index, level)
        break
      default:
        describe(level, tag.local, value)
        hasPlusBullet ||= tag.local === 'lvlText' && isPlusBullet(value)
    }
  }
  // Handed over only after the whole scan, so a plus bullet in the last list also counts for the
  // bullets of the first.
  return new Numbering(rules, lists, styles, hasPlusBullet)
}

/** Counted from 0. */
export function levelNumber(written: string | undefined): number {
  // "12" gives 8, "-1" gives 0, and so does a missing or unreadable value.
  return Math.min(Math.max(Number(written) || 0, 0), LEVELS - 1)
}

function describe(level: Level, property: string, value: string): void {
  switch (property) {
    case 'start':
      level.start = Number(value) || 0
      break
    case 'numFmt':
      level.format = value
      break
    case 'lvlText':
      level.text = value.slice(0, LONGEST_TEXT)
      break
    case 'lvlRestart':
      // With 0 the level never starts anew. With 1 it does so only behind a paragraph on level 0,
      // whereas by default any level before it will do.
      level.restartsBelow = Number(value) || 0
      break
    case 'pStyle':
      level.style = value
      break
    case 'isLgl':
      // A tag without a value arrives here as an empty string, which counts as on.
      level.inDigits = isOn(value)
      break
  }
}
