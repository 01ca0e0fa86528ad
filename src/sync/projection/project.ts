/// <reference lib="es2024.string" />
/**
 * The privacy projection: all of a question that may leave this computer. It keeps only listed members, and
 * holds neither the names of attached files nor references to keys. Projecting a projection changes nothing.
 */
import { isRecord } from '../../shared/basics/is-record'
import { MATERIAL_ID_PATTERN } from '../../shared/material-limits'
import { checkDepth } from './depth'
import { knownNames, type NameScope, wellFormedNames } from './known-names'
import { languageOf, materialNumber, memberOf, placeholder, retitled, titledMaterials } from './placeholders'
import { nameReplacer, type Rewrite, titleReplacer } from './replace-names'

const ALLOWED_TOP_KEYS: ReadonlySet<string> = new Set([
  'budget',
  'createdAt',
  'degraded',
  'eventSeq',
  'eventSeqEpoch',
  'failure',
  'language',
  'organizer',
  'origin',
  'persistFormat',
  'questionId',
  'run',
  'seatSwitches',
  'seats',
  'snapshot',
  'sources',
  'tier',
  'timing',
  'title',
  'updatedAt',
  'versions',
  'web',
])

/** These stay here even if somebody adds them to the list above. */
const ALWAYS_DROPPED_KEYS: ReadonlySet<string> = new Set([
  'materials',
  'spend',
  'spendWaived',
  'vendorSearch',
])

/** Texts that identify something; a placeholder would break them. */
const IDENTIFYING_KEYS: ReadonlySet<string> = new Set(['id', 'questionId', 'url', 'snapshotPath'])
const DIGEST_KEY = /(?:hash|sha256|digest)$/

/** `titled` are the materials whose title is a placeholder already. */
type Walk = { readonly rewrite: Rewrite; readonly titled: ReadonlySet<unknown> }

/** A new tree that shares nothing with the view. Throws `ProjectionDepthError`. */
export function projectForSync(view: object): Record<string, unknown> {
  checkDepth(view)
  const allowed = Object.entries(view).filter(
    ([key, value]) => value !== undefined && ALLOWED_TOP_KEYS.has(key) && !ALWAYS_DROPPED_KEYS.has(key),
  )
  const kept = retitled(Object.fromEntries(allowed), (material, index, snapshot) =>
    placeholder(materialNumber(material, index), languageOf(snapshot)),
  )
  const { outer, versions } = knownNames(view)
  const titled = new Set(titledMaterials(kept))
  const walk = { rewrite: nameReplacer(outer), titled }
  const copyVersion = (version: unknown, index: number) =>
    copy(version, 'versions', { rewrite: nameReplacer(overlaid(outer, versions[index])), titled })

  const copyMember = (key: string, value: unknown) => {
    if (key === 'versions' && Array.isArray(value)) return value.map(copyVersion)
    if (key === 'title' && typeof value === 'string') return titleReplacer(outer, view)(value)
    return copy(value, key, walk)
  }
  return Object.fromEntries(Object.entries(kept).map(([key, value]) => [key, copyMember(key, value)]))
}

/** Texts that travel beside the view, such as its title, with the same placeholders as in its projection. */
export function projectConversationTexts<Key extends string>(
  view: object,
  texts: Readonly<Record<Key, string>>,
): Record<Key, string> {
  checkDepth(view)
  const { names, language } = knownNames(view).outer
  const rewrite = titleReplacer({ names: wellFormedNames(names), language }, view)
  const projected: Record<Key, string> = { ...texts }
  for (const key in projected) projected[key] = rewrite(projected[key].toWellFormed())
  return projected
}

/** Inside a version, its own numbering and language hold. */
function overlaid(outer: NameScope, own: NameScope | undefined): NameScope {
  return own === undefined
    ? outer
    : { names: new Map([...outer.names, ...own.names]), language: own.language }
}

/** `key` names the member that holds the value, or the list that it is in. */
function copy(value: unknown, key: string, walk: Walk): unknown {
  if (typeof value === 'string') return isIdentifying(key) ? value : walk.rewrite(value)
  if (Array.isArray(value)) return value.map((item) => copy(item, key, walk))
  if (!isRecord(value)) return value
  // Built from entries, since an assignment would take a member "__proto__" for the prototype.
  return Object.fromEntries(
    Object.entries(value)
      .filter(([name]) => name !== 'credentialRef')
      .map(([name, member]) => [
        name,
        name === 'title' && walk.titled.has(value) ? member : copy(quotable(name, member), name, walk),
      ]),
  )
}

/** A change in a reply may be proved by a sentence of an attached file, which stays here. */
function quotable(name: string, member: unknown): unknown {
  const isOfFile = name === 'quote' && MATERIAL_ID_PATTERN.test(String(memberOf(member, 'sourceId')))
  return isOfFile ? null : member
}

function isIdentifying(key: string): boolean {
  return IDENTIFYING_KEYS.has(key) || DIGEST_KEY.test(key.toLowerCase())
}
