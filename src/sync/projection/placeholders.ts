/** What stands in the cloud where a view has the name of an attached file. */
import { isRecord } from '../../shared/basics/is-record'
import type { Language } from '../../shared/question/vocabulary'

export type Fields = Readonly<Record<string, unknown>>

const WORDS = Object.freeze({ en: 'Attachment', zh: '附件' })
export const PLACEHOLDER_SHAPE = /^(?:Attachment|附件) [1-9][0-9]*$/

/** The number is a text, since an id may have more digits than a number holds. */
export function placeholder(number: string, language: Language): string {
  return `${WORDS[language]} ${number}`
}

export function languageOf(snapshot: unknown): Language {
  return memberOf(memberOf(snapshot, 'outputScope'), 'language') === 'en' ? 'en' : 'zh'
}

export function materialNumber({ id }: Fields, index: number): string {
  return typeof id === 'string' && /^M[1-9][0-9]*$/.test(id) ? id.slice(1) : String(index + 1)
}

export function isSmallerNumber(number: string, other: string): boolean {
  return number.length === other.length ? number < other : number.length < other.length
}

/** A view may come from another device, so nothing about its shape is taken for granted. */
export function memberOf(value: unknown, key: string): unknown {
  return isRecord(value) ? value[key] : undefined
}

export function listIn(value: unknown, key: string): readonly unknown[] {
  const list = memberOf(value, key)
  return Array.isArray(list) ? list : []
}

type Retitle = (material: Fields & { readonly title: string }, index: number, snapshot: Fields) => string

/** The view with new titles for the materials of its snapshot and of its versions' snapshots. Shares the rest. */
export function retitled<View extends object>(view: View, retitle: Retitle): View {
  const versions = memberOf(view, 'versions')
  return {
    ...withRetitledSnapshot(view, retitle),
    ...(Array.isArray(versions) && { versions: versions.map((each) => withRetitledSnapshot(each, retitle)) }),
  }
}

function withRetitledSnapshot<Holder>(holder: Holder, retitle: Retitle): Holder {
  const snapshot = memberOf(holder, 'snapshot')
  if (!isRecord(snapshot) || !Array.isArray(snapshot.materials)) return holder
  const materials = snapshot.materials.map((item: unknown, index) =>
    isTitled(item) ? { ...item, title: retitle(item, index, snapshot) } : item,
  )
  return { ...holder, snapshot: { ...snapshot, materials } }
}

/** The materials of the view's snapshot, then those of each version's. */
export function titledMaterials(view: unknown): (Fields & { readonly title: string })[] {
  return [view, ...listIn(view, 'versions')]
    .flatMap((holder) => listIn(memberOf(holder, 'snapshot'), 'materials'))
    .filter(isTitled)
}

function isTitled(item: unknown): item is Fields & { readonly title: string } {
  return typeof memberOf(item, 'title') === 'string'
}
