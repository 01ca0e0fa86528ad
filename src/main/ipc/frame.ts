/**
 * The frame that every request of the window runs in: it knows what is in flight, notes what is slow or
 * large, logs a failure by its safe code word alone, and lets only the application's own page ask.
 */
import { constants } from 'node:os'
import { fileURLToPath } from 'node:url'
import { AttachmentValidationError, WorkspacePathError } from '../../core/materials/attachment-errors'
import { writeLogFallback } from '../../core/processes/log-fallback'
import { parseUrl } from '../../shared/basics/parse-url'
import type { IpcInvokeChannel } from '../../shared/ipc/channels'
import { copiedErrorCode } from '../../shared/ipc/failure'
import { IPC_SLOW_MS, noteIpcResult, noteIpcSync, perfClock } from '../observe/perf/perf-probe'

type FailureLog = { error(fields: object, message: string): void }

/** They may take long, and nothing is lost with them: a quit does not wait for their answers. */
const UNWAITED: ReadonlySet<string> = new Set([
  'attachments.pick',
  'chat.answerImages',
  'shell.open',
] satisfies IpcInvokeChannel[])

/** One completion for each running request that a quit waits for; a completion never rejects. */
const inFlight = new Set<Promise<void>>()

/** Runs one request. The answer, or the failure, is the action's own. */
export async function runIpcHandler<Answer>(
  logger: FailureLog,
  ipcChannel: string,
  action: () => Answer | Promise<Answer>,
): Promise<Answer> {
  let complete = () => {}
  const completion = new Promise<void>((resolve) => {
    complete = resolve
  })
  if (!UNWAITED.has(ipcChannel)) inFlight.add(completion)
  try {
    const startedAt = perfClock()
    const pending = action()
    // Only the part that held the event loop: a handler may wait as long as it likes.
    const blockedMs = perfClock() - startedAt
    if (blockedMs > IPC_SLOW_MS) noteIpcSync(ipcChannel, blockedMs)

    const answer = await pending
    noteIpcResult(ipcChannel, answer)
    return answer
  } catch (error) {
    logFailure(logger, ipcChannel, error)
    throw error
  } finally {
    inFlight.delete(completion)
    complete()
  }
}

/** Resolves when no request is running that a quit waits for, those included that begin meanwhile. */
export async function drainIpcHandlers(): Promise<void> {
  while (inFlight.size > 0) await Promise.all(inFlight)
}

function logFailure(logger: FailureLog, ipcChannel: string, error: unknown): void {
  try {
    const code = ipcErrorCode(error)
    logger.error({ ipcChannel, ...(code === undefined ? {} : { ipcErrorCode: code }) }, 'IPC invoke failed')
  } catch {
    writeLogFallback('kestrane IPC invoke failed; error logger unavailable')
  }
}

// ------------------------------------------------------------------------------- safe code words

export const IPC_ERROR_CODE = /^[A-Z][A-Za-z0-9_]{1,47}$/

/**
 * The words that may be logged when a message is or begins with one, beside those that the window has a text for;
 * anything else could quote the user.
 */
export const HOST_IPC_ERROR_CODES: ReadonlySet<string> = new Set([
  // The system's own, such as that of a full disk.
  ...Object.keys(constants.errno),
  'ATTACHMENT_COUNT_LIMIT',
  'ATTACHMENT_KIND_MISMATCH',
  'ATTACHMENT_NOT_FOUND',
  'ATTACHMENT_SYMLINK',
  'ATTACHMENT_UNSUPPORTED_IMAGE',
  'AttachmentPickerUnavailable',
  'BROWSER_CAPTURE_EMPTY',
  'BROWSER_SESSION_CLOSED',
  'BROWSER_TIMEOUT',
  'CapabilitySnapshotMissing',
  'CHAT_QUESTION_ID_INVALID',
  'CHAT_QUESTION_NOT_RESUMABLE',
  'CHAT_QUESTION_NOT_SAVED',
  'CHAT_QUESTION_UNKNOWN',
  'chat_restore_message_sequence',
  'chat_restore_version_missing',
  'chat_seat_missing',
  'CHAT_SEAT_MODEL_UNKNOWN',
  'chat_seat_not_in_tier',
  'chat_seat_not_read_only',
  'chat_seat_replace_while_running',
  'CHAT_SEAT_SLOT_MISMATCH',
  'chat_seat_slot_mismatch',
  'chat_seat_web_access',
  'chat_seat_web_search_while_offline',
  'chat_source_directory_in_seat_workspace',
  'ConfirmDialogUnavailable',
  'CONSENT_GATE_MISSING',
  'CredentialStoreInvalid',
  'DataControlUnavailable',
  'DataWriteFrozen',
  'DIRECT_SEAT_ENDPOINT_UNKNOWN',
  'folder_clock_exhausted',
  'folder_clock_invalid',
  'folder_collapsed_invalid',
  'folder_id_collision',
  'folder_id_invalid',
  'folder_limit',
  'folder_name_invalid',
  'folder_not_found',
  'folder_sort_invalid',
  'folders_degraded',
  'folders_file_invalid',
  'folders_file_limit',
  'folders_format_newer',
  'HookNotFound',
  'HostCommandTerminationUnconfirmed',
  'IdempotencyConflict',
  'IMAGE_ARTIFACT_NOT_IMAGE',
  'IMAGE_ARTIFACT_TOO_LARGE',
  'IMAGE_ARTIFACT_UNSUPPORTED',
  'material_id_invalid',
  'McpConfigInvalid',
  'McpProbeRequired',
  'McpSecretInMetadata',
  'McpSecretMissing',
  'McpSelectionInvalid',
  'McpServerLimit',
  'McpServerMissing',
  'McpStorageUnavailable',
  'OFFICE_RENDER_EVENT_INVALID',
  'OFFICE_RENDER_NOT_RENDERED',
  'OFFICE_RENDER_PAGE_NOT_FOUND',
  'OFFICE_RENDER_PAGE_TOO_LARGE',
  'OFFICE_RENDER_UNSUPPORTED_FORMAT',
  'ProcessGroupTerminationFailed',
  'ProcessTerminationFailed',
  'question_batch_limit',
  'question_id_invalid',
  'REMOTE_IMAGE_DISABLED',
  'REMOTE_IMAGE_HTTP_ERROR',
  'REMOTE_IMAGE_NOT_HTTPS',
  'REMOTE_IMAGE_NOT_IMAGE',
  'REMOTE_IMAGE_TOO_LARGE',
  'SaveDialogUnavailable',
  'ScheduleValidation',
  'SettingsInvalid',
  'SKILL_BODY_LIMIT',
  'SKILL_INVALID_FRONTMATTER',
  'SKILL_NOT_ENABLED',
  'SKILL_NOT_FOUND',
  'SKILL_PATH_TRAVERSAL',
  'SkillPickerUnavailable',
  'sync_meta_unavailable',
  'sync_stopped',
  'SyncUnavailable',
  'UnknownMission',
  'UnknownWorkspace',
  'WORKSPACE_ROOT_NOT_FOUND',
  'WorkspacePickerUnavailable',
])

/** The code word under which a failure may be logged. */
export function ipcErrorCode(error: unknown): string | undefined {
  if (error instanceof AttachmentValidationError || error instanceof WorkspacePathError) {
    return IPC_ERROR_CODE.test(error.code) ? error.code : undefined
  }
  if (!(error instanceof Error)) return undefined
  const [word = ''] = error.message.split(':', 1)
  return HOST_IPC_ERROR_CODES.has(word) ? word : copiedErrorCode(error.message)
}

// ------------------------------------------------------------------------------------- the sender

/** What a run allows of development pages. */
type DevelopmentPages = {
  readonly packaged: boolean
  /** The address that the page server of this run was announced under, when there is one. */
  readonly pageServer?: string | undefined
}

/**
 * Throws unless `value`, the address of the frame that sent a request, is the page file itself or a
 * development page on a port of "localhost". With `development`, a packaged run has no development pages, and
 * a run with a page server has only that server's.
 */
export function assertTrustedSenderFrame(
  value: string | undefined,
  rendererFile: string,
  development: DevelopmentPages = { packaged: false },
): void {
  if (value === undefined || value === '') throw new Error('IPC rejected: missing sender frame')
  const sender = parseUrl(value)
  if (sender === null) throw new Error('IPC rejected: invalid sender URL')
  if (isDevelopmentPage(sender, development) || filePathOf(sender) === rendererFile) return
  throw new Error('IPC rejected: untrusted sender')
}

function isDevelopmentPage(sender: URL, { packaged, pageServer }: DevelopmentPages): boolean {
  if (packaged || sender.protocol !== 'http:' || sender.hostname !== 'localhost' || sender.port === '') {
    return false
  }
  if (pageServer === undefined || pageServer === '') return true
  return parseUrl(pageServer)?.origin === sender.origin
}

function filePathOf(address: URL): string | null {
  if (address.protocol !== 'file:') return null
  try {
    return fileURLToPath(address)
  } catch {
    return null
  }
}
