/*
 * Checks how a failed request is turned into what the window may see. One table feeds failures to
 * `sanitizeIpcError` and compares the code that comes out; a second test compares the whole
 * answer, its language and that it is frozen. Two small helpers build the failures in the form in
 * which Electron rejects a request.
 */
import { expect, test } from 'vitest'
import { FALLBACK_COPY, sanitizeIpcError } from './failure'

const remote = (text: string) => new Error(`Error invoking remote method 'chat.ask': ${text}`)
/**
 * Once the wrapper is stripped the text begins with `[`, which is what makes `copiedErrorCode`
 * parse it as a list.
 */
const issues = (...messages: string[]) =>
  remote(JSON.stringify(messages.map((message) => ({ message, path: ['value'] }))))

/**
 * The rows follow the order of `ipcErrorCode`: a valid `code` field, then a code of `ERROR_COPY`,
 * then the leading word up to a space or colon. "IPC rejected" gives `IPC`, since three capitals
 * are enough, while "OS" is too short. Inside a list only codes of `ERROR_COPY` count, so
 * `FOLDER_LIMIT` is not found there.
 */
const codes: [string, unknown, string | undefined][] = [
  ['a bare code word', remote('Error: CONSENT_REQUIRED'), 'CONSENT_REQUIRED'],
  ['a code behind two prefixes', remote('Error: Error: foreign_owned'), 'foreign_owned'],
  [
    'a code without copy text',
    remote('Error: CHAT_QUESTION_NOT_RESUMABLE: lifecycle_closed'),
    'CHAT_QUESTION_NOT_RESUMABLE',
  ],
  ['a lower-case code word', remote('Error: folder_limit'), 'folder_limit'],
  ['the sender check', remote('Error: IPC rejected: untrusted sender'), 'IPC'],
  [
    'an attachment error',
    remote('AttachmentValidationError: ATTACHMENT_SYMLINK: a.pdf'),
    'ATTACHMENT_SYMLINK',
  ],
  ['two capitals are no code', remote('Error: OS credential encryption is unavailable'), undefined],
  ['mixed case is no code', remote('Error: SyncUnavailable'), undefined],
  ['one lower-case word is no code', remote('Error: constructor'), undefined],
  [
    'an issue with a known code',
    issues('Invalid input', 'SEAT_VENDOR_DUPLICATE: both'),
    'SEAT_VENDOR_DUPLICATE',
  ],
  [
    'the first issue that has one',
    issues('CONSENT_REQUIRED', 'SEAT_VENDOR_DUPLICATE: both'),
    'CONSENT_REQUIRED',
  ],
  ['issues with other codes', issues('FOLDER_LIMIT: 500'), undefined],
  ['a list cut short', remote('[{"message":"CONSENT_REQUIRED"'), undefined],
  ['a code of its own', { code: 'IPC_CHANNEL_UNKNOWN', message: '' }, 'IPC_CHANNEL_UNKNOWN'],
  ['an invalid code of its own', { code: 'ENOENT!', message: 'CONSENT_NOT_SAVED' }, 'CONSENT_NOT_SAVED'],
  ['a text', 'foreign_owned', 'foreign_owned'],
  ['nothing', undefined, undefined],
]

test.each(codes)('the code of %s', (_what, reason, code) => {
  expect(sanitizeIpcError(reason, 'en').code).toBe(code)
})

test('the window gets the copy text in its language, and never the text of the failure', () => {
  const refused = remote('Error: CONSENT_REQUIRED')
  expect(sanitizeIpcError(refused, 'ZH-cn')).toEqual({
    kind: 'app.ipc-failure',
    message: '还没有得到你的同意，没有发送任何内容。',
    code: 'CONSENT_REQUIRED',
  })
  expect(sanitizeIpcError(refused, '').message).toBe(
    'Your consent has not been given yet, so nothing was sent.',
  )
  // `ENOENT` has the form of a code but no copy text, so the message falls back while the code is
  // kept. The path behind it must not come through.
  const other = sanitizeIpcError(remote("Error: ENOENT: no such file, open '/Users/ada/secret'"), undefined)
  expect(other).toEqual({ kind: 'app.ipc-failure', message: FALLBACK_COPY.en, code: 'ENOENT' })
  expect(Object.isFrozen(other)).toBe(true)
})
