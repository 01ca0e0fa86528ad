/**
 * The frame that every request of the window runs in: it knows what is in flight, notes what is slow or
 * large, logs a failure by its safe code word alone, and lets only the application's own page ask.
 */
import { fileURLToPath } from 'node:url'
import { AttachmentValidationError, WorkspacePathError } from '../../core/materials/attachment-errors'
import { writeLogFallback } from '../../core/processes/log-fallback'
import { parseUrl } from '../../shared/basics/parse-url'
import type { IpcInvokeChannel } from '../../shared/ipc/channels'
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

/** The words before the first colon of a message that may be logged; anything else could quote the user. */
export const HOST_IPC_ERROR_CODES: ReadonlySet<string> = new Set([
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
  'ConfirmDialogUnavailable',
  'HookNotFound',
  'HostCommandTerminationUnconfirmed',
  'IdempotencyConflict',
  'IMAGE_ARTIFACT_NOT_IMAGE',
  'IMAGE_ARTIFACT_TOO_LARGE',
  'IMAGE_ARTIFACT_UNSUPPORTED',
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
  const colon = error.message.indexOf(':')
  const word = error.message.slice(0, Math.max(colon, 0))
  return HOST_IPC_ERROR_CODES.has(word) ? word : undefined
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
