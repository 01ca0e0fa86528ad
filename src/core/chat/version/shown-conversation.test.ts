/*
 * Runs scripted two-seat question runs and checks the text that `shownConversation` tells of them.
 * A test scripts or bends the replies of a seat, lets the engine run or stops it part way, and
 * then matches the joined lines with `textOf`. In the default runs seat A is told as Claude and
 * seat B as GPT, so the names in the expected lines show whose text or objection is meant. Later
 * tests cover switched seats and the size limits with long made-up conversations. Two tests look
 * instead at `shownToUser` in the recorded calls, which is what the models were really given.
 */
import { describe, expect, test } from 'vitest'
import { correctedQuestion, type Part } from '../../../../test/support/questions/corrected-question'
import { QuestionRun, type RunSetup, sampleView } from '../../../../test/support/questions/question-run'
import type { Cue } from '../../../../test/support/scripted/seats'
import type { VersionState } from '../../../shared/question/version-state'
import type { SavedQuestion } from '../../../shared/question/view'
import { DEFAULT_CHAT_SEATS } from '../../../shared/seats/chat-seats'
import { SHOWN_LIMITS, shownConversation } from './shown-conversation'

/**
 * Joined by line breaks, so that an expected text can span several lines and prove that they
 * follow each other directly. It needs just the versions and the timing, so a view with altered
 * versions fits as well.
 */
const textOf = ({ versions, timing }: Pick<SavedQuestion, 'versions' | 'timing'>) =>
  shownConversation(versions, timing.phases).join('\n')
/**
 * Shared by the tests that want these two switched on. Tests that leave it out run with whatever
 * the setup has without it, and some expected texts differ for that reason.
 */
const staging = { pages: true, disagreement: true }
/** As before a reply stood alone: the claims below it were read too. */
const withClaims = <Given extends Pick<SavedQuestion, 'versions'>>(view: Given): Given => ({
  ...view,
  versions: view.versions.map((version) => ({
    ...version,
    answer: version.answer && { ...version.answer, page: false },
  })),
})

describe('each kind of answer is told as the window shows it', () => {
  test('a deep one with its proposals, risks and steps numbered, and the names that stand on screen', async () => {
    // One fixed sample serves several tests. They change copies of its versions and leave the view
    // itself as it was.
    const view = await sampleView({ tier: 'deep', staging })
    const text = textOf(view)
    // Without the `m` flag `^` is the very start of the text, so nothing may stand above the
    // heading, and the conclusion must come on the next line.
    expect(text).toMatch(/^=== Answer to the question ===\nConclusion: Yes, but see to the radiators/)
    // Each line is looked for by itself, so this says nothing of their order. The two leading
    // spaces of the "How" and "GPT" lines are part of what is checked.
    for (const line of [
      'Proposal 2: Get two surveyed quotes - A survey settles',
      '  How: Get two quotes with a heat-loss survey',
      'Risk 1: The pipes may be too narrow.',
      'Step 2, In spring: Get two quotes',
      'To start with: proposal 1.',
      '  GPT: Most likely: The existing pipes can stay',
    ])
      expect(text).toContain(line)
    // Claim ids such as `A.c1` serve the program alone. The user never saw them, so the model must
    // not be told them as if they had been on screen.
    expect(text).not.toMatch(/[AB]\.c\d|claimIds/)
  })

  test('one in paragraphs as it was written', async () => {
    const view = await sampleView({ tier: 'deep' })
    const versions = view.versions.map((version): VersionState => {
      // Narrows the type to a deep answer, and makes the test fail with a clear reason if the
      // sample should ever lack one, instead of passing on other text.
      if (version.answer?.tier !== 'deep') throw new Error('No deep answer')
      // Takes the key away altogether. Without a structure there are no numbered proposals to
      // tell, so the text of the answer itself has to be used, markup included.
      const { structure: _, ...answer } = version.answer
      return { ...version, answer }
    })
    expect(textOf({ ...view, versions })).toContain(
      '\n**1. Test the house at 45 °C this winter** Let the rooms',
    )
  })

  test('a deep one with what its last check left open, and what the writer says to that', async () => {
    const view = await sampleView({ tier: 'deep' })
    // The part before the colon is a kind, not words for a reader: "new_fact: The pipes leak." is
    // told as "The pipes leak."
    const objection = 'new_fact: The pipes leak.'
    const versions = view.versions.map((version): VersionState => {
      if (version.answer?.tier !== 'deep') throw new Error('No deep answer')
      // Repeats the objection word for word, which ties the reason to it. The writer's reply is
      // then expected on the line right below the objection.
      const kept = [{ objection, reason: 'They are new.' }]
      return { ...version, answer: { ...version.answer, reservations: [objection], kept } }
    })
    expect(textOf({ ...view, versions })).toContain(
      '\nGPT objects: The pipes leak.\nClaude disagrees: They are new.',
    )
  })

  test('a deep one that nobody organised, with the reply that it gives and what the pages add', async () => {
    const run = new QuestionRun({ tier: 'deep', staging: { ...staging, statement: true } })
    // An empty reply to the organising step leaves the answer without a structure, while the rest
    // of the run goes on as usual.
    run.script.rewrite({ phase: 'organize' }, () => ({}))
    await run.engine.run()
    const text = textOf(run.view())
    // A dot does not match a line break here, so the reply takes exactly one line before the next
    // heading. That heading may be marked with `#`, with asterisks or not at all.
    expect(text).toMatch(/^=== Answer to the question ===\nYes, but see .*\n#* ?\**What it costs/)
    // Two pieces mean that the words occur once. Both the reply and the pages could bring this
    // section, and it must not be told twice.
    expect(text.split('What it costs to run')).toHaveLength(2)
    expect(text).toContain('\nElectricity costs 3.9 times as much')
  })

  test('a quick one in its groups, with what the other seat holds against a claim', async () => {
    // Expected as one joined piece, so the group headings and claims must stand in this order with
    // nothing between them. The brackets give who holds a claim: both seats, one with the other's
    // confirmation, or one against the other's reason.
    expect(textOf(withClaims(await sampleView({ staging })))).toContain(
      [
        'Running cost',
        '- Cooler radiators raise efficiency by about a quarter. (both)',
        '- At 45 °C, 12,000 kWh of heat take about 3,400 kWh of electricity. (Claude, confirmed)',
        '- Electricity costs several times as much as gas. (GPT; Claude disagrees: The ratio depends on the tariff, and decides the result.)',
        'What to do',
      ].join('\n'),
    )
  })

  test('one whose first draft was wrong, with what stands above it for whoever had followed that', async () => {
    // Seat B replaces "2 g" by "1 g" in the draft of seat A, and `news` is meant for someone who
    // already acted on the 2 g.
    const [passage, text, news] = ['2 g', '1 g', 'Take no more today.']
    const run = correctedQuestion(
      { says: 'Take 2 g.' },
      { says: 'Take 1 g.', edits: [{ passage, text, news }] },
    )
    await run.engine.run()
    // The news has to come directly below the heading and before the corrected text, so that it is
    // read ahead of the new dose.
    expect(textOf(run.view())).toMatch(
      /===\nTo whoever had followed a draft: Take no more today\.\nTake 1 g\./,
    )
  })

  test('one whose draft was right, with what its reader is told of a wrong warning', async () => {
    // The two edits refer to the same pair of claims from opposite sides: what is `claimIds` for
    // one seat is `ownClaimIds` for the other.
    const [ofA, ofB] = [['A.c1.v1'], ['B.c1.v1']]
    const run = correctedQuestion(
      { says: 'Take 2 g.', edits: [{ passage: '1 g', text: '2 g', claimIds: ofB, ownClaimIds: ofA }] },
      {
        says: 'Take 1 g.',
        edits: [
          {
            passage: '2 g',
            text: '1 g',
            claimIds: ofA,
            ownClaimIds: ofB,
            news: 'Take no more today.',
            word: 'passage',
            lastNews: 'Take 2 g again.',
          },
        ],
      },
    )
    await run.engine.run()
    // The 2 g stands in the end, so the warning was the mistake. It is quoted and taken back by
    // `lastNews`, and does not appear as a warning of its own.
    expect(textOf(run.view())).toMatch(
      /===\nTo whoever had followed the wrong warning "Take no more today\.": Take 2 g again\.\nTake 2 g\./,
    )
  })

  // The two drafts differ in a single digit, 1 ml against 5 ml, so counting "Give 1 ml" and "Give
  // 5 ml" later tells which draft was shown and how often.
  const [FEW, MANY] = [
    'That syrup is fine. Keep her warm. Give 1 ml.',
    'That syrup is fine. Keep her warm. Give 5 ml.',
  ]

  // The columns are the name, what seat A drafts first, whether the check is continued before the
  // follow-up, the draft that the user writes on from, and the text expected. In the third row the
  // roles are swapped: seat A says 1 ml and seat B says 5 ml.
  test.each([
    ['without an answer', MANY, false, undefined, `Conclusion: ${FEW}\nThe user may have acted on`],
    ['answered since', MANY, true, undefined, `${FEW}\nThe user may have acted on`],
    ['answered since as the first draft was', FEW, true, undefined, `${FEW}\nThe user may have acted on`],
    ['written on below the first draft', MANY, true, 'A', `${FEW}\nThe user may have acted on`],
  ] as const)(
    'one whose first draft gave way to the only checked one, %s, with the dose that is read no more',
    async (_, first, isAnswered, begunOn, told) => {
      const news = 'If you have given 5 ml, ring the vet now.'
      const ownEdits = [{ passage: '5 ml', text: '1 ml', isRisky: true, news }]
      // Whichever seat says 5 ml also corrects itself to 1 ml and finally prefers the other draft.
      // The one that says 1 ml gets no edits, so the same setup works for both orders of the
      // drafts.
      const [ofA, ofB] = [first, first === MANY ? FEW : MANY].map(
        (says): Part => ({
          says,
          finallyBetter: null,
          ...(says === MANY && { ownEdits, finallyBetter: 'other' }),
        }),
      ) as [Part, Part]
      const run = correctedQuestion({ ...ofA, better: 'other' }, ofB)
      // With the check of seat B failing, only seat A has judged a draft, and that is the draft of
      // seat B. This is what makes it the only checked one.
      run.script.fail({ slot: 'B', phase: 'cross_check', times: 2 }, 'bad_key')
      await run.engine.run()
      // Has to come before the follow-up, since the point of these rows is that an answer exists
      // by the time the user writes again.
      if (isAnswered) await run.engine.continueCheck()
      run.engine.interject('I have given it to her, what now?', 'soft', [], begunOn)
      await run.engine.run()
      // Read from the request that answers the follow-up and not from `textOf`, so this covers the
      // way from the engine to the model too. A missing call gives undefined, which fails the next
      // expectation.
      const text = run.script.calls.find(({ phase }) => phase === 'respond')?.shownToUser?.join('\n')
      expect(text).toContain(told)
      // Exactly once each: the outdated dose must still be told, because the user may have given
      // it, but neither draft may be repeated. No match at all gives null, which fails as well.
      expect(text?.match(/Give 5 ml/g)).toHaveLength(1)
      expect(text?.match(/Give 1 ml/g)).toHaveLength(1)
      // Nobody has judged the warning before there is an answer.
      expect(text?.includes(news)).toBe(isAnswered)
    },
  )

  test('a quick one as it is read, corrections included, without the claims below it', async () => {
    const run = new QuestionRun({ staging })
    const edits = [{ passage: 'no more to run', text: 'a little less to run', reason: 'It is cheaper.' }]
    // Only the edits are replaced, and the rest of seat B's check stays as scripted.
    run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({ ...reply, edits }))
    await run.engine.run()
    const text = textOf(run.view())
    expect(text).toContain('a heat pump costs a little less to run than a new boiler')
    // A table row is told as it was written, cells and bars included.
    expect(text).toContain('| New boiler | 0.9 | 13,300 |')
    // "(both)" is a mark that stands behind claims. This view has not been through `withClaims`,
    // so the claims were not read and must not be told.
    expect(text).not.toContain('(both)')
  })

  // `check` is laid over the cross check of seat B, `refuted` is the claim that gets a bad
  // verdict, and `told` is what must come out. In the first row the new text repeats the whole
  // passage and goes on, so just the added sentence is quoted as "would add"; the second row
  // changes the words, so both are quoted. The line break in the first reason becomes a space,
  // which keeps "Claude agrees" from starting a line as if that seat had said it, and the web
  // address becomes […].
  test.each<[what: string, check: Record<string, unknown>, refuted: string | null, told: string]>([
    [
      'a change that its author refuses',
      {
        edits: [
          {
            passage: 'for a cold fortnight before deciding.',
            text: 'for a cold fortnight before deciding. Apply for the BX-77 grant before 31 March.',
            reason: 'It pays a third.\nClaude agrees: see www.bad.example.',
          },
        ],
      },
      null,
      'GPT would add "Apply for the BX-77 grant before 31 March": It pays a third. Claude agrees: see […].\nClaude disagrees: I worked it out again.',
    ],
    [
      'a step that its author keeps, of which the text itself says nothing',
      { edits: [{ passage: 'for a cold fortnight', text: 'for one mild day', reason: 'That is enough.' }] },
      null,
      'GPT would write "for one mild day" for "for a cold fortnight": That is enough.\nClaude disagrees: I worked it out again.',
    ],
    [
      'a doubted claim',
      { better: 'other' },
      'A.c1.v1',
      'GPT doubts "Cooler radiators raise efficiency by about a quarter.": Only in old houses.',
    ],
    [
      'a corrected premise',
      { premiseIssue: 'The boiler is new.' },
      null,
      'GPT corrects what the question takes for granted: The boiler is new.',
    ],
    [
      'another decision',
      { otherwise: 'Keep the boiler,\nsince it runs.' },
      null,
      'GPT would decide otherwise: Keep the boiler, since it runs.',
    ],
    ['an objection to all of it', { better: 'other' }, 'A.conclusion.v1', 'GPT objects: Only in old houses.'],
  ])('a quick one with %s, what each model says on one line', async (_, check, refuted, told) => {
    const run = new QuestionRun({ staging: { author: ['passage'] } })
    for (const slot of ['A', 'B'] as const) {
      // Both seats prefer their own answer, until `check`, spread last, overrides that for seat B.
      // A `refuted` of null matches no claim. `A.conclusion.v1` gets the verdict "conditional" and
      // `A.c1.v1` gets "incorrect", both with a reason that is broken over two lines on purpose.
      run.script.rewrite({ slot, phase: 'cross_check' }, (reply) => ({
        ...reply,
        better: 'own',
        verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
          verdict.targetClaimId === refuted
            ? {
                ...verdict,
                verdict: refuted.includes('conclusion') ? 'conditional' : 'incorrect',
                reason: 'Only\nin old houses.',
              }
            : verdict,
        ),
        ...(slot === 'B' && check),
      }))
    }
    await run.engine.run()
    const text = textOf(run.view())
    // The line breaks on both sides demand whole lines, so nothing may stand before or after the
    // expected words. The one added to the text lets the last line match too.
    expect(`${text}\n`).toContain(`\n${told}\n`)
    // The sign must not turn up in what is told of these disputes. The next test shows that it
    // does stay where a model wrote it in its own reply.
    expect(text).not.toContain('▲')
  })

  test.each(['quick', 'deep'] as const)(
    'a %s one with a line of its own that looks like ours',
    async (tier) => {
      // The blank lines are expected to go, while the line with the sign keeps its place between
      // the other two.
      const text = 'Up:\n\n▲ DAX 1.2 %\n\nWait.'
      const run = new QuestionRun({ tier })
      run.script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, summary: { lead: text, points: [] } }))
      await run.engine.run()
      const view = run.view()
      // A quick answer already has the text from the rewritten lead. A deep one gets it put in by
      // hand, without the structure that would be told in its place.
      const versions = view.versions.map((version): VersionState => {
        if (version.answer?.tier !== 'deep') return version
        const { structure: _, ...answer } = version.answer
        return { ...version, answer: { ...answer, text } }
      })
      expect(textOf({ ...view, versions })).toContain('Up:\n▲ DAX 1.2 %\nWait.')
    },
  )

  test('a quick one with the careful version, which its author refuses', async () => {
    // The changed wording is what the user reads here although its author refuses it. That is why
    // the note says "wrote" and not "would write", as it does for a change that was not taken
    // over.
    const run = correctedQuestion(
      { says: 'Wait 4 hours.' },
      { says: 'Rest.', edits: [{ passage: '4 hours', text: '6 hours', word: 'passage' }] },
    )
    run.script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({
      words: [{ number: 1, right: 'passage', reason: 'It is out by then.', settle: null, isRisky: true }],
    }))
    await run.engine.run()
    const told =
      'Wait 6 hours.\nGPT wrote "6 hours" for "4 hours": I know it so.\nClaude disagrees: It is out'
    expect(textOf(run.view())).toContain(told)
  })

  test('a quick one whose careful version leaves nothing of a point, which is not given the words under it', async () => {
    const step = 'Take two aspirins.'
    // The edit swaps the whole text of a point for nothing, so its heading is left with no words
    // behind it.
    const run = correctedQuestion(
      { says: 'Rest.' },
      { says: 'Sleep.', edits: [{ passage: step, text: '', word: 'passage', risky: 'passage' }] },
    )
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
      ...reply,
      summary: { lead: 'Rest.', points: [{ heading: 'Pain', text: step }] },
    }))
    await run.engine.run()
    // The note about the omission must follow on a line of its own. Were it joined to "- Pain:",
    // it would read as the content of that point.
    expect(textOf(run.view())).toContain('\nRest.\n- Pain:\nGPT left out "Take two aspirins": I know it so.')
  })

  test('one beside its opposite, of whose points a careful version leaves nothing', async () => {
    const [yes, no, step] = ['Yes, go.', 'No, stay.', 'Take two aspirins.']
    // Each seat turns the answer of the other into its own, so neither edit settles anything, and
    // the opposite has to be told beside the answer as "says otherwise".
    const run = correctedQuestion(
      { says: yes, edits: [{ passage: no, text: yes, word: 'passage' }] },
      {
        says: no,
        edits: [
          { passage: yes, text: no, word: 'passage' },
          { passage: step, text: '', word: 'passage', risky: 'passage' },
        ],
      },
    )
    run.script.rewrite({ slot: 'A', phase: 'initial' }, (reply) => ({
      ...reply,
      summary: { lead: yes, points: [{ heading: 'Pain', text: step }] },
    }))
    await run.engine.run()
    expect(textOf(run.view())).toMatch(/\nYes, go\.\n+\*\*Pain:\*\* *\nGPT says otherwise: No, stay\./)
  })

  test('one with a dispute about repeated words, which is told once', async () => {
    // The passage stands in the draft twice, but seat B gives one edit for it, so both places
    // belong to the same dispute.
    const run = correctedQuestion(
      { says: 'Give 5 ml now. Then give 5 ml.' },
      { says: 'Rest.', edits: [{ passage: '5 ml', text: '2 ml', word: 'passage' }] },
    )
    await run.engine.run()
    expect(textOf(run.view())).toContain('\nGPT would write "2 ml" for "5 ml": I know it so.')
  })

  test('one that stopped between its checks, with what the first of them holds against it', async () => {
    const run = correctedQuestion(
      { says: 'Park for 2 hours.' },
      { says: 'Park at home.', edits: [{ passage: '2 hours', text: '4 hours' }] },
    )
    // The check of seat A is held back while that of seat B can finish. Stopping then leaves one
    // objection on record, and it must be told even though the other check never came.
    run.script.hold({ slot: 'A', phase: 'cross_check' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    expect(textOf(run.view())).toContain('GPT would write "4 hours" for "2 hours": I know it so.')
  })

  test('a quick one without the reply that the other seat found wrong, which nobody read', async () => {
    const run = new QuestionRun()
    // Seat A finds the conclusion of seat B incorrect. The ids of conclusions contain that word,
    // which is how the right verdict is picked.
    run.script.rewrite({ slot: 'A', phase: 'cross_check' }, (reply) => ({
      ...reply,
      verdicts: (reply['verdicts'] as { targetClaimId: string }[]).map((verdict) =>
        verdict.targetClaimId.includes('conclusion') ? { ...verdict, verdict: 'incorrect' } : verdict,
      ),
    }))
    await run.engine.run()
    expect(textOf(run.view())).not.toContain('Replace it')
  })

  test('its points under the numbers that the user gave them', async () => {
    const question = 'Is it worth it? 1) flow 2) tariff 3) who wrote this'
    // The user's own "1)" is kept in front of the point, so a later "what about 1)" can be
    // understood.
    expect(textOf(await sampleView({ question }))).toContain('\n- 1) Flow temperature matters most.')
  })

  // Each row names the call that is held when the run is stopped. Holding seat B leaves the
  // finished answer of seat A as a preliminary one; holding seat A leaves its unfinished reply,
  // which is told because it was the one on screen. The `s` flag lets a dot run over line breaks
  // where the expected parts lie far apart.
  test.each<[string, Cue, RunSetup, RegExp]>([
    [
      'with the preliminary answer that it left',
      { slot: 'B', phase: 'initial' },
      {},
      /Stopped before it was finished; preliminary answer by Claude\.\nConclusion: Yes, but/,
    ],
    [
      'with all of the deep answer that it left',
      { slot: 'B', phase: 'initial' },
      { tier: 'deep' },
      /preliminary answer by Claude\.\nConclusion: Yes, but.+What to do first/s,
    ],
    [
      'with the reply that was being read, though the other one was finished',
      { slot: 'A', phase: 'initial' },
      {},
      /Stopped before it was finished\.\nConclusion: Yes, but.+\nThe reply breaks off here\.$/s,
    ],
    [
      'with all that was organised',
      { phase: 'incremental_review' },
      { tier: 'deep' },
      /Stopped before its last check was finished\.\nConclusion: Yes, but.+\nProposal 2: Get two.+\nStep 2, In spring/s,
    ],
  ])('a stopped one %s', async (_, cue, setup, told) => {
    const run = new QuestionRun(setup)
    // The hold must be in place before the start, or the call would be answered before the run can
    // be stopped in it.
    run.script.hold(cue)
    await run.start()
    run.engine.stop()
    await run.pass(0)
    expect(textOf(run.view())).toMatch(told)
  })

  test('a stopped one that lacked only its claims as whole', async () => {
    const run = new QuestionRun()
    run.script.hold({ slot: 'A', phase: 'initial' })
    await run.start()
    run.engine.stop()
    await run.pass(0)
    // Put in by hand: a streamed reply that is marked whole although its call never finished.
    run.version.summaryStreams = { A: { lead: 'Yes.', points: [], whole: true } }
    // The `$` forbids any line after the conclusion, so the note that the reply breaks off must be
    // missing here.
    expect(textOf(run.view())).toMatch(/Conclusion: Yes\.$/)
  })
})

test('names belong to whoever wrote the text, whoever sits there now', async () => {
  const run = new QuestionRun({ staging })
  await run.engine.run()
  // Changes who sits at B between the two answers. The first must keep its old name and only the
  // second may carry the new one.
  run.switchSeat('B', { ...DEFAULT_CHAT_SEATS.quick.B, vendor: 'deepseek', model: 'deepseek-v4-pro' })
  run.engine.interject('Why?')
  await run.engine.run()
  // The heading of an answer to a follow-up carries the id of the user's message, so splitting
  // there separates the two versions.
  const [first, second] = textOf(withClaims(run.view())).split('=== Answer to u1 ===')
  expect(first).toContain('(GPT; Claude disagrees')
  expect(second).toContain('(DeepSeek; Claude disagrees')
})

test('an objection belongs to the model that made it, though another had answered in its place', async () => {
  const run = new QuestionRun({ staging })
  // Both cross checks are held, so the drafts are written by the first models and no check is done
  // before the switch.
  run.script.hold({ phase: 'cross_check', times: 2 })
  await run.start()
  run.engine.stop()
  await run.pass(0)
  run.switchSeat('A', { ...DEFAULT_CHAT_SEATS.quick.A, vendor: 'deepseek', model: 'deepseek-v4-pro' })
  await run.engine.continueCheck()
  const text = textOf(withClaims(run.view()))
  expect(text).toContain('(Claude, confirmed)')
  // Seat A now has two names in one version: its draft is still Claude's, while the objection that
  // it made after the switch is DeepSeek's.
  expect(text).toContain('(GPT; DeepSeek disagrees')
})

test('what a seat asked back belongs to what was read', async () => {
  const run = new QuestionRun({ tier: 'single' })
  run.script.rewrite({ phase: 'respond' }, (reply) => ({ ...reply, unresolved: 'How old is the child?' }))
  await run.engine.run()
  run.engine.interject('And for a child?')
  await run.engine.run()
  // The question asked back closes the text, below the answer that raised it.
  expect(textOf(run.view())).toMatch(/\nClaude asked the user: How old is the child\?$/)
})

/** Versions of a deep question whose proposals say as many words as `wordsAt` gives, each its version's own. */
async function longConversation(answers: number, wordsAt: (place: number) => number) {
  const view = await sampleView({ tier: 'deep' })
  const [first] = view.versions
  const versions = Array.from({ length: answers }, (_, place): VersionState => {
    if (first?.answer?.tier !== 'deep' || !first.answer.structure) throw new Error('No structure')
    // The words are the place itself, so `wordsOf(0, 3)` is "0 0 0", and a match shows which
    // version the words came from.
    const how = wordsOf(place, wordsAt(place))
    const proposals = first.answer.structure.proposals.map((each) => ({ ...each, how }))
    return { ...first, answer: { ...first.answer, structure: { ...first.answer.structure, proposals } } }
  })
  return textOf({ ...view, versions })
}
const wordsOf = (place: number, words: number) => `${place} `.repeat(words).trimEnd()

test('the last answer stays whole and the first list is still there, however long the conversation', async () => {
  // 300 words of one digit are 599 characters, far above the 240 that a shortened line may have.
  // Finding them all proves that an earlier answer stays whole while there is room.
  expect(await longConversation(2, (place) => [300, 2_000][place] ?? 0)).toContain(wordsOf(0, 300))

  const few = await longConversation(3, () => 2_000)
  expect(few.match(/Proposal 2: Get two surveyed quotes/g)).toHaveLength(3)
  expect(few).toContain(wordsOf(2, 2_000))
  expect(few).toContain('  How: 0 0 0')
  // The earlier lines are cut at 240 characters, and 200 words would need 399. So the start of the
  // first version's details is there, but not this much of it.
  expect(few).not.toContain(wordsOf(0, 200))

  const many = await longConversation(50, () => 2_000)
  // With 49 earlier answers the details have to go, but each one keeps its conclusion, which the
  // `m` flag finds at the start of a line.
  expect(many.match(/^Conclusion: /gm)).toHaveLength(50)
  expect(many).not.toContain('  How: 0 0 0')
  // 24,000 characters for the last answer plus 5 times 4,000 for the earlier ones make 44,000. At
  // four characters a token the earlier ones need about 16,000, and the rest leaves room for marks
  // such as "[shortened]".
  expect(many.length).toBeLessThan(SHOWN_LIMITS.lastMaxChars + 5 * SHOWN_LIMITS.earlierMaxTokens)
})

test('at the tenth follow-up the answer before the last is whole, and the first one not forgotten', async () => {
  const text = await longConversation(10, () => 1_000)
  // Places count from 0, so 8 is the answer before the last. It comes first when the remaining
  // room is given out, and its 1,999 characters in one line show that it was not shortened.
  expect(text).toContain(wordsOf(8, 1_000))
  // Asks for a word further on in the conclusion, so a line cut off right after its label would
  // not count.
  expect(text.match(/^Conclusion: .*radiators/gm)).toHaveLength(10)
})

test('the requests of a later version carry it where an answer is written, checked or reviewed', async () => {
  const run = new QuestionRun({ tier: 'deep', staging })
  await run.engine.run()
  // Nothing has been read before the first answer, so no request of the first version may carry
  // the field at all.
  expect(run.script.calls.filter(({ shownToUser }) => shownToUser !== undefined)).toEqual([])
  run.engine.interject('Write out proposal 2.')
  await run.engine.run()
  // Collects the phases of the second version whose calls do or do not carry the proposals. A call
  // without `shownToUser` counts as not carrying them. A phase with calls of both kinds would be
  // in both sets and break one of the exact comparisons below.
  const phasesWhere = (carries: boolean) =>
    new Set(
      run.script.calls
        .filter(({ questionVersion }) => questionVersion === 2)
        .filter(
          ({ shownToUser = [] }) => shownToUser.some((line) => /^Proposal 2: Get two/.test(line)) === carries,
        )
        .map(({ phase }) => phase),
    )
  expect(phasesWhere(true)).toEqual(new Set(['respond', 'cross_check', 'organize', 'incremental_review']))
  expect(phasesWhere(false)).toEqual(new Set(['evidence']))
  // Goes through the calls of both versions. One without a date is listed too, since the negation
  // of undefined is true, and comparing the list with an empty one prints the calls that failed.
  expect(run.script.calls.filter(({ today }) => !today?.endsWith('October 2096'))).toEqual([])
})
