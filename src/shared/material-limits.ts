/**
 * The files that a question can carry: their kinds, their limits, and the form in which the window names
 * them. The window and the main process judge a file by the same tables.
 */
export const CHAT_MATERIAL_LIMITS = Object.freeze({
  /** Files of one request: one question or one added message. */
  maxFiles: 15,
  maxFileBytes: 30_000_000,
  /** What `maxFiles` files of `maxFileBytes` come to, so nothing has to test it. */
  maxTotalBytes: 450_000_000,
  /** The total that earlier versions refused; saved questions still show such refusals. */
  legacyTotalBytes: 30_000_000,
  /** Characters of one material that a seat is shown at most. Blanks behind a blank, as between columns, don't count. */
  maxSeatChars: 120_000,
  /** The same with every blank. */
  maxSeatCharsWithBlanks: 480_000,
  /** Characters of one material's text that are kept on disk. */
  maxSnapshotChars: 4_000_000,
})

/** What one seat call may carry in pictures. */
export const CHAT_PICTURE_LIMITS = Object.freeze({
  /** The latest picture files of a question: as many as one message can bring, and 21 MB at the most. */
  maxPictures: 15,
  /** Pages of documents go only as long as a call has fewer pictures than this. */
  maxWithPages: 6,
  maxPictureBase64Chars: 1_400_000,
  /** The number above which earlier versions refused picture files; saved questions still show such refusals. */
  legacyPictures: 6,
})

/** "M" and a number from 1 to 9999. */
export const MATERIAL_ID_PATTERN = /^M[1-9][0-9]{0,3}$/

// biome-ignore format: one list, read as a whole
export const CHAT_MATERIAL_TEXT_EXTENSIONS: readonly string[] = Object.freeze([
  'txt', 'md', 'markdown', 'csv', 'tsv', 'json', 'jsonl', 'html', 'htm', 'xml', 'yaml', 'yml', 'py', 'js',
  'jsx', 'ts', 'tsx', 'css', 'sql', 'sh', 'swift', 'go', 'rs', 'java', 'c', 'cpp', 'h', 'rb', 'php', 'kt',
  'kts', 'lua', 'toml', 'ini', 'cfg', 'conf', 'log', 'ipynb', 'ps1', 'zsh', 'bash', 'r', 'scala', 'cs', 'hpp',
  'cc', 'm', 'vue', 'scss', 'less', 'dart', 'pl',
])

/** Whole names of text files that have no extension. */
export const CHAT_MATERIAL_TEXT_FILENAMES: readonly string[] = Object.freeze(['makefile', 'dockerfile'])

// biome-ignore format: one list, read as a whole
const DOCUMENTS = [
  'pdf', 'docx', 'xlsx', 'pptx', 'doc', 'rtf', 'odt', 'xls', 'ppt', 'docm', 'dotx', 'dotm', 'xlsm', 'xltx',
  'xltm', 'xlam', 'xlsb', 'pptm', 'potx', 'ppsx', 'ppsm', 'ods', 'odp', 'ots', 'otp', 'pages', 'numbers', 'key',
  'dot', 'xlt', 'pot', 'pps',
] as const
export type DocumentExtension = (typeof DOCUMENTS)[number]
export const CHAT_MATERIAL_DOCUMENT_EXTENSIONS: readonly string[] = Object.freeze(DOCUMENTS)

// biome-ignore format: one list, read as a whole
const IMAGES = [
  'png', 'jpg', 'jpeg', 'webp', 'gif', 'heic', 'heif', 'tif', 'tiff', 'bmp', 'svg', 'avif',
] as const
export type ImageExtension = (typeof IMAGES)[number]
export const CHAT_MATERIAL_IMAGE_EXTENSIONS: readonly string[] = Object.freeze(IMAGES)

const ARCHIVES = ['zip'] as const
export type ArchiveExtension = (typeof ARCHIVES)[number]
export const CHAT_MATERIAL_ARCHIVE_EXTENSIONS: readonly string[] = Object.freeze(ARCHIVES)

/** Documents that can be a folder on disk. */
export const CHAT_MATERIAL_PACKAGE_EXTENSIONS: readonly string[] = Object.freeze(['pages', 'numbers', 'key'])

/** Old office formats whose reading often gives no text. */
export const CHAT_MATERIAL_LEGACY_EXTENSIONS: readonly string[] = Object.freeze([
  'xls',
  'ppt',
  'xlt',
  'pot',
  'pps',
])

export type ChatMaterialKind = 'html' | 'text' | 'document' | 'image' | 'archive'

/** The kind of a file by its name; null when it is not accepted. */
export function chatMaterialKind(fileName: string): ChatMaterialKind | null {
  const name = fileName.toLowerCase()
  const dot = name.lastIndexOf('.')
  if (dot <= 0) return CHAT_MATERIAL_TEXT_FILENAMES.includes(name) ? 'text' : null
  const extension = name.slice(dot + 1)
  if (extension === 'html' || extension === 'htm') return 'html'
  if (CHAT_MATERIAL_TEXT_EXTENSIONS.includes(extension)) return 'text'
  if (CHAT_MATERIAL_DOCUMENT_EXTENSIONS.includes(extension)) return 'document'
  if (CHAT_MATERIAL_IMAGE_EXTENSIONS.includes(extension)) return 'image'
  if (CHAT_MATERIAL_ARCHIVE_EXTENSIONS.includes(extension)) return 'archive'
  return null
}
