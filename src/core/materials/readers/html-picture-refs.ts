/**
 * Finds the pictures of an attached HTML file that may be read: inline ones, and those that a browser saved with it. Any
 * other file beside it may be the user's own, which a stranger's page must not bring along.
 */
import { basename, dirname, extname, isAbsolute, relative, resolve, sep } from 'node:path'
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

/** What browsers add to a page's name, in their several languages, for the folder of its pictures. */
const FOLDER_ENDINGS = ['_files', '-Dateien', '_fichiers', '_archivos', '_file', '.files']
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
  /** Addresses that lead out of the folder of its pictures or to no picture, and inline pictures that cannot be used. */
  readonly outside: number
  /** Picture tags met when the references were full. */
  readonly over: number
}

/** `page` is the real path of the file. */
export function htmlPictureRefs(html: string, page: string): Promise<HtmlPictureRefs> {
  return runInSlices(gather(html, page))
}

function* gather(html: string, page: string): Steps<HtmlPictureRefs> {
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
    const ref = refOf(address, refs.length + 1, page)
    if (typeof ref === 'string') counts[ref] += 1
    else refs.push(ref)
  }
  return { refs, ...counts }
}

function refOf(address: string, position: number, page: string): HtmlPictureRef | 'remote' | 'outside' {
  if (/^data:/i.test(address)) return dataPicture(address, position) ?? 'outside'
  return ELSEWHERE.test(address) ? 'remote' : (localPicture(address, page) ?? 'outside')
}

export function dataPicture(address: string, position: number): HtmlPictureRef | null {
  const [head = '', subtype = ''] = INLINE_HEAD.exec(address) ?? []
  const ending = ownValue(DATA_TYPES, subtype.toLowerCase())
  if (ending === undefined) return null
  const bytes = Buffer.from(address.slice(head.length).replace(/[^A-Za-z0-9+/]+/g, ''), 'base64')
  if (bytes.length === 0 || bytes.length > PICTURE_BYTES) return null
  return { kind: 'data', bytes, name: `inline-${position}.${ending}` }
}

function localPicture(address: string, page: string): HtmlPictureRef | null {
  const written = percentDecoded(address.split(/[?#]/, 1).join(''))
  if (written === null || isAbsolute(written)) return null
  const path = resolve(dirname(page), written)
  const name = basename(path)
  return wasSavedWith(page, path) && chatMaterialKind(name) === 'image' ? { kind: 'local', path, name } : null
}

function percentDecoded(text: string): string | null {
  try {
    return decodeURIComponent(text)
  } catch {
    return null
  }
}

/** Whether the file lies in the folder that a browser makes for the pictures of the page. Both paths are without links. */
export function wasSavedWith(page: string, path: string): boolean {
  const [folder, ...inside] = relative(dirname(page), path).normalize().split(sep)
  const name = basename(page, extname(page)).normalize()
  return inside.length > 0 && FOLDER_ENDINGS.some((ending) => folder === name + ending)
}
