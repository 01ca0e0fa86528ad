/*
 * Checks the words a user gets for a failed or declined action. `refusalOf` turns a failure into a
 * refusal and `refusalText` words it; a declined result gives a reason, or null where the action
 * did start.
 */
import { expect, it } from 'vitest'
import { sanitizeIpcError } from '../../../shared/ipc/failure'
import { i18n } from '../../texts/i18n'
import { refusalText } from '../../texts/labels/failures'
import { ipcErrorMessage } from '../ipc-failure'
import { closesQuestion, continueDeclined, interruptDeclined, refusalOf } from './refusals'

const t = i18n.getFixedT('en')

// A valid failure keeps its own text, here Chinese although `en` is asked for. The other rows
// carry only generic text or are not accepted as failures, so the caller's fallback is shown,
// trimmed.
it.each([
  [sanitizeIpcError('CONSENT_REQUIRED', 'zh'), '还没有得到你的同意，没有发送任何内容。'],
  [sanitizeIpcError('CHAT_QUESTION_UNKNOWN', 'zh'), 'Not deleted.'],
  [new Error('EACCES: /home/someone/secret'), 'Not deleted.'],
  [{ kind: 'app.ipc-failure', message: 'raw', code: 'Bad code' }, 'Not deleted.'],
  [{ kind: 'app.ipc-failure', message: ' ' }, 'Not deleted.'],
])("shows a known text or the caller's own for %j", (failure, text) => {
  expect(ipcErrorMessage(failure, 'en', ' Not deleted. ')).toBe(text)
})

it('words a failed action by its code, and closes a question that is gone', () => {
  const gone = refusalOf('interject', sanitizeIpcError('CHAT_QUESTION_UNKNOWN: q1', 'en'), 'en')
  expect(refusalText(t, gone)).toBe(
    'This message was not sent: this question no longer exists; it may have been deleted.',
  )
  // An error without a known code gets the general wording, its own text stays out, and the
  // question is not closed.
  const other = refusalOf('ask', new Error('the disk said no'), 'en')
  expect(refusalText(t, other)).toBe('The question did not start: Something went wrong. Please try again.')
  expect([gone, other].map(closesQuestion)).toEqual([true, false])
})

it('speaks of a text that is still there only where one was sent', () => {
  // Of these two, only `interject` sends a text, so only its wording may say that the text is
  // still there.
  const texts = (['interject', 'continueCheck'] as const).map((action) =>
    refusalText(t, refusalOf(action, sanitizeIpcError('CHAT_QUESTION_NOT_SAVED: full', 'en'), 'en')),
  )
  expect(texts).toEqual([
    expect.stringMatching(/^This message was not sent: .+Your text and attachments are still here/),
    expect.stringMatching(/^Could not continue checking: .+disk may be full.+ then try again\.$/),
  ])
})

it('words a declined action by its reason', () => {
  expect(continueDeclined({ started: true })).toBeNull()
  expect(continueDeclined({ started: false, reason: 'not_resumable' })).toBe('notResumable')
  // A missing reason counts as nothing to continue.
  expect(continueDeclined({ started: false })).toBe('nothingToContinue')
  const reason = interruptDeclined({ escalated: false, reason: 'already_escalated' })
  expect(refusalText(t, { action: 'interruptNow', reason, message: null })).toMatch(/^Already interrupted/)
})
