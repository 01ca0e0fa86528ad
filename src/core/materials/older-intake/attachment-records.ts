/** The forms of an attachment: as it was accepted, as it may be shown, and as a seat's turn receives it. */
import { z } from 'zod'
import { attachmentKindSchema } from '../../../shared/attachment-kinds'
import { boundedText } from '../../../shared/basics/bounded-text'
import {
  type FolderManifest,
  folderManifestSchema,
  manifestPath,
  renderFolderManifestText,
  utf8ByteLength,
  wholeNumber,
} from './folder-manifest'

const digest = z.string().regex(/^[0-9a-f]{64}$/)
const displayName = boundedText({ min: 1, max: 255 })
const filledText = z.string().min(1)

/** Why a listed file was not copied into its folder's snapshot. */
const folderSkipReasonSchema = z.enum(['size', 'count', 'bytes', 'unreadable'])
const attachmentProcessingStatusSchema = z.enum(['ready', 'extracted', 'partial', 'unavailable'])

const folderCopiedFileSchema = z.strictObject({
  path: manifestPath,
  bytes: wholeNumber,
  sha256: digest,
})

const folderSkippedFileSchema = z.strictObject({
  path: manifestPath,
  bytes: wholeNumber,
  reason: folderSkipReasonSchema,
})

/** What is told of a folder's copy. No caller at present, since no folder is copied. */
export const folderSnapshotCopySchema = z.strictObject({
  files: z.array(folderCopiedFileSchema),
  skipped: z.array(folderSkippedFileSchema),
  bytes: wholeNumber,
})

const attachmentExtractionSchema = z.strictObject({
  tool: z.string(),
  version: z.string(),
  status: z.enum(['partial', 'extracted']),
  limitations: z.array(z.string()),
  /** Of the attachment's own bytes, not of the extracted text. */
  sourceHash: digest,
})

export type AttachmentExtraction = z.infer<typeof attachmentExtractionSchema>

const snapshotFields = {
  contentHash: digest.optional(),
  payloadHash: digest.optional(),
  snapshotRef: z.uuid().optional(),
  detectedMime: z.string().optional(),
  processingStatus: attachmentProcessingStatusSchema.optional(),
  extraction: attachmentExtractionSchema.optional(),
}

const payloadIdentity = {
  id: z.uuid().optional(),
  displayName: displayName.optional(),
  mime: z.string().optional(),
  ...snapshotFields,
}

const attachmentHead = {
  id: z.uuid(),
  kind: attachmentKindSchema,
  displayName,
  fileCount: wholeNumber.optional(),
  /** How many of the listed files the folder's snapshot copied. */
  copiedFileCount: wholeNumber.optional(),
}

export const attachmentRecordSchema = z
  .strictObject({
    ...attachmentHead,
    sourcePath: filledText,
    sizeBytes: wholeNumber,
    mime: filledText.optional(),
    folderManifest: folderManifestSchema.optional(),
    ...snapshotFields,
  })
  .superRefine((record, context) => {
    const report = (path: string[], message: string) => context.addIssue({ code: 'custom', path, message })
    const manifest = record.folderManifest
    if (record.kind !== 'folder' && manifest !== undefined) {
      report(['folderManifest'], 'only folder attachments may carry a folder manifest')
    }
    if (record.kind !== 'folder' && record.copiedFileCount !== undefined) {
      report(['copiedFileCount'], 'only folder attachments may carry a copied file count')
    }
    if (manifest === undefined) return
    if (record.fileCount !== manifest.listing.length) {
      report(['fileCount'], 'folder fileCount must equal the frozen manifest listing length')
    }
    if (!statesItsSize(record.displayName, manifest)) {
      report(
        ['folderManifest', 'payloadUtf8Bytes'],
        'folder payloadUtf8Bytes must equal the rendered UTF-8 size',
      )
    }
  })

/** As a window may see it: of a folder only its two counts. No caller at present, since no window shows one. */
export const attachmentPreviewSchema = z.strictObject({
  ...attachmentHead,
  contentHash: snapshotFields.contentHash,
  detectedMime: snapshotFields.detectedMime,
  processingStatus: snapshotFields.processingStatus,
  extraction: snapshotFields.extraction,
})

const imageItem = z.strictObject({ kind: z.literal('image'), path: filledText, ...payloadIdentity })

const fileItem = z.strictObject({
  kind: z.literal('file'),
  path: filledText,
  summary: z.string().optional(),
  textRange: z.strictObject({ start: wholeNumber, end: wholeNumber.min(1) }).optional(),
  /** The seat is handed the file's path in place of its text. */
  delivery: z.literal('reference').optional(),
  /** The whole source file, where only a part of it could be read. */
  originalPath: filledText.optional(),
  ...payloadIdentity,
})

const folderItem = z
  .strictObject({
    kind: z.literal('folder'),
    id: payloadIdentity.id,
    displayName,
    manifest: folderManifestSchema.nullable(),
    snapshotRef: snapshotFields.snapshotRef,
    contentHash: snapshotFields.contentHash,
    payloadHash: snapshotFields.payloadHash,
    processingStatus: snapshotFields.processingStatus,
    /** The folder that the seat may read. */
    path: filledText.optional(),
    files: z.array(folderCopiedFileSchema).optional(),
    skipped: z.array(folderSkippedFileSchema).optional(),
  })
  .refine((item) => item.manifest === null || statesItsSize(item.displayName, item.manifest), {
    path: ['manifest', 'payloadUtf8Bytes'],
    message: 'folder payloadUtf8Bytes must match displayName and manifest',
  })

export const attachmentTurnItemSchema = z.discriminatedUnion('kind', [imageItem, fileItem, folderItem])

function statesItsSize(name: string, manifest: FolderManifest): boolean {
  return manifest.payloadUtf8Bytes === utf8ByteLength(renderFolderManifestText(name, manifest))
}
