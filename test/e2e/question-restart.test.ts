/** What is left of questions after the process was killed or quit, a file was damaged, or the user deleted one. */
import { existsSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import Database from 'better-sqlite3'
import { beforeEach, expect, onTestFinished, test } from 'vitest'
import { CHAT_INDEX_FILE } from '../../src/main/data/index/index-files'
import { askingApplication } from '../support/app/asking'
import { textOf } from '../support/app/looks'
import { storyIn } from '../support/scripted/story'

const { application, sites, script, start, questionFile, onDisk, askUntilMidCheck } =
  await askingApplication()
// Resetting also lifts holds and rewrites and empties the list of calls, so a test sees its own
// calls only.
beforeEach(() => script.reset({ pages: true }))

/** A run that ends with its test at the latest, so that the next can have the profile. */
async function started() {
  const run = await start()
  // Some tests have ended their run by then, so quit() is called on a run that is already over and
  // has to put up with that.
  onTestFinished(async () => void (await run.quit()))
  return run
}

test.each(['kill', 'quit'] as const)(
  'after a %s in a cross-check only what is missing is asked',
  async (end) => {
    const first = await started()
    const questionId = await askUntilMidCheck(first)
    await first[end]()
    await application.browserGone()
    // A killed process cannot write any more, so its file still says running. A process that quits
    // has the time to note the interruption.
    expect(onDisk(questionId).run.status).toBe(end === 'kill' ? 'running' : 'interrupted')

    script.reset()
    const run = await started()
    // The new start corrects the status on disk, also for the question that the kill had left as
    // running.
    expect(onDisk(questionId).run.status).toBe('interrupted')
    expect(await run.invoke('chat.list', {})).toContainEqual(
      expect.objectContaining({ questionId, status: 'interrupted' }),
    )
    const shown = await run.invoke('chat.get', { questionId })
    expect(shown).toMatchObject({
      run: { status: 'interrupted', resumable: true },
      failure: { reason: 'app_restarted' },
    })
    const cut = shown?.timing.phases.find(({ slot, phase }) => slot === 'A' && phase === 'cross_check')
    // Seat A's cross-check was under way at the end. It still counts, with the most that it could
    // have cost.
    expect(cut?.usage).toMatchObject([{ bound: true }])
    // Starting again asks no vendor anything; that waits until the user continues.
    expect(script.calls).toEqual([])

    // Both this number and the count of fetches are taken before the question goes on, since they
    // are what the rest is compared with.
    const { eventSeq, sources } = onDisk(questionId)
    expect(sources.map(({ record }) => record.status)).toEqual(storyIn('en').pages.map(() => 'fetched'))
    const fetches = sites.requests.length
    expect(await run.invoke('chat.continueCheck', { questionId })).toEqual({ started: true })
    expect((await run.finished(questionId)).run.status).toBe('committed')
    const askedAgain = script.calls.filter(({ phase }) => phase === 'initial' || phase === 'cross_check')
    // The lists must have the same length, so this also says that seat B's cross-check and both
    // first answers were not asked for again.
    expect(askedAgain).toMatchObject([{ slot: 'A', phase: 'cross_check' }])
    expect(askedAgain[0]?.pages).not.toEqual([])
    // The pages shown to seat A come from what was stored, and no site is visited a second time.
    expect(sites.requests).toHaveLength(fetches)
    // Event numbers go on from the last one on disk, so a listener sees neither a gap nor a number
    // used twice.
    expect((await run.heard(questionId))[0]).toMatchObject({
      channel: 'chat.event',
      payload: { seq: eventSeq + 1 },
    })
    await run.quit()
  },
)

test('after a quit the window tells what to do about a wrong draft, also while the user writes on', async () => {
  const news = 'Give no more today.'
  // The passage must occur in the rewritten first answer, here in "Give 8 ml.". Seat B objects to
  // it in its cross-check, and A's word in source_confirm grants the point, so the draft counts as
  // wrong.
  const edits = [{ passage: '8 ml', text: '4 ml', reason: 'She weighs 8 kg.', news }]
  const word = { number: 1, right: 'text', reason: 'I see.', follows: null, settle: null }
  script.rewrite({ phase: 'initial' }, (reply) => ({ ...reply, summary: { lead: 'Give 8 ml.', points: [] } }))
  script.rewrite({ slot: 'B', phase: 'cross_check' }, (reply) => ({ ...reply, edits }))
  script.rewrite({ slot: 'A', phase: 'source_confirm' }, () => ({ words: [word] }))
  const first = await started()
  const { questionId } = await first.askAndWait()
  await first.quit()

  const run = await started()
  const box = run.page.locator('.draft-faults')
  await textOf(box).toContain(news)
  // The hold keeps the second reply open, so the box can be looked at while the user's new message
  // is still unanswered.
  const answers = script.hold({ phase: 'respond' })
  await run.invoke('chat.interject', { questionId, text: 'And tomorrow?' })
  await answers.reached
  // Once the new message is on the page, the window has taken in the change, and only then does it
  // mean something that the box is still there.
  await run.page.getByText('And tomorrow?').waitFor()
  await textOf(box).toContain(news)
  answers.open()
  await run.finished(questionId)
})

test('a damaged file is left as it is, is shown read-only, and disturbs no other question', async () => {
  const first = await started()
  const [damaged, cutShort, sound] = await Promise.all([
    first.askAndWait(),
    first.askAndWait(),
    first.askAndWait(),
  ])
  // The application must be gone before its files are altered, or it could write over the damage.
  await first.quit()
  const saved = onDisk(damaged.questionId)
  // Two degrees of damage: the first file is still valid JSON, but its timing has the wrong type
  // and its status claims to be running. The second breaks off after 500 characters and cannot be
  // parsed at all.
  const damage = new Map([
    [
      damaged.questionId,
      JSON.stringify({ ...saved, timing: 'lost', run: { ...saved.run, status: 'running' } }),
    ],
    [cutShort.questionId, JSON.stringify(saved).slice(0, 500)],
  ])
  for (const [questionId, text] of damage) writeFileSync(questionFile(questionId), text)

  const run = await started()
  const { questionId } = damaged
  const shown = await run.invoke('chat.get', { questionId })
  // Enough of the first file can be read to show the question and its answers, but nothing can be
  // continued or offered.
  expect(shown).toMatchObject({
    run: { status: 'interrupted', resumable: false, notResumableReason: 'state_unreadable', offers: [] },
    degraded: { question: storyIn('en').question },
  })
  expect(shown?.degraded?.answer).not.toEqual([])
  await expect(run.invoke('chat.interject', { questionId, text: 'And?' })).rejects.toThrow(
    'CHAT_QUESTION_NOT_RESUMABLE',
  )
  // Of the file that breaks off nothing can be shown, so the question is simply not there; the
  // request does not fail.
  expect(await run.invoke('chat.get', { questionId: cutShort.questionId })).toBeNull()

  await run.invoke('chat.interject', { questionId: sound.questionId, text: 'And with a dog?' })
  expect((await run.finished(sound.questionId)).run).toMatchObject({
    status: 'committed',
    questionVersion: 2,
  })
  // The list is complete only when indexing is over. Asked earlier, a question without a row could
  // just be one that has not had its turn.
  await expect.poll(async () => (await run.invoke('chat.listPage', { limit: 50 })).indexing).toBe(false)
  const listed = new Map((await run.invoke('chat.list', {})).map((item) => [item.questionId, item.status]))
  expect([damaged, cutShort, sound].map((each) => listed.get(each.questionId))).toEqual([
    'interrupted',
    undefined,
    'committed',
  ])
  // The files are compared after the end, so that anything written on the way out would show as
  // well.
  await run.quit()
  for (const [id, text] of damage) expect(readFileSync(questionFile(id), 'utf8')).toBe(text)
})

test('a question that is deleted while it runs leaves no file and no row', async () => {
  const run = await started()
  const kept = await run.askAndWait()
  // The hold makes sure that a call is still out when the question is deleted.
  const gate = script.hold({ phase: 'cross_check' })
  const questionId = await run.ask()
  await gate.reached
  expect(await run.invoke('chat.delete', { questionId })).toEqual({ deleted: true })
  // The reply arrives only now, when its question is gone. It must not bring back the folder or
  // the row.
  gate.open()
  expect(await run.invoke('chat.get', { questionId })).toBeNull()
  await run.quit()

  const places = (id: string) =>
    ['chat', 'chat-seats'].filter((root) => existsSync(join(application.profile, root, id)))
  // The question that was kept shows that both folders are looked for in the right place;
  // otherwise the empty result below would prove nothing.
  expect(places(kept.questionId)).toEqual(['chat', 'chat-seats'])
  expect(places(questionId)).toEqual([])
  // With fileMustExist a wrong path fails here and does not create an empty database. The
  // application has quit before, so the index is in its final state.
  const index = new Database(join(application.profile, CHAT_INDEX_FILE), { fileMustExist: true })
  const rows = index.prepare('SELECT question_id FROM chat_question_index').pluck().all()
  index.close()
  expect(rows).toContain(kept.questionId)
  expect(rows).not.toContain(questionId)
})
