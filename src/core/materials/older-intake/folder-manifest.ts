/**
 * The manifest that freezes the listing of an attached folder, and its canonical text. A manifest states the
 * size of that text, so the text must come out the same wherever it is made.
 */
import { z } from 'zod'
import { ownValue } from '../../../shared/basics/own-value'

const MANIFEST_LIMITS = Object.freeze({ paths: 2_000, payloadBytes: 32_768 })
const UNSAFE_PATH = 'folder manifest path must be normalized and relative'

export const wholeNumber = z.int().min(0)
export const manifestPath = z.string().min(1).refine(folderPathIsSafe, UNSAFE_PATH)

/** How many entries were left out of the listing, by reason. */
const folderOmittedSchema = z.strictObject({
  credential: wholeNumber,
  ignored: wholeNumber,
  hidden: wholeNumber,
  symlink: wholeNumber,
  unsupported: wholeNumber,
  error: byFileError(wholeNumber),
  limit: z.strictObject({
    depth: wholeNumber,
    fileCount: wholeNumber,
    folderPayloadBytes: wholeNumber,
    entryBudget: wholeNumber,
    deadline: wholeNumber,
  }),
})

/** Which limits cut the walk short. */
const folderCutoffSchema = z.strictObject({
  fileCount: z.boolean(),
  entryBudget: z.boolean(),
  deadline: z.boolean(),
  fsError: byFileError(z.boolean()),
})

export const folderManifestSchema = z
  .strictObject({
    manifestVersion: z.literal('v1'),
    listing: z.array(manifestPath).max(MANIFEST_LIMITS.paths),
    summaries: z.record(manifestPath, z.string(), {
      error: ({ code }) => (code === 'invalid_key' ? UNSAFE_PATH : undefined),
    }),
    omitted: folderOmittedSchema,
    cutoff: folderCutoffSchema,
    payloadUtf8Bytes: wholeNumber.max(MANIFEST_LIMITS.payloadBytes),
  })
  .superRefine(({ listing, summaries }, context) => {
    const report = (path: PropertyKey[], message: string) =>
      context.addIssue({ code: 'custom', path, message })
    const listed = new Set(listing)
    if (listed.size < listing.length) report(['listing'], 'folder manifest paths must be unique')
    const misplaced = listing.findIndex((path, at) => at > 0 && compareUtf8(listing[at - 1] ?? '', path) >= 0)
    if (misplaced >= 0)
      report(['listing', misplaced], 'folder manifest paths must use strict UTF-8 byte order')
    for (const path of Object.keys(summaries)) {
      if (!listed.has(path)) report(['summaries', path], 'folder summary path must be listed')
    }
  })

export type FolderManifest = z.infer<typeof folderManifestSchema>

export function renderFolderManifestText(
  displayName: string,
  manifest: Pick<FolderManifest, 'listing' | 'summaries' | 'omitted' | 'cutoff'>,
): string {
  return JSON.stringify({
    type: 'folder_manifest',
    name: displayName,
    files: manifest.listing,
    summaries: manifest.listing.flatMap((path) => {
      const summary = ownValue(manifest.summaries, path)
      return summary === undefined ? [] : [{ path, summary }]
    }),
    omitted: inSchemaOrder(folderOmittedSchema, manifest.omitted),
    cutoff: inSchemaOrder(folderCutoffSchema, manifest.cutoff),
  })
}

export function utf8ByteLength(value: string): number {
  return Buffer.byteLength(value)
}

/** Byte order, which differs from the order of UTF-16 units for characters past U+FFFF. */
export function compareUtf8(left: string, right: string): number {
  return Buffer.compare(Buffer.from(left), Buffer.from(right))
}

/** Whether a path stays inside its folder on every system, and has only this one spelling. */
export function folderPathIsSafe(path: string): boolean {
  if (/[\0\\]|^[A-Za-z]:/.test(path)) return false
  return path.split('/').every((segment) => segment !== '' && segment !== '.' && segment !== '..')
}

function byFileError<Value extends z.ZodType>(value: Value) {
  return z.strictObject({ permission: value, vanished: value, typeChanged: value, io: value })
}

/** Parsing puts the keys in the schema's order. A record that does not parse is refused by its own check. */
function inSchemaOrder<Value>(schema: z.ZodType<Value>, value: Value): Value {
  return schema.safeParse(value).data ?? value
}
