/*
 * Feeds hand-built views, failures, materials and sources to the label helpers and compares the
 * words that come back, whole or by pattern. Nothing is rendered. The shared `t` and `view` are
 * only read: a case that needs other seats, another tier or sources builds a view of its own.
 * Tables of rows cover the helpers that choose between many wordings, so a new wording usually
 * needs a row as well as a text.
 */
import { describe, expect, it } from 'vitest'
import { bareView } from '../../../../test/support/questions/question-view'
import { sourceRecord } from '../../../../test/support/questions/stand-in-sources'
import { finding, versionWith } from '../../../../test/support/questions/view-parts'
import type { MaterialView } from '../../../shared/question/materials'
import type { SourceFetchStatus } from '../../../shared/question/sources'
import type { StatementOrigin } from '../../../shared/question/statements'
import type { QuestionFailure } from '../../../shared/question/view'
import { i18n } from '../i18n'
import { findingHead, reservationText, userMessageWords, verdictText } from './checks'
import { clauses } from './dotted'
import { failureCauseText, failureCode } from './failures'
import { formatResetTime, seconds } from './figures'
import { materialNotes, materialReason } from './materials'
import { stageTitle } from './progress'
import { seatName } from './seat-names'
import { fetchStatusKey, noWebText, sourceOriginText, statementReason } from './sources'

const t = i18n.getFixedT('en')
/**
 * The expected texts rely on this view naming seat A Claude and seat B GPT.
 */
const view = bareView()

it('titles a card by stage, version and stop', () => {
  expect(stageTitle(t, 'final', 1, true, null)).toBe('Answer')
  // Only the later version carries its number; the first goes without.
  expect(stageTitle(t, 'final', 2, true, null)).toBe('Answer · version 2')
  // That the app closed is told ahead of the tier: the same call with 'user' gives the tier's own
  // title.
  expect(stageTitle(t, 'stopped', 1, true, 'interrupted', 'single')).toMatch(/when the app closed/)
  expect(stageTitle(t, 'stopped', 1, true, 'user', 'single')).toBe('Single answer not finished')
  expect(stageTitle(t, 'stopped', 1, true, 'user', 'quick')).toBe('Details not arranged yet')
  expect(stageTitle(t, 'stopped', 1, true, 'user', 'deep')).toBe('Not yet organised into one answer')
  expect(stageTitle(t, 'stopped', 1, true, 'user', 'deep', true)).toBe('Final re-check not finished')
  expect(stageTitle(t, 'stopped', 1, false, 'user')).toBe('Cross-check not finished')
})

// A closing mark still counts when quotes or brackets follow it. In the third row 'It is warm' has
// none and gets the semicolon, while '“It is.”' ends in a stop inside its quotes and gets a blank.
// After a Chinese stop not even a blank is added.
it.each([
  [[], ''],
  [['It is warm.', 'Wait'], 'It is warm. Wait'],
  [['It is warm', '“It is.”', 'Wait.'], 'It is warm; “It is.” Wait.'],
  [['很暖。', '再等等'], '很暖。再等等'],
])('joins %j without a semicolon after a full stop', (parts, text) => expect(clauses(t, parts)).toBe(text))

it('names a seat by the model that ran in place of the chosen one', () => {
  // `used` has to win over `requested`, and the id is written as a name: 'gpt-5.5' becomes
  // 'GPT-5.5'. Seat A has an empty model and falls back to 'Claude'.
  const modelFallback = { requested: 'm', used: 'gpt-5.5', reason: 'not_in_live_list' } as const
  const A = { ...view.seats.A, provider: { ...view.seats.A.provider, model: '' } }
  const switched = bareView({ seats: { A, B: { ...view.seats.B, modelFallback } } })
  expect([seatName(switched, 'A'), seatName(switched, 'B')]).toEqual(['Claude', 'GPT-5.5'])
})

describe('the words for checks', () => {
  it('fall back for what they do not know', () => {
    expect(verdictText(t, null, 'GPT')).toBe('GPT took no position on this')
    expect(findingHead(t, finding('A', 'incorrect'))).toBe('Something to verify')
    expect(findingHead(t, finding('A', 'incorrect', { issueType: 'missing_condition' }))).toBe(
      'A missing condition',
    )
    // Plain objects inherit `constructor` and `toString`, so a bare index would find a function
    // for them where there should be nothing.
    expect(statementReason(t, 'constructor')).toBe('Invalid source statement')
    expect(reservationText(t, 'toString: a: b', 'GPT')).toBe('toString: a: b')
    // Only the code before the first colon is taken off; the second colon belongs to the words.
    expect(reservationText(t, 'new_fact: a: b', 'GPT')).toBe('GPT objects: a: b')
  })

  it("name the user's messages by their place", () => {
    const { additions } = versionWith({}, 3).snapshot
    // Only 'u2' is replaced: it is found at index 1 and told as 2. No addition has the id 'u3',
    // 'u0002' has more than three digits, and 'menu1' and 'u1x' lack a word boundary on one side.
    // A Chinese character is no word character for the pattern, so '见' directly before the id does
    // not hinder it.
    expect(userMessageWords(t, additions, '见u2, not u3, u0002, menu1 or u1x')).toBe(
      '见your addition 2, not u3, u0002, menu1 or u1x',
    )
  })
})

describe('a failure', () => {
  // Cause, code and reset time all travel inside `detail`; `more` replaces the reason or the
  // seats.
  const causeOf = (detail: string, more: Partial<QuestionFailure> = {}) =>
    failureCauseText(t, view, { reason: 'seat_failed', slots: ['B'], detail, ...more })

  // The word in parentheses is the code. Patterns for codes come first, then the pair of cause and
  // code, then the cause alone: 'http_529' matches the pattern for a bare status,
  // 'network_changed' has a pair with 'unreachable' but none with 'failed', and 'network' has none
  // at all. A reset time is named only for a plain quota and when more than a minute ahead, so
  // 1000000000, long past, gives the usual minute, and a billing code ignores its time. An
  // outdated CLI needs both versions for the detailed text.
  it.each([
    ['seat (key_missing) cause=bad_key', /no API key is saved/],
    ['seat (http_401) cause=bad_key', /key was rejected/],
    ['seat (http_403) cause=bad_key', /refused access/],
    ['seat (http_529) cause=unreachable', /overloaded or has a fault/],
    ['seat (stream_overloaded) cause=unreachable', /overloaded or has a fault/],
    ['seat (certificate) cause=unreachable', /date and time/],
    ['seat (network) cause=unreachable', /network, DNS or proxy/],
    ['seat (http_400_billing) cause=quota', /no credit left/],
    ['seat (consent_revoked) cause=failed', /withdrawn your agreement/],
    ['seat (http_400_not_verified) cause=failed', /only to verified organisations/],
    ['seat (model_declined) cause=refused', /declined to answer/],
    ['reply_cut cause=cut_reply', /cut off at the greatest length/],
    ['http_400_context_too_long: more', /longer than its model/],
    [
      'seat (http_429) cause=quota',
      /rate limit\)\. Wait a minute and retry\. .* attach less, raise the limit/,
    ],
    ['seat (stream_rate_limit) cause=quota resets=1000000000', /rate limit\)\. Wait a minute and retry\./],
    [
      'seat (http_429) cause=quota resets=1900000000',
      /rate limit\)\. Wait until .*2030.*\d\d:\d\d and retry\./,
    ],
    ['seat (http_429_billing) cause=quota resets=1900000000', /no credit left/],
    ['seat (network_changed) cause=unreachable', /network dropped/],
    ['seat (network_changed) cause=failed', /call did not finish/],
    ['seat cause=cli_too_old current=1.0.0 minimum=2.0.0', /installed 1\.0\.0, needs ≥ 2\.0\.0/],
    ['seat cause=cli_too_old', /too old\. Switch/],
  ])('%s is told by cause and code together', (detail, text) => {
    expect(causeOf(detail)).toMatch(text)
  })

  it('blames no seat when none is at fault', () => {
    // The reason decides before the detail is read, so the quota cause and seat B make no
    // difference here.
    expect(causeOf('x cause=quota', { reason: 'internal' })).toBeNull()
    expect(causeOf('x cause=quota', { slots: [] })).toBeNull()
  })

  it('has the code in parentheses before the leading one', () => {
    // '(Not)' is passed over for its capital, which leaves '(inner)'. Without parentheses the code
    // must open the text in lower case and end at a colon, a blank or the end, so 'Lead' and 'a-b'
    // give null.
    expect(['lead: (Not) (inner)', 'lead more', 'Lead', 'a-b', ''].map(failureCode)).toEqual([
      'inner',
      'lead',
      null,
      null,
      null,
    ])
  })
})

it('writes times', () => {
  // Built from local parts, as the formatter also works in local time; the test then holds in any
  // time zone.
  const midnight = new Date(2030, 0, 2, 0, 5).getTime()
  // Divided by 1000 the value is about 1.9 billion, below the limit for milliseconds, so it is
  // read as seconds. The hour cycle keeps the hour at 00.
  expect(formatResetTime(midnight / 1000, 'en', midnight + 1)).toBe('00:05')
  // Ten minutes earlier it is still 1 January, so the date is added.
  expect(formatResetTime(midnight, 'zh', midnight - 600_000)).toBe('2030/01/02 00:05')
  // A negative duration counts as zero.
  expect([seconds(12_345), seconds(-5)]).toEqual(['12.3', '0.0'])
})

describe('a material', () => {
  // Read in full and with no pictures, so it calls for no note; each row below lays its changes
  // over it.
  const material: MaterialView = {
    id: 'M1',
    title: 'a',
    fileName: 'a.pdf',
    extension: 'PDF',
    bytes: 10,
    chars: 100,
    status: 'accepted',
    reason: null,
    questionVersion: 1,
    addedAt: 0,
    truncated: false,
    extraction: 'pdf',
  }
  const cut = { truncated: true }
  // Seven page pictures, and how many of them each seat was sent; 'text' is for a seat that sees
  // only the text.
  const sent = (A: number, B: number | 'text') => ({
    pictures: Array(7).fill('page'),
    pictureSeats: { A, B },
  })
  // Says nothing of the text. It is expected where that was cut, partial, empty, read with OCR, or
  // from a web page.
  const somePictures = (kind: string) => ` (Claude was sent only some of the pictures in this ${kind}: 6)`

  // Shares are rounded down, and a seat without a count has 0%. 29 and 58 of 100 are there because
  // 0.29 * 100 falls just below 29 in floating point, so rounding down after that product would
  // tell 28%. `sourceChars` goes before `chars` as the whole: 120,000 of 10,000,000 is 1%, and 50
  // is under 1%, so the characters are told too. With `partial`, characters replace the
  // percentages. Seats with equal picture counts share one note, and a seat that got all seven has
  // none.
  it.each<[Partial<MaterialView>, string]>([
    [{}, ''],
    [{ ...cut, seatChars: { A: 100 } }, ' (too long: Claude saw the first 100%, GPT the first 0%)'],
    [{ ...cut, seatChars: { A: 29, B: 58 } }, ' (too long: Claude saw the first 29%, GPT the first 58%)'],
    [
      { ...cut, sourceChars: 10_000_000, seatChars: { A: 50, B: 120_000 } },
      ' (too long: Claude saw under 1%, about the first 50 characters; GPT saw the first 1%)',
    ],
    [
      { ...cut, chars: 4_000_001, seatChars: { A: 34_567 } },
      ' (too long: Claude saw about the first 35,000 characters; GPT saw the first 0%)',
    ],
    [
      { ...cut, partial: true, seatChars: { A: 75, B: 50 } },
      ' (partly readable) (too long: Claude saw about the first 75 characters; GPT saw about the first 50 characters)',
    ],
    [cut, ' (partly readable)'],
    [{ extractionLimitations: ['2 pages were NOT read'] }, ' (partly readable)'],
    [{ extractionLimitations: ['unread'], seatChars: { A: 100 } }, ''],
    [sent(1, 7), ' (Claude saw the text, and 1 of its pages as a picture)'],
    [sent(6, 6), ' (both AIs saw the text, and 6 of its pages as pictures)'],
    [sent(0, 0), ' (both AIs can see the text, but not its pages as pictures)'],
    [
      sent(6, 'text'),
      ' (Claude saw the text, and 6 of its pages as pictures) (GPT sees only the text, not the pictures in it)',
    ],
    [{ ...sent(6, 7), extraction: 'pdf+ocr' }, somePictures('PDF')],
    [{ ...sent(6, 7), chars: 0 }, somePictures('PDF')],
    [{ ...sent(6, 7), partial: true }, ` (partly readable)${somePictures('PDF')}`],
    [{ ...sent(6, 7), extension: 'html' }, somePictures('web page')],
    [
      { ...sent(6, 7), ...cut, seatChars: { A: 100, B: 50 } },
      ` (too long: Claude saw the first 100%, GPT the first 50%)${somePictures('PDF')}`,
    ],
    [{ imageSeats: { A: 'image', B: 'none' } }, ' (GPT cannot see this picture)'],
    [
      { ...sent(7, 0), imageSeats: { A: 'image', B: 'image' } },
      ' (GPT saw the whole picture, but none of its parts in detail)',
    ],
    [
      { ...sent(3, 'text'), imageSeats: { A: 'image', B: 'text' } },
      ' (Claude saw the whole picture, and 3 of its 7 parts in detail) (GPT sees only the text read from this picture)',
    ],
  ])('with %j says what each seat saw', (more, notes) => {
    expect(materialNotes(t, view, { ...material, ...more })).toBe(notes)
  })

  it('speaks of one seat in the single tier, and counts in wan in Chinese', () => {
    const huge = {
      ...material,
      ...cut,
      chars: 4_000_001,
      seatChars: { A: 34_567 },
      imageSeats: { B: 'none' },
    } as const
    // Seat B takes no part in the single tier, so its unseen picture goes unmentioned. 34,567
    // characters come to 3 wan here, where English tells 35,000.
    expect(materialNotes(i18n.getFixedT('zh'), bareView({ tier: 'single' }), huge)).toBe(
      '（太长：AI 看到开头约 3 万字）',
    )
  })

  it('is refused with its size and the limit', () => {
    expect(materialReason(t, 'too_large', 31_000_000)).toMatch(
      /^file is 31,000,000 bytes; limit 30 MB \(30,000,000 bytes\)/,
    )
    expect(materialReason(t, 'too_large')).toMatch(/^file is unknown size/)
    expect(materialReason(t, 'encrypted')).toMatch(/password-protected/)
    // An unknown reason gives an empty text, not a raw key.
    expect(materialReason(t, 'from_the_future')).toBe('')
  })
})

describe('a source', () => {
  // Each page is a fetch status with the version that registered it; `told` lists the versions
  // whose answer gets the note.
  it.each<[what: string, pages: readonly (readonly [SourceFetchStatus, version: number])[], told: number[]]>([
    [
      'only by the answer that did without it',
      [
        ['offline', 1],
        ['fetched', 2],
      ],
      [1],
    ],
    [
      'by each answer while the network is away',
      [
        ['offline', 1],
        ['offline', 2],
      ],
      [1, 2],
    ],
    [
      'by none where a retry has read it',
      [
        ['offline', 1],
        ['fetched', 1],
      ],
      [],
    ],
  ])('that was asked for without a network is told of %s', (_, pages, told) => {
    // One address for all records makes them attempts at the same page. A later success clears the
    // note only within its own version: fetched in version 2, the page is still missing from
    // answer 1.
    const requestUrl = 'https://a.example/'
    const records = pages.map(([status, registeredAtVersion], place) =>
      sourceRecord({ sourceId: `S${place + 1}`, requestUrl, status, registeredAtVersion }),
    )
    const asked = bareView({ sources: records.map((record) => ({ record, layers: null })) })
    expect([1, 2].filter((n) => noWebText(t, asked, versionWith({}, n)) !== null)).toEqual(told)
  })

  it('has a text of its own when a proxy caused the block', () => {
    expect(t(fetchStatusKey({ status: 'blocked', refusal: 'proxy_fake_ip' }))).toMatch(/^Your proxy/)
    // Other refusals keep the general text for a blocked page.
    expect(fetchStatusKey({ status: 'blocked', refusal: 'ip_private' })).toBe('sources.fetch.blocked')
  })

  it('tells where an adopted statement came from', () => {
    const origin: StatementOrigin = {
      statementId: 'B.s1.v1',
      author: 'B',
      confirmer: 'A',
      reason: 'It stands there',
      sourceIds: ['S3', 'S12'],
      replaces: 'A.c1.v1',
      originalText: 'Old',
    }
    // The stub for seat names shows where a name goes in without needing a view.
    const lines = (more: Partial<StatementOrigin>) =>
      sourceOriginText(t, { ...origin, ...more }, (slot) => `seat ${slot}`)
    expect(lines({})).toEqual([
      'Checked against sources [3] [12] · proposed by seat B, confirmed by seat A · original: Old',
      'Source confirmation: seat A: It stands there',
    ])
    // An empty list means that nothing was replaced, and goes before `originalText`; 'Old' is used
    // only when `originals` is absent, as above. A filled list also names the owner of each text.
    expect(lines({ originals: [] })[0]).toMatch(/original: Supplement; no replaced original$/)
    expect(lines({ originals: [{ claimId: 'A.c1.v1', owner: 'A', text: 'Older' }] })[0]).toMatch(
      /original: seat A: Older$/,
    )
  })
})
