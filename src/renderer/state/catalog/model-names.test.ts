/*
 * Checks which name wins: the model's own, trimmed, then the built-in one, then the tidied id.
 */
import { expect, test } from 'vitest'
import { modelDisplayName } from './model-names'

// In 'claude-sonnet-4-5-20250929' the closing date goes, and 5 joins 4 as "4.5".
test.each([
  ['kimi-k2.7-code', ' ', 'Kimi K2.7 Code'],
  ['kimi-k3', ' Own name ', 'Own name'],
  ['claude-sonnet-4-5-20250929', undefined, 'Claude Sonnet 4.5'],
  ['claude-3-5-sonnet', undefined, 'Claude 3.5 Sonnet'],
  ['x', 'gpt-5-mini', 'GPT-5 Mini'],
  ['gpt-oss-120b', undefined, 'GPT Oss 120b'],
  ['o3', undefined, 'o3'],
  ['sonar', undefined, 'Sonar'],
  ['sonar', 'sonar', 'sonar'],
])('%s named %j is shown as %s', (id, displayName, shown) => {
  expect(modelDisplayName({ id, displayName })).toBe(shown)
})
