/*
 * Guards the consent wording in three ways: legal entries are hashed and compared with the digests
 * stored beside them, three messages are held equal to the shared error copy, and rendered rows
 * and titles are searched for leftover placeholders and for vendors that have no wording.
 */
import { createHash } from 'node:crypto'
import { expect, test } from 'vitest'
import { ERROR_COPY } from '../../shared/ipc/failure'
import { copyText, renderRow, renderTitle, visibleRows } from './consent-copy'
import { COPY_ENTRIES, ROW2_VARIANTS } from './copy-entries'

test('the wording that users have agreed to is unchanged', () => {
  for (const entry of Object.values({ ...COPY_ENTRIES, ...ROW2_VARIANTS })) {
    // Entries of another origin carry no digest, so their text can change without failing here.
    if (entry.origin !== 'legal-v1.5') continue
    expect(createHash('sha256').update(`${entry.zh}\n${entry.en}`).digest('hex'), entry.en).toBe(
      entry.legalSha256,
    )
  }
})

test.each([
  ['error.required', 'CONSENT_REQUIRED'],
  ['dialog.saveFailed', 'CONSENT_NOT_SAVED'],
  ['settings.revokeFailed', 'CONSENT_REVOKE_NOT_SAVED'],
] as const)('"%s" says what the failure %s says', (key, code) => {
  expect({ en: copyText(key, 'en'), zh: copyText(key, 'zh') }).toEqual(ERROR_COPY[code])
})

test('no placeholder is left, and only vendors with wording are named', () => {
  const rows = visibleRows().flatMap((row) => [renderRow(row, 'en'), renderRow(row, 'zh')])
  expect(rows.filter((row) => row.includes('{'))).toEqual([])
  expect(renderTitle(['anthropic', 'openai', 'minimax'], 'zh')).toBe(
    '允许把你的内容发送给 Anthropic、OpenAI？',
  )
  // With no vendor left to name, the title falls back to the pending notice.
  expect(renderTitle(['minimax'], 'en')).toBe(copyText('dialog.copyPending', 'en'))
})
