/** What a cycle remarks about single records, and the rule for the record names that such remarks quote. */

export type SyncDiagnostic = {
  readonly code: string
  /** The question id or record name that it concerns; empty when none. */
  readonly conversationId: string
  readonly detail: string
}

const MAX_NAME_LENGTH = 255
const PREVIEW_LENGTH = 64

const CONTROL_CHARACTERS = /[\p{Cc}\u2028\u2029]/gu

export function nameProblem(name: string): boolean {
  return name === '' || name.length > MAX_NAME_LENGTH || name.search(CONTROL_CHARACTERS) >= 0
}

export function cleanName(text: string, max = MAX_NAME_LENGTH): string {
  return text.replace(CONTROL_CHARACTERS, '').slice(0, max)
}

export function diagnostic(code: string, id: string, detail: string): SyncDiagnostic {
  return { code, conversationId: cleanName(id), detail }
}

export function invalidNameDiagnostic(name: string): SyncDiagnostic {
  return diagnostic(
    'invalidRecordName',
    cleanName(name, PREVIEW_LENGTH),
    `record name is refused (length ${name.length}): it is empty, too long or holds a control character`,
  )
}
