/*
 * Puts raw reply entries through the reading and then through the host's check, and compares the
 * reason each statement ends with. A registry filled with four small pages and one cross-check by
 * seat A supply everything the check looks at. The first table feeds replies through both steps,
 * while the second alters a statement after reading, to reach states that the reading itself does
 * not produce. Further tests cover the caps, a check called off halfway, randomly damaged replies,
 * and a quote located in a text other than the registered one.
 */
import { expect, test } from 'vitest'
import { mangledValue, seededRandom } from '../../../../../test/support/mangle'
import { StandInSources } from '../../../../../test/support/questions/stand-in-sources'
import { checkedClaim } from '../../../../../test/support/questions/statements'
import type { CheckFinding, CrossCheckRecord } from '../../../../shared/question/checks'
import type { Diagnostic } from '../../../../shared/question/diagnostic'
import type { SourceStatement } from '../../../../shared/question/statements'
import { sourceTextForSeat } from '../../../materials/fence/source-fence'
import { SourceRegistry } from '../sources/source-registry'
import { checkSourceStatement, type StatementCheckContext } from './statement-preflight'
import { parseSourceStatements } from './statement-reading'

const ENGLISH = 'https://council.example/bakeries'
const CHINESE = 'https://tongji.example/mianbao'
const DOWN = 'https://down.example/'
const PAGES = {
  [ENGLISH]:
    'BAKERIES TODAY. On 5 March 2024 the council said that 12.5% of its 1,200 bakeries had closed. Rents rose as well.',
  [CHINESE]: '据统计局2024年3月5日公布，全市共有1,200家面包店，其中12.5%使用电炉。',
  [DOWN]: { status: 'timeout' },
} as const

/**
 * Only the target and the verdict matter here. The version has to be 1 like that of the context,
 * since findings of other versions are passed over when a correction is judged.
 */
const finding = (targetClaimId: string, verdict: CheckFinding['verdict']): CheckFinding => ({
  targetClaimId,
  pointIndex: null,
  verdict,
  checkableReason: '',
  issueType: null,
  severity: null,
  evidenceIds: [],
  proposedCorrection: null,
  requiresNewEvidence: false,
  summary: null,
  questionVersion: 1,
})
/**
 * B.c3.v1 is left out on purpose of the table: it stands for a claim without a finding. A.c1.v1 is
 * marked incorrect although it is A's own claim, so the row about it can only be refused because
 * of the claim's owner.
 */
const check: CrossCheckRecord = {
  reviewer: 'A',
  target: 'B',
  questionVersion: 1,
  findings: [
    finding('B.c1.v1', 'incorrect'),
    finding('B.c2.v1', 'supported'),
    finding('A.c1.v1', 'incorrect'),
  ],
  premiseIssue: null,
  sourceSupport: [],
  unjudgedEssential: [],
  cappedTargets: [],
  conclusionFindings: [],
}

/** The pages S1 (English), S2 (Chinese) and S3 (not read), and S4, which only version 2 registered. */
async function contextWith(more: Partial<StatementCheckContext> = {}): Promise<StatementCheckContext> {
  const port = new StandInSources({ ...PAGES, 'https://late.example/': 'Rents rose as well.' })
  const registry = new SourceRegistry(port, { questionId: 'q1', directory: '' }, 'on', sourceTextForSeat)
  // The order matters, as the quotes below name these pages S1, S2 and S3.
  await registry.register([ENGLISH, CHINESE, DOWN], 1)
  // S4 holds the very words that its row quotes, so that row is refused only for the version:
  // registered at 2, asked for at 1.
  await registry.register(['https://late.example/'], 2)
  return {
    questionId: 'q1',
    questionVersion: 1,
    web: 'on',
    checked: ['A.c1.v1', 'B.c1.v1', 'B.c2.v1', 'B.c3.v1'].map((claimId) => checkedClaim(claimId)),
    crossChecks: [check],
    registry,
    active: () => true,
    ...more,
  }
}

/**
 * Reads the entries as seat A's reply to version 1 of q1, so the first statement becomes A.s1.v1.
 * Diagnostics are flattened to "code: detail" for easy comparison.
 */
function read(entries: unknown, tier: 'quick' | 'deep' = 'deep') {
  const diagnostics: Diagnostic[] = []
  const statements = parseSourceStatements({ sourceStatements: entries }, 'q1', 1, 'A', tier, diagnostics)
  return { statements, notes: diagnostics.map(({ code, detail }) => `${code}: ${detail}`) }
}

const entry = (
  text: string,
  quotes: readonly (readonly [string, string])[],
  replaces: string | null = null,
) => ({
  text,
  replaces,
  quotes: quotes.map(([sourceId, quoted]) => ({ sourceId, text: quoted })),
})
/**
 * These fragments are copied to the letter from the pages. This one holds 12.5% and 1,200 but no
 * date, which is why a text with 2024 needs SAID as a second quote.
 */
const COUNTED = ['S1', '12.5% of its 1,200 bakeries had closed'] as const
const SAID = ['S1', 'On 5 March 2024 the council said'] as const
const COUNTED_IN_CHINESE = ['S2', '2024年3月5日公布，全市共有1,200家面包店'] as const

// Here confirm_missing is the good outcome: every test of the host was passed and only the other
// seat's word is lacking.
test.each([
  ['numbers in the quote', entry('12.5% of 1,200 bakeries closed.', [COUNTED]), 'confirm_missing'],
  [
    'a date in a second quote',
    entry('12.5% had closed by March 5, 2024.', [COUNTED, SAID]),
    'confirm_missing',
  ],
  [
    'Chinese, from both pages',
    entry('到2024年3月5日，12.5%已关闭。', [COUNTED, COUNTED_IN_CHINESE]),
    'confirm_missing',
  ],
  ['no number at all', entry('Rents rose.', [['S1', 'Rents rose as well']]), 'confirm_missing'],
  ['a year that no quote has', entry('12.5% closed in 2024.', [COUNTED]), 'number_mismatch'],
  ['another way of writing a number', entry('全市有1200家面包店。', [COUNTED_IN_CHINESE]), 'number_mismatch'],
  ['a number in Chinese numerals', entry('三年来12.5%已关闭。', [COUNTED]), 'number_unparsed'],
  ['a quote in other capitals', entry('News.', [['S1', 'Bakeries today']]), 'quote_not_located'],
  ['an invented quote', entry('News.', [COUNTED, ['S1', 'all bakeries']]), 'quote_not_located'],
  ['a page that was not read', entry('News.', [['S3', 'Rents rose as well']]), 'source_not_fetched'],
  ['an unknown page', entry('News.', [['S9', 'Rents rose as well']]), 'source_not_fetched'],
  ['a page of a later version', entry('News.', [['S4', 'Rents rose as well']]), 'source_not_fetched'],
  ['blank text', entry(' \n', [COUNTED]), 'invalid_statement'],
  ['a correction of a refuted claim', entry('Rents rose.', [COUNTED], 'B.c1.v1'), 'confirm_missing'],
  ['a correction of a supported claim', entry('Rents rose.', [COUNTED], 'B.c2.v1'), 'target_invalid'],
  ['a correction of an unjudged claim', entry('Rents rose.', [COUNTED], 'B.c3.v1'), 'target_invalid'],
  ['a correction of a claim of its own', entry('Rents rose.', [COUNTED], 'A.c1.v1'), 'target_invalid'],
])('a statement with %s: %3$s', async (_name, given, reason) => {
  // The reading has to let these flaws through, blank text included. If it dropped the entry, the
  // row would fail here and not pass for the wrong reason.
  const [statement] = read([given]).statements
  if (statement === undefined) throw new Error('not read')
  expect(await checkSourceStatement(statement, await contextWith())).toMatchObject({
    reason,
    confirmation: null,
  })
})

// The reading stamps the id, version, question and kind itself, so these flaws are put in
// afterwards. A.s4.v1, for example, lies beyond the three places that the check knows.
test.each<[string, Partial<SourceStatement>, Partial<StatementCheckContext>, string]>([
  ['of an earlier version', { questionVersion: 0 }, {}, 'stale_version'],
  ['of another question', { questionId: 'q2' }, {}, 'stale_version'],
  ['with the id of the other seat', { statementId: 'B.s1.v1' }, {}, 'invalid_statement'],
  ['with a fourth place', { statementId: 'A.s4.v1' }, {}, 'invalid_statement'],
  ['without a quote', { quotes: [] }, {}, 'no_quote'],
  ['without web access', {}, { web: 'off' }, 'no_quote'],
  [
    'with a paraphrase',
    { quotes: [{ sourceId: 'S1', text: 'x', kind: 'paraphrase' }] },
    {},
    'quote_paraphrase',
  ],
])('a stored statement %s is refused', async (_name, change, context, reason) => {
  const [statement] = read([entry('Rents rose.', [COUNTED])]).statements
  if (statement === undefined) throw new Error('not read')
  const decision = await checkSourceStatement({ ...statement, ...change }, await contextWith(context))
  expect(decision.reason).toBe(reason)
})

test('a check that is called off while it looks up a quote decides nothing else', async () => {
  const [statement] = read([entry('Rents rose.', [COUNTED])]).statements
  if (statement === undefined) throw new Error('not read')
  // The first answer serves the test of the form, the second the question after the quote was
  // looked up. That question comes before the match is stored, so quotes stays empty.
  const answers = [true, false]
  const decision = await checkSourceStatement(
    statement,
    await contextWith({ active: () => answers.shift() ?? false }),
  )
  expect(decision).toMatchObject({ reason: 'stale_version', quotes: [] })
})

test('what a reply may state is capped, and a bad statement costs only itself', () => {
  const good = entry('Rents rose.', [COUNTED])
  // Four entries against a cap of three: the fourth is never read, and the second is one character
  // too long. The survivors keep their places, hence s1 and s3 and not s1 and s2.
  const { statements, notes } = read([good, entry('x'.repeat(301), [COUNTED]), good, good])
  expect(statements.map(({ statementId }) => statementId)).toEqual(['A.s1.v1', 'A.s3.v1'])
  // The cap is noted first because it is compared before any entry is read.
  expect(notes).toEqual([
    'source_statement_cap: 4 > 3',
    expect.stringMatching(/^source_statement_invalid: 2: \[\{/),
  ])
  expect(read([good, good, good], 'quick').statements).toHaveLength(2)
  expect(read('all of it').notes).toEqual(['source_statement_invalid: sourceStatements must be an array'])
  // A reply that is no object at all yields an empty list and throws nothing.
  expect(parseSourceStatements(null, 'q1', 1, 'A', 'deep', [])).toEqual([])
})

test('no reply makes the reading or the check throw', async () => {
  // A fixed seed makes every run damage the entries in the same way, so a failure can be repeated.
  const random = seededRandom(2)
  const context = await contextWith()
  const entries = [
    entry('12.5% closed on March 5, 2024.', [COUNTED, SAID], 'B.c1.v1'),
    entry('三年', [COUNTED_IN_CHINESE]),
  ]
  for (let run = 0; run < 1_000; run += 1) {
    for (const statement of read(mangledValue(entries, random)).statements) {
      // The host's check never accepts a statement by itself, so even an undamaged one must come
      // back with a reason.
      expect((await checkSourceStatement(statement, context)).reason).not.toBeNull()
    }
  }
})

test('a statement is measured in UTF-16 units', () => {
  // The emoji takes two units, so 150 of them make 300 and just fit, while 151 make 302 and are
  // dropped.
  const entries = [150, 151].map((count) => entry('😀'.repeat(count), [COUNTED]))
  expect(read(entries).statements).toHaveLength(1)
})

test('a quote found in another text than the registered one does not count', async () => {
  const context = await contextWith()
  const { registry } = context
  const [statement] = read([entry('12.5% closed.', [COUNTED])]).statements
  // Passes calls on through arrow functions, so that the methods still run on the real registry;
  // spreading a class instance would not copy the methods of its prototype.
  const changed: StatementCheckContext['registry'] = {
    get: (sourceId) => registry.get(sourceId),
    recordStatementSupport: (...all) => registry.recordStatementSupport(...all),
    // Only the hash is swapped. The quote is still found word for word, so the refusal must come
    // from comparing the hash with that of the registered page.
    locateStatementQuote: async (...all) => ({
      ...(await registry.locateStatementQuote(...all)),
      snapshotSha256: 'f'.repeat(64),
    }),
  }
  // If nothing was read, decision is undefined and the expectation below fails.
  const decision = statement && (await checkSourceStatement(statement, { ...context, registry: changed }))
  expect(decision?.reason).toBe('quote_not_located')
})
