/** A question's id names its folder, so nothing else may ever be joined to a path. */

const ID_PATTERN = /^[0-9a-f-]{36}$/

export function isChatQuestionId(text: string): boolean {
  return ID_PATTERN.test(text)
}

export function assertId(text: string): void {
  if (!isChatQuestionId(text)) throw new Error('CHAT_QUESTION_ID_INVALID: not a question id')
}
