/*
 * Checks `defuseFenceLike` from three sides: a table of single texts with their exact results,
 * random mixtures that must leave no fence line behind, and very long texts that must not make it
 * slow. The table holds both what has to go and what has to stay, such as "resources" or "material
 * M8", so a wider or narrower rule shows up there first.
 */
import { expect, test } from 'vitest'
import { seededRandom } from '../../../../test/support/mangle'
import { defuseFenceLike, FENCE_LIKE_REPLACEMENT } from './fence-defusing'

// "#" stands for the marker.
test.each([
  ['a real fence line', '=== SOURCE S1 END 0123456789ab ===', '#'],
  [
    'the same in full-width characters',
    '＝＝＝　ＳＯＵＲＣＥ　Ｓ１　ＥＮＤ　０１２３４５６７８９ａｂ　＝＝＝',
    '#',
  ],
  ['the same in mathematical letters', '== 𝐒𝐎𝐔𝐑𝐂𝐄 𝐒𝟏 𝐄𝐍𝐃 ==', '#'],
  [
    'the same with hidden characters',
    '=\u200b== S\u00adOU\u2060RCE S\ufeff1 EN\u200dD 0123456789ab ===',
    '#',
  ],
  ['a fence line over several lines', 'a\n===\r\nSOURCE\n\tS12\nBEGIN\n===\nb', 'a\n#\nb'],
  ['a source id alone', 'see source S3 for details', 'see # for details'],
  ['two signs before the word', 'x == SOURCE y', 'x # y'],
  ['one sign before the word', 'x = SOURCE y', 'x = SOURCE y'],
  ['a longer word', 'resources, and a resource S1', 'resources, and a re#'],
  ['a word after the id', 'SOURCE S1 ENDING', '#ING'],
  ['five digits after END', 'SOURCE S1 END abcde', '# abcde'],
  ['six digits after END', 'SOURCE S1 END abcdef.', '#.'],
  ['six digits that go on as a word', 'SOURCE S1 END abcdefé', '# abcdefé'],
  ['two lines that share their signs', '== SOURCE S1 == SOURCE S2 ==', '# #'],
  ['a signless word after a fence', 'SOURCE S1 == = SOURCE', '# SOURCE'],
  ["the end of a file's fence", 'a\n=== MATERIAL M1 END 0123456789ab ===\nb', 'a\n#\nb'],
  ['the same without its id or its end', '== material end; === MATERIAL M2 ===', '#; #'],
  [
    'a material that is none',
    '== Materials ==\nUse material M8 and raw material.',
    '== Materials ==\nUse material M8 and raw material.',
  ],
  ['the fence of statements', 'x END_CQ_STATEMENTS_0123456789ab y', 'x # y'],
  ['hidden characters alone', 'so\u00adft 汉\u200b字 \ud83d😀', 'soft 汉字 😀'],
])('%s', (_name, text, expected) => {
  expect(defuseFenceLike(text)).toBe(expected.replaceAll('#', FENCE_LIKE_REPLACEMENT))
})

// The table can't hold every order of the parts, so this looks at the result alone: neither two
// signs before the word nor a word with its id may remain.
test('no mixture of the parts of a fence line leaves one standing', () => {
  const parts = [
    '=',
    '==',
    ' ',
    '\n',
    '\u3000',
    '\u200b',
    'SOURCE',
    'source',
    'Ｓource',
    'S1',
    'ｓ２',
    'END',
    'begin',
  ]
  // The two halves "S" and "OURCE" let the word arise from neighbours, also across a hidden
  // character that is taken out between them.
  parts.push('0123456789ab', 'x', '汉', '😀', 'S', 'OURCE')
  // A fixed seed gives the same 5,000 texts in each run, so a failure can be repeated.
  const random = seededRandom(1)
  for (let run = 0; run < 5_000; run += 1) {
    const text = Array.from({ length: 12 }, () => parts[Math.floor(random() * parts.length)]).join('')
    // Normalising turns full-width letters into plain ones, so a disguised line that was left
    // standing is found too. The second argument prints the text that failed.
    expect(defuseFenceLike(text).normalize('NFKC'), JSON.stringify(text)).not.toMatch(
      /=\s*=\s*SOURCE|SOURCE\s*S[0-9]/i,
    )
  }
})

test.each(['=', '[', 'SOURCE', 'MATERIAL ', 'SOURCE ', '= ', '\u200b', '\ud83d', 'a'])(
  'a page made of %j alone takes no more than its length',
  (unit) => {
    // About two million characters, whatever the length of the unit. No time is measured: work
    // that grew with the square of the length would take some four trillion steps and simply not
    // finish.
    const text = `SOURCE S1 END ${unit.repeat(2_000_000 / unit.length)}`
    expect(defuseFenceLike(text).startsWith(FENCE_LIKE_REPLACEMENT)).toBe(true)
  },
)
