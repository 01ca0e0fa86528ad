/** Finds the pictures of an attached HTML file that may be read: inline ones, and files in its own folder. */
import { basename, isAbsolute, relative, resolve } from 'node:path'
import { ownValue } from '../../../shared/basics/own-value'
import { chatMaterialKind } from '../../../shared/material-limits'
import { decodeEntitySteps } from '../../html/entities'
import { markupTokens } from '../../html/tag-scanner'
import { runInSlices, type Steps } from '../../tasks/steps'

export const HTML_PICTURES = 20
export const PICTURE_BYTES = 10 * 1024 * 1024

/** The file ending that each media subtype of an inline picture is read as. */
// biome-ignore format: a table
const DATA_TYPES: Readonly<Record<string, string>> = Object.freeze({
  png: 'png', jpeg: 'jpg', jpg: 'jpg', gif: 'gif', webp: 'webp', bmp: 'bmp', tiff: 'tiff', heic: 'heic',
  heif: 'heif', avif: 'avif', 'svg+xml': 'svg',
})

const INLINE_HEAD = /^data:image\/([a-z+]{1,12});base64,/i
const ELSEWHERE = /^(?:[a-z][a-z0-9+.-]*:|\/\/)/i
const TOKENS_PER_STEP = 512

export type HtmlPictureRef =
  | { readonly kind: 'data'; readonly bytes: Buffer; readonly name: string }
  | { readonly kind: 'local'; readonly path: string; readonly name: string }

export type HtmlPictureRefs = {
  /** In the page's order. */
  readonly refs: readonly HtmlPictureRef[]
  /** Pictures on the web. */
  readonly remote: number
  /** Addresses that lead out of the folder or to no picture, and inline pictures that cannot be used. */
  readonly outside: number
  /** Picture tags met when the references were full. */
  readonly over: number
}

/** `folder` is the real path of the folder that the file lies in. */
export function htmlPictureRefs(html: string, folder: string): Promise<HtmlPictureRefs> {
  return runInSlices(gather(html, folder))
}

function* gather(html: string, folder: string): Steps<HtmlPictureRefs> {
  const refs: HtmlPictureRef[] = []
  const counts = { remote: 0, outside: 0, over: 0 }
  const seen = new Set([''])
  let tokens = 0
  for (const token of markupTokens(html)) {
    tokens += 1
    if (tokens % TOKENS_PER_STEP === 0) yield
    if (typeof token === 'number' || 'from' in token || token.name !== 'img' || token.closing) continue
    if (refs.length === HTML_PICTURES) {
      counts.over += 1
      continue
    }
    yield
    const address = (yield* decodeEntitySteps(token.attributes.get('src') ?? '')).trim()
    if (seen.has(address)) continue
    seen.add(address)
    const ref = refOf(address, refs.length + 1, folder)
    if (typeof ref === 'string') counts[ref] += 1
    else refs.push(ref)
  }
  return { refs, ...counts }
}

function refOf(address: string, position: number, folder: string): HtmlPictureRef | 'remote' | 'outside' {
  if (/^data:/i.test(address)) return dataPicture(address, position) ?? 'outside'
  return ELSEWHERE.test(address) ? 'remote' : (localPicture(address, folder) ?? 'outside')
}

export function dataPicture(address: string, position: number): HtmlPictureRef | null {
  const [head = '', subtype = ''] = INLINE_HEAD.exec(address) ?? []
  const ending = ownValue(DATA_TYPES, subtype.toLowerCase())
  if (ending === undefined) return null
  const bytes = Buffer.from(address.slice(head.length).replace(/[^A-Za-z0-9+/]+/g, ''), 'base64')
  if (bytes.length === 0 || bytes.length > PICTURE_BYTES) return null
  return { kind: 'data', bytes, name: `inline-${position}.${ending}` }
}

function localPicture(address: string, folder: string): HtmlPictureRef | null {
  const written = percentDecoded(address.split(/[?#]/, 1).join(''))
  if (written === null || isAbsolute(written)) return null
  const path = resolve(folder, written)
  const name = basename(path)
  return liesInside(folder, path) && chatMaterialKind(name) === 'image' ? { kind: 'local', path, name } : null
}

function percentDecoded(text: string): string | null {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

export function liesInside(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '' && !way.startsWith('..') && !isAbsolute(way)
}
