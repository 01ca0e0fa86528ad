/*
 * Pins down what `locateInText` answers for a page and a quote: the status and, where the quote is
 * found, its place in the page's own characters. Tables of pairs that must match stand beside
 * tables of near misses, so a rule loosened for the one kind shows itself in the other. A quote
 * with fewer than six letters can pass only as a row of a table, which is why the near misses of
 * longer quotes expect `not_found` and those of rows `quote_too_short`. The tests share constant
 * texts but no state, and can run in any order. The last single tests hold the limits of the
 * search and the map between folded and stored text.
 */
import { describe, expect, test } from 'vitest'
import { locateInText } from './locate'
import { foldCaseAsync, normalizeForMatch, normalizeForMatchAsync } from './match-text'

// Page, quote, and the passage of the page that must come back. The lengths may differ: "final
// results" has 13 units, but its match "ﬁnal results" only 12, as the ligature is one unit of the
// page. The match runs from 4 to 16 there.
test.each([
  ['the ﬁnal results are in', 'final results', 'ﬁnal results'],
  ['he said “well—done”\u00a0ＯＫ.', '"well-done" OK', '“well—done”\u00a0ＯＫ'],
  ['a hy\u00adphen \u200b\n here', ' hyphen here ', 'hy\u00adphen \u200b\n here'],
  ['الشركة \u202bABC\u202c تعلن', 'الشركة ABC تعلن', 'الشركة \u202bABC\u202c تعلن'],
  ['a little cafe\u0301.', 'little café', 'little cafe\u0301'],
  ['据说 租金 上涨了 很多呢', '租金上涨了很多', '租金 上涨了 很多'],
  ['使用Node runtime的', 'Node runtime', 'Node runtime'],
  ['it grew by 5.', 'grew by 5', 'grew by 5'],
  ['x-\n\nThe last words', 'The last words', 'The last words'],
  ['it grew by 5, then', 'grew by 5', 'grew by 5'],
  ['about 5 percent rise', '5 percent rise', '5 percent rise'],
  ['2016.12.01\n先日、家賃が上がった', '先日、家賃が上がった', '先日、家賃が上がった'],
  ['2024年5月1日 10:20\n据报道，租金上涨了', '据报道，租金上涨了', '据报道，租金上涨了'],
  ['第三条\n3.2 承租人按时支付租金', '承租人按时支付租金', '承租人按时支付租金'],
  ['阅读 1234\n\n据报道，租金上涨了', '据报道，租金上涨了', '据报道，租金上涨了'],
  ['Is it free? No\n\nThe rents rose', 'The rents rose', 'The rents rose'],
  ['| No | The rents rose', 'The rents rose', 'The rents rose'],
  ['| Rent | | 250 a month |\n| Food', 'Rent 250 a month | Food', 'Rent | | 250 a month |\n| Food'],
  ['Opening hours¶\n\nWe open at 9', 'Opening hours We open at 9', 'Opening hours¶\n\nWe open at 9'],
  ['less CO₂ … and km² of trees', 'less CO2 ... and km^2 of trees', 'less CO₂ … and km² of trees'],
  ['a room of 20 m² or 10⁻¹² acres', 'of 20 m2 or 10^-12 acres', 'of 20 m² or 10⁻¹² acres'],
  ['据统计，2023年全国新增就业', '2023年全国新增就业', '2023年全国新增就业'],
  ['รัฐบาลประกาศขึ้นค่าแรงขั้นต่ำทั่วประเทศ', 'ขึ้นค่าแรงขั้นต่ำ', 'ขึ้นค่าแรงขั้นต่ำ'],
  ['រដ្ឋាភិបាលដំឡើងប្រាក់ខែអប្បបរមា', 'ដំឡើងប្រាក់ខែ', 'ដំឡើងប្រាក់ខែ'],
])('%j holds %j', (page, quote, matched) => {
  // Takes the first place where the passage occurs, so a new case must not have the same words
  // earlier in its page.
  const start = page.indexOf(matched)
  const end = start + matched.length
  // The context equals the whole rest of the page only because these pages are short: `locate`
  // keeps no more than 160 characters on either side.
  expect(locateInText(page, quote)).toEqual({
    status: 'verbatim',
    quote,
    start,
    end,
    matched,
    before: page.slice(0, start),
    after: page.slice(end),
  })
})

// The words occur in these pages but are cut out of something larger, or differ in a way that
// folding must not hide. In "grew by 5.5" the quote "grew by 5" ends before a point with a digit
// after it, so the number goes on; in "grew by 5, then" above, a space follows the comma and the
// quote stands. "inal results" begins inside a ligature, where two folded letters lead to one unit
// of the page.
test.each([
  ['ﬁnal results', 'inal results'],
  ['supermarket share', 'market share'],
  ['market shares', 'market share'],
  ['𐐀market share', 'market share'],
  ['non-trivial cases', 'trivial cases'],
  ['it is sugar-free', 'it is sugar'],
  ...['5%', '5‰', '5万', '5.5', '5,000', '50'].map((number) => [`grew by ${number}`, 'grew by 5']),
  ['grew by 5.5', 'grew by 5.'],
  ['grew by 5.5 percent', '.5 percent'],
  ['in 5–10 minutes', '–10 minutes'],
  ...['−', '+', '±', '<', '≥', '1.', '.', '1,', '> '].map((sign) => [
    `${sign}5 percent rise`,
    '5 percent rise',
  ]),
  ['不支持这个新方案', '支持这个新方案'],
  ['3万元的年度预算', '万元的年度预算'],
  ['2.5 万元的年度预算', '万元的年度预算'],
  ['道路全长 2.5 公里的那一段', '公里的那一段'],
  ['รัฐบาลไม่ได้ขึ้นค่าแรงขั้นต่ำ', 'ขึ้นค่าแรงขั้นต่ำ'],
  ['ขึ้นค่าแรงเป็น 5ล้านบาท', 'ขึ้นค่าแรงเป็น 5'],
  ['រដ្ឋាភិបាលមិនដំឡើងប្រាក់ខែ', 'ដំឡើងប្រាក់ខែ'],
  ['「quoted words」', '｢quoted words｣'],
  ["a 'quoted' word", 'a `quoted` word'],
  ['die Straße', 'die strasse'],
])('%j does not hold %j', (page, quote) => expect(locateInText(page, quote).status).toBe('not_found'))

test('case counts for the status, and short quotes are not looked for', () => {
  expect(locateInText('İstanbul ΟΔΟΣ', 'istanbul οδος')).toMatchObject({
    status: 'verbatim_case_insensitive',
    matched: 'İstanbul ΟΔΟΣ',
  })
  // Null for the case fold leaves only the exact pass, so a difference in capitals is enough to
  // refuse the quote.
  expect(locateInText('THE RESULTS', 'the results', undefined, null).status).toBe('not_found')
  // The letters a, t, k, m and h make five, one below the least, so even a quote that equals its
  // page is refused when it is no row of a table.
  expect(locateInText('at 42 km/h', 'at 42 km/h').status).toBe('quote_too_short')
})

// These pairs need the bare form, or one of the folds before it. In "a well-\nknown institu-\n
// tion" both hyphens end a line between letters: the quote keeps the first and drops the second,
// and either is allowed. "fast.3" agrees with "fast.[3]" because the page has that number in
// brackets after the same words, while the 7 of "ward7" stays as it is. The match must start at 0,
// so the quotes here begin where their pages do.
test.each([
  ['the institu-\ntion of marriage', 'the institution of marriage'],
  ['a well-\nknown institu-\n  tion', 'a well-known institution'],
  ['a well-known institu‐\r\ntion', 'a well-known institution'],
  ['from 1990–\n1995 rents', 'from 1990–1995 rents'],
  ['Rents[12] rose [3, 4] fast.[5–7] Then', 'Rents rose fast. Then'],
  [
    'Rents[1], [2] rose[note 3] fast.[a] Then[^iv] fell[citation needed] again',
    'Rents rose fast. Then fell again',
  ],
  ['Rents rose in ward7 fast.[3] Then they fell.[4]', 'Rents rose in ward7 fast.3 Then they fell.4'],
  ['Rents[12] rose again-\nst wages', 'Rents [12] rose against wages'],
  ['As of 2020,[update] rents rose', 'As of 2020, rents rose'],
  ['Haustiere sind ~~nicht~~ erlaubt', 'Haustiere sind erlaubt'],
  ['Der Preis: ~~149.00~~ 99.00 €', 'Der Preis: 99.00 €'],
  ['Sofa ~~$149~~$99 in oak', 'Sofa $99 in oak'],
  ['Was ~~$149~~ now $99', 'Was $149 now $99'],
  ['Byl ~~149 €~~ teraz tylko 99 €', 'Byl 149 € teraz tylko 99 €'],
  ['~~Was $149~~ Now only US$99', 'Was $149 Now only US$99'],
  ['Der Preis: ~~149.00~~ 99.00 €', 'Der Preis: 149.00 99.00 €'],
  ['Special ~~$1,499~~ ~~$1,149~~$999', 'Special $1,499 $1,149 $999'],
  [
    'Bett ~~1.149 €~~ jetzt nur 999 €, Tisch ~~149 €~~ 99 €',
    'Bett 1.149 € jetzt nur 999 €, Tisch 149 € 99 €',
  ],
  ['原价特惠沙发~~149元~~ 现价99元', '原价特惠沙发149元 现价99元'],
  ['Rents rose by 5,5 % to 990 € a month', 'Rents rose by 5,5% to 990€ a month'],
  ...['mg', 'ml', 'kg', '℃', '°C', '$'].flatMap((unit) => [
    [`Take up to 10${unit} a day`, `Take up to 10 ${unit} a day`],
    [`Take up to 10 ${unit} a day`, `Take up to 10${unit} a day`],
  ]),
  ['She said: “The rents rose,” and left', "She said: 'The rents rose,' and left"],
  ['Take 10[12] mg or ~~30~~ **20** mg a day', 'Take 10 mg or 20mg a day'],
  ['The *rents* rose', 'The rents rose'],
  ...['the trio—neon', 'the trio — neon', 'the trio –\u00a0neon', 'the trio - neon'].map((page) => [
    page,
    'the trio—neon',
  ]),
  ...['the trio — neon', 'the trio - neon', 'the trio– neon', 'the trio-neon'].map((quote) => [
    'the trio—neon',
    quote,
  ]),
])('what sets a page is no part of its words: %j says %j', (page, quote) =>
  expect(locateInText(page, quote)).toMatchObject({ status: 'verbatim', start: 0 }),
)

// The limits of the same freedom. "re- signed" has its hyphen within a line, so it cannot be
// dropped; "no—\nbody" ends its line with a dash, which never joins two halves of a word; "[2019]"
// has four digits, and a footnote sign has at most three. Spaces around a dash make no difference
// between letters, but they do between the digits of "5—10".
test.each([
  ['they re-signed the contract', 'they resigned the contract'],
  ['they re- signed the contract', 'they resigned the contract'],
  ['they resigned the contract', 'they re-signed the contract'],
  ['grew by 5-\n10 percent', 'grew by 510 percent'],
  ['in rooms 3 10 people live', 'in rooms 310 people live'],
  ['take up to 10 mg a day', 'take up to 1 mg a day'],
  ['he said no—\nbody of evidence', 'he said nobody of evidence'],
  ['institu-\ntional reform', 'institution'],
  ['non-\ntrivial institu-\ntions', 'trivial institutions'],
  ['rents rose in [2019] and', 'rents rose in and'],
  ['rents rose [12] again', 'rents rose [13] again'],
  ['the rents rose fast', 'the rents4 rose fast'],
  ['Rents rose.[3] Then', 'Rents rose.4'],
  ['Haustiere sind ~~nicht~~ erlaubt', 'Haustiere sind nicht erlaubt'],
  ['Pets are ~~not~~ allowed', 'Pets are not allowed'],
  ['The sofa was ~~$149~~ now $99', 'The sofa was $149'],
  ['The sofa was ~~$149~~ now $99', 'The sofa was $119 now $99'],
  ['Pets are ~~not~~ allowed, ~~$149~~ now $99', 'Pets are not allowed, $149 now $99'],
  ['up to ~~4~~ tablets a day for 3 days', 'up to 4 tablets a day for 3 days'],
  ['Adults ~~$12~~, but nothing for children below $8', 'Adults $12, but nothing for children below $8'],
  ['only ~99.00 € a month', '99.00 € a month'],
  ['a ratio of 2**10 is large', 'a ratio of 210 is large'],
  ["the plank of 5' is long", 'the plank of 5" is long'],
  ["the tenants didn't pay", 'the tenants didnt pay'],
  ['some 10³ people came', 'some 103 people came'],
  ['it grew by 10³', 'it grew by 10'],
  ['it grew by 5.5', 'it grew by 5…'],
  ['the [t]enants left', 'the enants left'],
  ['rents rose - and fell', 'rents rose and fell'],
  ['No release date has been announced', 'release date has been announced'],
  ["It didn't lower the rents", 'lower the rents'],
  ['The flat is no longer free in May', 'free in May'],
  ['Haustiere sind leider nicht mehr erlaubt', 'Haustiere sind … erlaubt'],
  ['Das ist kein gültiger Vertrag', 'gültiger Vertrag'],
  ['A medida não reduz os aluguéis', 'reduz os aluguéis'],
  ['Это не снизит аренду', 'снизит аренду'],
  ['where a||b is true', 'where a b is true'],
  ['he saw a man - eating shark', 'a man-eating shark'],
  ['some re-signed the contract', 'some re - signed the contract'],
  ['from May 5—10 people', 'from May 5 — 10 people'],
  ['it will not—and cannot—lower the rents', 'lower the rents'],
])('%j does not say %j', (page, quote) => expect(locateInText(page, quote).status).toBe('not_found'))

// Here a guard against false quotes must not strike. "No" before "10" is no negation, since the
// quote begins with a number, and the "no" in "piano" is no word of its own. "99.00" may follow
// "~~ " because the end of struck words sets it apart, while the single "~" of "only ~99.00" above
// makes it another figure.
test.each([
  ['He lives at No 10 Downing Street', '10 Downing Street'],
  ['The piano lowers the rents', 'lowers the rents'],
  ['The piano lowers the rents', '… lowers the […]'],
  ['Choose Print….', 'Choose Print….'],
  ['~~149.00~~ 99.00 € a month', '99.00 € a month'],
  ...['', '12', '¹²', '[12]'].map((note) => [
    'The rents rose¹² in May.¹ Then',
    `rents rose${note} in May. Then`,
  ]),
  ...['He sold the trio', 'neon, argon and xenon', 'to a friend'].map((part) => [
    'He sold the trio—neon, argon and xenon—to a friend',
    part,
  ]),
])('%j says %j', (page, quote) => expect(locateInText(page, quote).status).toBe('verbatim'))

const SEALS = 'In May the wardens of the reserve counted 30,154 seals, half of them pups.'

test.each([
  'In May the wardens … counted 30,154 seals',
  'In May … 30,154 … half of them pups',
  '"In May the wardens of the reserve counted 30,154 seals."',
  '“… the reserve counted 30,154 seals …”',
  'the reserve counted **30,154** seals',
  '[The wardens] counted 30,154 seals',
  '[T]he wardens of the reserve [...] counted 30,154 seals',
  'the reserve counted 30154 seals',
])('a faithful quote is found, however it is set: %j', (quote) => {
  // The heading and the sentence after it show that a quote may begin after an empty line and end
  // before more text.
  expect(locateInText(`Seals\n\n${SEALS} The rest had left.`, quote).status).toBe('verbatim')
  // Two digits change places, so the same setting with a wrong figure must fail. The comma is
  // optional in the pattern because one quote writes the number without it.
  const wrong = quote.replace(/30,?154/, '30,514')
  if (wrong !== quote) expect(locateInText(SEALS, wrong).status).toBe('not_found')
})

// The quote comes first in these pairs, and the file second.
test.each([
  ['the reserve counted 30,154 seals', 'the reserve counted **30,154** seals'],
  ['the reserve counted 30,154 seals', 'the reserve counted 30154 seals'],
])('%j is found in a file that writes %j', (quote, file) =>
  expect(locateInText(file, quote).status).toBe('verbatim'),
)

// Each fails for its own reason: the pieces stand in the wrong order; brackets with a figure in
// them are not taken for a gap; "shot" is not in the page; and "154" is cut out of "30,154", where
// a digit stands before the comma.
test.each([
  'counted 30,154 seals … In May the wardens',
  'the wardens counted [30,514] seals',
  'In May … the reserve … shot 30,154 seals',
  '154 seals, half of them pups',
])('what its page does not say is not found in pieces either: %j', (quote) =>
  expect(locateInText(SEALS, quote).status).toBe('not_found'),
)

test('the pieces of a quote stand near each other, and no "not" stands before one', () => {
  const between = (words: string) =>
    locateInText(`The drug ${words} lowers the fever`, 'The drug … lowers the fever')
  expect(between('was tested, and it').status).toBe('verbatim')
  // The filler is 800 characters long, but pieces are sought only 500 to either side of the
  // longest one, "lowers the fever", so "The drug" is out of reach. With "never" the longest piece
  // itself is refused.
  expect([between('x '.repeat(400)).status, between('never').status]).toEqual(['not_found', 'not_found'])
})

test('no sentence has hundreds of footnote signs in a row, and no sign hundreds of numbers', () => {
  const across = (signs: string) => locateInText(`rents rose ${signs} again`, 'rents rose again').status
  expect([across('[1]'.repeat(20)), across(`[1${', 2'.repeat(20)}]`)]).toEqual(['verbatim', 'verbatim'])
  // 300 signs are taken out of the bare text but leave a gap of over 900 characters, above the 500
  // that `settingAgrees` allows. A single bracket with 301 numbers is not read as a sign at all,
  // since a sign holds at most 31.
  expect([across('[1]'.repeat(300)), across(`[1${', 2'.repeat(300)}]`)]).toEqual(['not_found', 'not_found'])
})

test('a pass gives up after 64 places that do not stand', () => {
  const after = (refused: number) => locateInText(`${'supermarket '.repeat(refused)}market`, 'market').status
  // Every "supermarket" is one refused place. After 63 the true one is the 64th to be tried; after
  // 64 the pass has already ended.
  expect([after(63), after(64)]).toEqual(['verbatim', 'not_found'])
})

test('a long quote is found wherever the search pauses, with bounded context', () => {
  const quote = 'q'.repeat(20_000)
  // With 20,000 letters the search moves on by 101 places at a time, so one window covers the
  // starts from 101 to 201 and the next begins at 202. The loop crosses that border, where a wrong
  // step would skip a start.
  for (let start = 195; start < 210; start += 1) {
    const { before, ...found } = locateInText(`${'.'.repeat(start)}${quote}${'.'.repeat(200)}`, quote)
    expect([found.start, before?.length, found.after?.length]).toEqual([start, 160, 160])
  }
})

test('the map keeps the last space of a run and grows with the text; slices change nothing', async () => {
  // The spaces at 2, 3 and 4 become one that leads to 4, and both letters of the ligature lead to
  // 5. Spaces at the ends leave no entry.
  expect([...normalizeForMatch(' a \n\tﬁ ').map]).toEqual([1, 4, 5, 5])
  // Six units of the page become seven folded ones, so the map outgrows the length of its source.
  // The last repeat begins at 59,994, and its "e" stands at 59,997.
  const { text, map } = await normalizeForMatchAsync('ﬃ😀e\u0301 '.repeat(10_000))
  expect(text).toBe('ffi😀é '.repeat(10_000).trim())
  expect([map.length, map.at(-1)]).toEqual([text.length, 59_997])
  // A cut after two units would fall inside the first 𐐀, which takes up units 1 and 2; both must
  // still be folded whole.
  expect(await foldCaseAsync('A𐐀𐐀', 2)).toBe('a𐐨𐐨')
})

describe('a whole row of a table is found, however few letters it has', () => {
  // No row reaches six letters: the second has "hart" and "H", which make five. So these can be
  // found only by the rule for rows.
  const ROWS = [
    ['8–16', 'mid', '2,0–2,9', 'H:03'],
    ['17–21', 'hart', '3,0–3,7', 'H:05'],
    ['22', 'hart', '4', 'H:07'],
  ]
  const table = (betweenRows: string, cells: (row: readonly string[]) => string) =>
    ROWS.map(cells).join(betweenRows)

  test.each([
    ['a page', table('\n\n', (row) => `| ${row.join(' | ')}`)],
    ['a page with a line for each cell', table('\n\n', (row) => row.map((cell) => `| ${cell}`).join('\n'))],
    ['a page with an empty line, too', table('\n\n', (row) => row.map((cell) => `| ${cell}`).join('\n\n'))],
    ['a Markdown file', table('\n', (row) => `| **${row.join('** | **')}** |`)],
    ['a file with tabs', table('\n', (row) => row.join('\t'))],
    ['a spreadsheet', table('\n', (row) => `[Sheet1!A2:D2] ${row.join('\t')}`)],
    ['a PDF', table('\n', (row) => `${' '.repeat(120)}${row.join('    ')}`)],
  ])('in %s', (_, rows) => {
    const found = (quote: string) => locateInText(`Wasser\n\n${rows}\n\nEnde`, quote).status
    const row = '| 17–21 | hart | 3,0–3,7 | H:05'
    // The second form loses the bars between its cells but keeps the one at its start, as no space
    // stands before that.
    expect([found(row), found(row.replaceAll(' |', ''))]).toEqual(['verbatim', 'verbatim'])
    // A wrong figure, a single cell or a lone bar is no row. The quote is put into the compared
    // pair so that a failure names it.
    for (const quote of [
      row.replace('05', '03'),
      row.replace('21', '22'),
      'H:05',
      '3,0–3,7',
      '| hart',
      '|',
      '',
    ])
      expect([quote, found(quote)]).toEqual([quote, 'quote_too_short'])
  })

  test('also where it differs only in capitals, and in a file of separated values as it stands there', () => {
    // Two letters are enough for a row, and the rule also holds in the pass that ignores case.
    expect(locateInText('| 5 kg | 3,5 👍\n', '| 5 KG | 3,5 👍').status).toBe('verbatim_case_insensitive')
    expect(locateInText('kg;ml;Art\n5;3,5;neu\n', '5;3,5;neu').status).toBe('verbatim')
  })

  // "..." is removed as a mark of a cut and "**" as bold type, which leaves nothing to look for;
  // the bar does occur, but is no row.
  test.each(['', '...', '|', '**'])('but on the shortest page nothing is found for %j', (quote) =>
    expect(locateInText('| 5 kg | 3,5', quote).status).toBe('quote_too_short'),
  )

  // These quotes occur in their pages as they stand, or with line breaks for spaces, so it is
  // `isTableRow` that refuses them.
  test.each([
    ['a part of a row', '| 5 kg | 3,5 ml | 2', '| 5 kg | 3,5 ml'],
    ['a part of a row with a line for each cell', '| 5 kg\n| 3,5 ml\n| 2\n\n| 7 kg', '| 5 kg | 3,5 ml'],
    ['a line with a date', 'Wasser\n\n12 May 2024\n\nEnde', '12 May 2024'],
    ['a line with a price', 'Wasser\n\n12,– €\n\nEnde', '12,– €'],
  ])('but not %s', (_, page, quote) => expect(locateInText(page, quote).status).toBe('quote_too_short'))
})
