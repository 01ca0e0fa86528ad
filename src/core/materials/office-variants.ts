/** The kinds of Office Open XML file, and how to tell one that is locked with a password. */
import { ownValue } from '../../shared/basics/own-value'

export type OoxmlFamily = 'docx' | 'xlsx' | 'pptx'

export type OoxmlVariant = {
  readonly family: OoxmlFamily
  /** What the package's main part must declare. */
  readonly contentType: string
  readonly macros: boolean
  readonly template: boolean
}

const OPEN = 'application/vnd.openxmlformats-officedocument'
const WITH_MACROS = 'application/vnd.ms'

function variant(family: OoxmlFamily, type: string): OoxmlVariant {
  return {
    family,
    contentType: `${type}.main+xml`,
    macros: type.includes('.macroEnabled'),
    template: type.includes('.template'),
  }
}

export const OOXML_VARIANTS = Object.freeze({
  docx: variant('docx', `${OPEN}.wordprocessingml.document`),
  dotx: variant('docx', `${OPEN}.wordprocessingml.template`),
  docm: variant('docx', `${WITH_MACROS}-word.document.macroEnabled`),
  dotm: variant('docx', `${WITH_MACROS}-word.template.macroEnabledTemplate`),
  xlsx: variant('xlsx', `${OPEN}.spreadsheetml.sheet`),
  xltx: variant('xlsx', `${OPEN}.spreadsheetml.template`),
  xlsm: variant('xlsx', `${WITH_MACROS}-excel.sheet.macroEnabled`),
  xltm: variant('xlsx', `${WITH_MACROS}-excel.template.macroEnabled`),
  xlam: variant('xlsx', `${WITH_MACROS}-excel.addin.macroEnabled`),
  pptx: variant('pptx', `${OPEN}.presentationml.presentation`),
  potx: variant('pptx', `${OPEN}.presentationml.template`),
  ppsx: variant('pptx', `${OPEN}.presentationml.slideshow`),
  pptm: variant('pptx', `${WITH_MACROS}-powerpoint.presentation.macroEnabled`),
  ppsm: variant('pptx', `${WITH_MACROS}-powerpoint.slideshow.macroEnabled`),
})

export const MACRO_NOTE =
  'This file can carry macros (VBA): they were neither run nor read; only the document content is used.'

/** How a compound file begins: the old Office formats, and a newer package once it is encrypted. */
export const CFB = Buffer.from('d0cf11e0a1b11ae1', 'hex')
const ENCRYPTED_STREAM = Buffer.from('EncryptedPackage', 'utf16le')

export function ooxmlVariant(extension: string): OoxmlVariant | null {
  return ownValue<OoxmlVariant>(OOXML_VARIANTS, extension) ?? null
}

/** Any of the family: people give templates and files with macros a plain ending. */
export function variantsOf(family: OoxmlFamily): readonly OoxmlVariant[] {
  return Object.values(OOXML_VARIANTS).filter((each) => each.family === family)
}

export function isEncryptedOoxml(bytes: Uint8Array): boolean {
  const file = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length)
  return file.subarray(0, CFB.length).equals(CFB) && file.includes(ENCRYPTED_STREAM)
}
