/*
 * Runs whole messages through the clean-up and compares the exact text shown. The cases mix
 * addresses, secrets, home paths and JSON, alone and inside prose, because the steps work on each
 * other's results. A coloured "token" shows why the order counts: its name is whole only after the
 * colour codes are gone.
 */
import { expect, test } from 'vitest'
import { diagnosticText } from './diagnostic-text'

test.each([
  ['https://ann:pw@h.example:8443/x?key=1#a', 'https://h.example:8443/x'],
  ['https://h.example/plain', 'https://h.example/plain'],
  ['file:///etc/hosts', 'file:'],
  ['https://h.example/x failed, token=abc123 ?', 'https://h.example/x failed, token=[redacted] ?'],
  ['see https://h.example/a?b=c and https://[broken', 'see https://h.example/a and [link]'],
  ['Authorization: Basic abc, then more', 'Authorization: [redacted] [redacted], then more'],
  ['authorization=abc password: hunter2', 'authorization=[redacted] password: [redacted]'],
  ['sent BEARER abc.def twice', 'sent BEARER [redacted] twice'],
  [
    `my_password=abc; "api-key": "a \\" b" secret: 'c d'`,
    'my_password=[redacted]; "api-key": [redacted] secret: [redacted]',
  ],
  ['got "{\\"token\\":1}" back', 'got "{\\n  \\"token\\": \\"[redacted]\\"\\n}" back'],
  ['cannot open "/Users/ann/a.txt" or /home/ann/b', 'cannot open "[path]" or [path]'],
  ['to\u001b[31mken=abc\u001b[0m', 'token=[redacted]'],
  ['{ "tokens":  3 }', '{ "tokens":  3 }'],
  [
    '{"Access_Token":{"a":1},"b":["/home/ann"]}',
    '{\n  "Access_Token": "[redacted]",\n  "b": [\n    "[path]"\n  ]\n}',
  ],
  [
    '["https://h.example/x failed, token=abc123 ?"]',
    '[\n  "https://h.example/x failed, token=[redacted] ?"\n]',
  ],
])('%s is shown as %s', (message, shown) => {
  expect(diagnosticText(message)).toBe(shown)
})

test('a long message is cut to 8 KB between two characters', () => {
  // The limit counts bytes in UTF-8. The ellipsis takes 3 of the 8192, which leaves 8189 one-byte
  // letters. Of the three-byte characters 2729 fit, and the 2 bytes left over stay unused.
  expect(diagnosticText('a'.repeat(8192))).toHaveLength(8192)
  expect(diagnosticText('a'.repeat(10_000))).toBe(`${'a'.repeat(8189)}…`)
  expect(diagnosticText('汉'.repeat(4000))).toBe(`${'汉'.repeat(2729)}…`)
})
