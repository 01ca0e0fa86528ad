/**
 * What the window is told about a request that failed: a text from a fixed table and, when there is one, a
 * code word. The text of the failure itself never reaches the page.
 */
import { parseJson } from '../basics/parse-json'
import type { Language } from '../question/vocabulary'

export const IPC_USER_FAILURE_KIND = 'app.ipc-failure'

export type IpcUserFailure = {
  readonly kind: typeof IPC_USER_FAILURE_KIND
  readonly message: string
  /** May be a code without a text of its own in `ERROR_COPY`; the window may still decide by it. */
  readonly code?: string
}

type Copy = Readonly<Record<Language, string>>

/** In the order in which the codes are looked for. */
export const ERROR_COPY: Readonly<Record<string, Copy>> = Object.freeze({
  EDITION_FEATURE_UNAVAILABLE: {
    en: 'This feature is not available in this edition.',
    zh: '此版本不包含该功能。',
  },
  SEAT_VENDOR_DUPLICATE: {
    en: 'Both seats use models from the same vendor. Choose a different vendor for one seat.',
    zh: '两个席位用了同一厂家的模型。请给其中一席换一个厂家。',
  },
  SEAT_PROVIDER_UNSUPPORTED: {
    en: 'This seat configuration is not supported. Choose one of the listed vendor and access combinations.',
    zh: '不支持这个席位配置。请从列出的厂家与接入方式组合中选择。',
  },
  CONSENT_REQUIRED: {
    en: 'Your consent has not been given yet, so nothing was sent.',
    zh: '还没有得到你的同意，没有发送任何内容。',
  },
  CONSENT_NOT_SAVED: {
    en: 'Your choice could not be saved. Nothing was sent.',
    zh: '没能保存你的选择，没有发送任何内容。',
  },
  CONSENT_REVOKE_NOT_SAVED: {
    en: 'Sending to it has stopped for this run, but the withdrawal could not be saved and may be undone by a restart. Please try again.',
    zh: '本次运行中已停止向它发送，但没能保存这次撤回；重启后可能恢复，请重试。',
  },
  foreign_owned: {
    en: 'This conversation came from another of your devices and can only be viewed on this Mac. To continue, ask a new question.',
    zh: '这条对话来自你的另一台设备，在这台 Mac 上只能查看。想继续，请新建一个问题。',
  },
})

export const FALLBACK_COPY: Copy = Object.freeze({
  en: 'Something went wrong. Please try again.',
  zh: '出现问题，请重试。',
})

/** Upper-case code words of 3 to 64 characters, or lower-case words joined by "_" or "-". */
const CODE = /^(?:[A-Z][A-Z0-9_]{2,63}|[a-z0-9]+(?:[_-][a-z0-9]+)+)$/

const REMOTE_WRAPPER = /^Error invoking remote method\s+(?:'[^']*'|"[^"]*")\s*:\s*/i
const KIND_PREFIXES = /^(?:(?:Error|AttachmentValidationError)\s*:\s*)+/i

export function sanitizeIpcError(reason: unknown, language: string | null | undefined): IpcUserFailure {
  const code = ipcErrorCode(reason)
  const copy = code !== undefined && Object.hasOwn(ERROR_COPY, code) ? ERROR_COPY[code] : undefined
  return Object.freeze({
    kind: IPC_USER_FAILURE_KIND,
    message: (copy ?? FALLBACK_COPY)[ipcErrorLanguage(language)],
    ...(code === undefined ? {} : { code }),
  })
}

export function ipcErrorLanguage(language: string | null | undefined): Language {
  return language?.toLowerCase().startsWith('zh') ? 'zh' : 'en'
}

export function ipcErrorCode(reason: unknown): string | undefined {
  const own = errorProperty(reason, 'code')
  if (own !== undefined && validCode(own)) return own

  const text = errorProperty(reason, 'message') ?? (typeof reason === 'string' ? reason : '')
  const message = unwrapRemoteError(text)
  const copied = copiedErrorCode(message)
  if (copied !== undefined) return copied

  const leading = message.match(/^[^\s:]+/)?.[0]
  return leading !== undefined && validCode(leading) ? leading : undefined
}

/** The code of `ERROR_COPY` that a message, or one message of a JSON list of issues, is or begins with. */
export function copiedErrorCode(message: string): string | undefined {
  return leadingCopiedCode(message) ?? (message.startsWith('[') ? copiedCodeOfIssues(message) : undefined)
}

/** The message without the request channel's wrapper and the kind names that stand before it. */
export function unwrapRemoteError(message: string): string {
  return message.trim().replace(REMOTE_WRAPPER, '').replace(KIND_PREFIXES, '')
}

/** A field of a record, when it is a text that is not empty. */
export function errorProperty(reason: unknown, key: string): string | undefined {
  if (typeof reason !== 'object' || reason === null) return undefined
  const value: unknown = Reflect.get(reason, key)
  return typeof value === 'string' && value !== '' ? value : undefined
}

export function validCode(text: string): boolean {
  return CODE.test(text)
}

function leadingCopiedCode(message: string): string | undefined {
  return Object.keys(ERROR_COPY).find((code) => message === code || message.startsWith(`${code}:`))
}

function copiedCodeOfIssues(message: string): string | undefined {
  const issues = parseJson(message)
  if (!Array.isArray(issues)) return undefined
  for (const issue of issues) {
    const code = leadingCopiedCode(errorProperty(issue, 'message') ?? '')
    if (code !== undefined) return code
  }
  return undefined
}
