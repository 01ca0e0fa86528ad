/**
 * Establishes that bytes are an Office Open XML package of the family that the file's name claims. It reads
 * the content types, the package relationships and the root element of the main part, and no content.
 */
import { posix } from 'node:path'
import { runInSlices, type Steps } from '../../../tasks/steps'
import { elements } from '../../containers/xml-elements'
import { rootElement } from '../../containers/xml-start-tag'
import { assertNoDoctype, partText, XmlSafetyError } from '../../containers/xml-text'
import { openZip, type ZipArchive } from '../../containers/zip'
import { beginsLikeZip, MIB, quotedSignature, ZipError, type ZipLimits } from '../../containers/zip-format'
import type { OoxmlFamily } from '../../office-variants'
import { partPath } from './part-path'

/**
 * The codes are for callers to branch on, and the detail is for people to read. Most codes come
 * from a FailedCheck thrown here, while "unsafe_entry" and "zip_invalid" are given only by
 * verdictOf, which translates errors of the ZIP reader.
 */
type Verdict = {
  readonly code:
    | 'empty'
    | 'not_zip'
    | 'unsafe_entry'
    | 'zip_invalid'
    | 'missing_content_types'
    | 'xml_invalid'
    | 'missing_main_part'
    | 'external_main_part'
    | 'macro_enabled'
    | 'content_type_mismatch'
    | 'wrong_root'
    | 'no_worksheets'
    | 'no_slides'
  readonly detail: string
}

/** Filled in as far as the check gets. */
type Findings = {
  /**
   * Stays empty until the inventory, the last step. In a failed result an empty list may therefore
   * just mean that the check never got that far.
   */
  flags: readonly 'vba_project'[]
  zipEntries?: number
  /**
   * Set before the part is looked up, so that a "missing_main_part" result still tells which name
   * was tried.
   */
  mainPart?: string
  /**
   * Empty if the content types declare nothing for the main part, and absent if the check ended
   * before reading them.
   */
  mainContentType?: string
  worksheetParts?: number
  slideParts?: number
}

export type OfficePrecheck = Readonly<Findings> & {
  readonly ok: boolean
  readonly format: OoxmlFamily
  /** The first failure, if there was one. */
  readonly reasons: readonly Verdict[]
  readonly bytes: number
}

/**
 * Giving `mainContentType` replaces the family's own type and also turns off the separate
 * "macro_enabled" verdict.
 */
type PrecheckOptions = {
  /** The types that the main part may have. */
  readonly mainContentType?: string | readonly string[]
  readonly limits?: Partial<ZipLimits>
}

/**
 * This limit holds for the package relationships too.
 */
const MAX_CONTENT_TYPES_BYTES = MIB
const MAX_MAIN_PART_BYTES = 64 * MIB
const CONTENT_TYPES = '[Content_Types].xml'
const RELATIONSHIPS = '_rels/.rels'
const SCHEMAS = 'http://schemas.openxmlformats.org'
const CONTENT_TYPES_NS = `${SCHEMAS}/package/2006/content-types`
const RELATIONSHIPS_NS = `${SCHEMAS}/package/2006/relationships`
/**
 * Types are compared with this after usualSpelling, so one constant serves both spellings.
 */
const OFFICE_DOCUMENT_RELATIONSHIP = `${SCHEMAS}/officeDocument/2006/relationships/officeDocument`

/**
 * `mainPart` is only the fallback for a package without a relationships member. `root` has the
 * form that readPart builds, the namespace in braces and then the local name, so the two compare
 * as plain strings.
 */
const FAMILIES = Object.freeze({
  docx: {
    contentType: 'application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml',
    macroContentType: 'application/vnd.ms-word.document.macroEnabled.main+xml',
    mainPart: 'word/document.xml',
    root: `{${SCHEMAS}/wordprocessingml/2006/main}document`,
  },
  xlsx: {
    contentType: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet.main+xml',
    macroContentType: 'application/vnd.ms-excel.sheet.macroEnabled.main+xml',
    mainPart: 'xl/workbook.xml',
    root: `{${SCHEMAS}/spreadsheetml/2006/main}workbook`,
  },
  pptx: {
    contentType: 'application/vnd.openxmlformats-officedocument.presentationml.presentation.main+xml',
    macroContentType: 'application/vnd.ms-powerpoint.presentation.macroEnabled.main+xml',
    mainPart: 'ppt/presentation.xml',
    root: `{${SCHEMAS}/presentationml/2006/main}presentation`,
  },
})

/** Ends the check from however deep inside it. */
class FailedCheck extends Error {
  constructor(
    readonly code: Verdict['code'],
    detail: string,
  ) {
    super(detail)
  }
}

/** A failed check is a result, not an error. */
export async function precheckOfficeBuffer(
  buffer: Uint8Array,
  format: OoxmlFamily,
  options: PrecheckOptions = {},
): Promise<OfficePrecheck> {
  // checkPackage writes into this object instead of returning it, so whatever it learned before a
  // failure still reaches the result.
  const findings: Findings = { flags: [] }
  // Success gives no reasons and a known failure gives exactly one. An error that verdictOf does
  // not recognise is thrown again there, and so rejects the promise of the whole check.
  const reasons = await checkPackage(buffer, format, options, findings).then(
    () => [],
    (error: unknown) => [verdictOf(error)],
  )
  return { ok: reasons.length === 0, format, reasons, bytes: buffer.length, ...findings }
}

/**
 * FailedCheck carries its own code. Errors of the XML layer become "xml_invalid", and those of the
 * ZIP layer become "zip_invalid", except for an unsafe entry, which keeps its code.
 */
function verdictOf(error: unknown): Verdict {
  if (error instanceof FailedCheck) return { code: error.code, detail: error.message }
  if (error instanceof XmlSafetyError) return { code: 'xml_invalid', detail: error.message }
  if (!(error instanceof ZipError)) throw error
  return { code: error.code === 'unsafe_entry' ? 'unsafe_entry' : 'zip_invalid', detail: error.message }
}

/**
 * Each step relies on the ones before it: the archive must open before its members are read, and
 * the main part must be known before its type and root can be judged. The first failure ends the
 * check, so the order also decides which verdict a file with several faults gets.
 */
async function checkPackage(
  buffer: Uint8Array,
  format: OoxmlFamily,
  options: PrecheckOptions,
  findings: Findings,
): Promise<void> {
  if (buffer.length === 0) throw new FailedCheck('empty', 'empty file')
  if (!beginsLikeZip(buffer)) {
    throw new FailedCheck(
      'not_zip',
      `not a ZIP local file header at offset 0 (got ${quotedSignature(buffer)})`,
    )
  }
  const archive = await openZip(buffer, options.limits)
  findings.zipEntries = archive.entries.length
  const contentTypes = await readContentTypes(archive)

  const family = FAMILIES[format]
  // A relationships member, once present, decides alone. If it names no main part the check fails,
  // and the family's usual place is not tried.
  const mainPart = archive.has(RELATIONSHIPS) ? await relatedMainPart(archive) : family.mainPart
  findings.mainPart = mainPart
  if (!archive.has(mainPart)) {
    throw new FailedCheck('missing_main_part', `main part ${JSON.stringify(mainPart)} missing from package`)
  }
  findings.mainContentType = await runInSlices(declaredType(contentTypes, mainPart))
  // Comes before the main part is read, so a wrong type is reported without unpacking a part of up
  // to 64 MiB.
  checkContentType(findings.mainContentType, format, options)
  const { root } = await readPart(archive, mainPart, MAX_MAIN_PART_BYTES)
  if (root !== family.root) throw new FailedCheck('wrong_root', `main part root ${root} != ${family.root}`)

  takeInventory([...archive.names()], format, findings)
}

/** `root` is the name of the root element after its namespace in braces. */
async function readPart(
  archive: ZipArchive,
  name: string,
  maxBytes: number,
): Promise<{ xml: string; root: string }> {
  const xml = await partText(archive, name, maxBytes)
  // Must come before the root is parsed, so that no document with a doctype gets as far as a
  // verdict on its root.
  await runInSlices(assertNoDoctype(xml, name))
  const root = await runInSlices(rootElement(xml))
  // "unreadable" has no braces and so equals no expected root. The callers' own comparison then
  // turns it into a failure.
  return { xml, root: root ? `{${usualSpelling(root.namespace)}}${root.local}` : 'unreadable' }
}

/** The strict form of the format has the same names in another spelling. */
function usualSpelling(name: string): string {
  // For example, a name ending in "wordprocessingml/main" becomes one ending in
  // "wordprocessingml/2006/main". Names that do not begin with the strict prefix come back
  // unchanged.
  return name.replace(/^http:\/\/purl\.oclc\.org\/ooxml\/(\w+)\//, `${SCHEMAS}/$1/2006/`)
}

async function readContentTypes(archive: ZipArchive): Promise<string> {
  if (!archive.has(CONTENT_TYPES)) throw new FailedCheck('missing_content_types', `missing ${CONTENT_TYPES}`)
  const { xml, root } = await readPart(archive, CONTENT_TYPES, MAX_CONTENT_TYPES_BYTES)
  const expected = `{${CONTENT_TYPES_NS}}Types`
  if (root !== expected)
    throw new FailedCheck('xml_invalid', `${CONTENT_TYPES} root is ${root}, not ${expected}`)
  return xml
}

/**
 * Returns a member name without a leading slash, as the archive lists them. Whether that member
 * exists is for the caller to check.
 */
async function relatedMainPart(archive: ZipArchive): Promise<string> {
  const { xml, root } = await readPart(archive, RELATIONSHIPS, MAX_CONTENT_TYPES_BYTES)
  if (root !== `{${RELATIONSHIPS_NS}}Relationships`) {
    throw new FailedCheck(
      'xml_invalid',
      `${RELATIONSHIPS} root is not {package/2006/relationships}Relationships`,
    )
  }
  const relationships = await runInSlices(elements(xml, 'Relationship'))
  // The first matching relationship counts, even if others follow.
  const main = relationships.find(
    ({ attributes }) => usualSpelling(attributes.get('Type') ?? '') === OFFICE_DOCUMENT_RELATIONSHIP,
  )
  if (!main) throw new FailedCheck('missing_main_part', `${RELATIONSHIPS} has no officeDocument relationship`)
  // A missing mode counts as internal. Every value other than "Internal" fails, not just
  // "External".
  if ((main.attributes.get('TargetMode') ?? 'Internal') !== 'Internal') {
    throw new FailedCheck('external_main_part', 'officeDocument relationship is External')
  }
  // The folder is empty because these targets start from the package root: "word/document.xml" and
  // "/word/document.xml" both give "word/document.xml".
  return partPath('', main.attributes.get('Target') ?? '')
}

/** The part's own entry, if need be in another letter case, else that of its extension. The last of several holds. */
function* declaredType(contentTypes: string, part: string): Steps<string> {
  // "word/document.xml" gives "xml", without the dot, as the defaults write it.
  const extension = posix.extname(part).slice(1).toLowerCase()
  const overrides = yield* elements(contentTypes, 'Override')
  const defaults = yield* elements(contentTypes, 'Default')
  // Part names here begin with a slash and archive names do not, so one slash is taken off before
  // comparing.
  const nameOf = ({ attributes }: (typeof overrides)[number]) =>
    attributes.get('PartName')?.replace(/^\//, '')
  // The exact name is tried over all overrides first, so a later entry that differs in case cannot
  // displace it.
  const entry =
    overrides.findLast((each) => nameOf(each) === part) ??
    overrides.findLast((each) => nameOf(each)?.toLowerCase() === part.toLowerCase()) ??
    defaults.findLast(({ attributes }) => attributes.get('Extension')?.toLowerCase() === extension)
  // An entry without a type gives an empty string too; the search does not move on to a weaker
  // match.
  return entry?.attributes.get('ContentType') ?? ''
}

function checkContentType(declared: string, format: OoxmlFamily, { mainContentType }: PrecheckOptions): void {
  // Tested before the general comparison, which would otherwise report such a file as a mere
  // mismatch.
  if (mainContentType === undefined && declared === FAMILIES[format].macroContentType) {
    throw new FailedCheck(
      'macro_enabled',
      `macro-enabled main part content type for a .${format} claim: ${declared}`,
    )
  }
  // Flattening turns a single type and a list of types into the same flat list. An empty list
  // accepts nothing.
  const expected = [mainContentType ?? FAMILIES[format].contentType].flat()
  if (!expected.includes(declared)) {
    const detail = `main part content type ${JSON.stringify(declared)} does not match .${format} (${expected.join(', ')})`
    throw new FailedCheck('content_type_mismatch', detail)
  }
}

function takeInventory(names: readonly string[], format: OoxmlFamily, findings: Findings): void {
  // The patterns must not have the "g" flag: `test` would then remember its position from one name
  // to the next and miscount.
  const count = (pattern: RegExp) => names.filter((name) => pattern.test(name)).length
  // A macro project is only noted and does not fail the check. It is found by the end of its name,
  // in any folder and letter case.
  if (count(/vbaproject\.bin$/i) > 0) findings.flags = ['vba_project']
  if (format === 'xlsx') {
    // "xl/worksheets/sheet1.xml" counts, but "xl/worksheets/_rels/sheet1.xml.rels" does not. The
    // count is stored before the test, so a failed result shows the 0.
    findings.worksheetParts = count(/^xl\/worksheets\/sheet[^/]*\.xml$/)
    if (findings.worksheetParts === 0) throw new FailedCheck('no_worksheets', 'xlsx has no worksheet parts')
  }
  if (format === 'pptx') {
    findings.slideParts = count(/^ppt\/slides\/slide[^/]*\.xml$/)
    if (findings.slideParts === 0) throw new FailedCheck('no_slides', 'pptx has no slide parts')
  }
}
