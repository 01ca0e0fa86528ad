/** Another device of the user and the export get the reply as it was read, not as its author first wrote it. */
import { expect, test } from 'vitest'
import { assessStored } from '../../src/core/chat/store/restore/assess-stored'
import { localRestorePolicy } from '../../src/core/chat/store/restore/restore-policy'
import { projectConversation } from '../../src/main/data/export/conversation'
import { DOUBT_SIGN } from '../../src/shared/markdown/doubt-lines'
import type { QuestionView } from '../../src/shared/question/view'
import { leadingReplies } from '../../src/shared/rules/dispute'
import { MemoryCloud } from '../support/cloud/memory-cloud'
import { startDevice } from '../support/cloud/sync-device'
import { HandClock } from '../support/hand-clock'
import { QuestionRun } from '../support/questions/question-run'
import { scratchFolder } from '../support/scratch-folder'

// Each row gives what the author upholds, the text that B wants in place of "a month", and the
// lead that readers must get. An upheld text replaces the passage. An upheld passage stays, with a
// short text in brackets behind it, or with a whole sentence and its reason in a paragraph of its
// own.
test.each([
  ['text', '4 days', 'The oil keeps for 4 days.'],
  ['passage', '4 days', 'The oil keeps for a month (GPT: 4 days).'],
  [
    'passage',
    'less than a week',
    `The oil keeps for a month.\n\n${DOUBT_SIGN}GPT: The oil keeps for less than a week. It can become poisonous.`,
  ],
] as const)('a change where the author upholds the %s (%s)', async (author, text, reply) => {
  const run = new QuestionRun({ web: 'off', staging: { author: [author] } })
  run.script.rewrite({ slot: 'A', phase: 'initial' }, (written) => ({
    ...written,
    summary: { lead: 'The oil keeps for a month.', points: [] },
  }))
  // The passage has to occur in the lead that seat A is made to write above, or the edit would
  // have nothing to point at.
  run.script.rewrite({ slot: 'B', phase: 'cross_check' }, (written) => ({
    ...written,
    edits: [{ passage: 'a month', text, reason: 'It can become poisonous.' }],
  }))
  await run.engine.run()
  const own = run.view()
  const answer = { tier: 'quick', summary: { lead: reply, points: [] } }

  expect(projectConversation(own, new Map())).toMatchObject({ versions: [{ answer }] })

  const [cloud, clock] = [new MemoryCloud(), new HandClock()]
  const [mac, other] = [0, 1].map(() => startDevice({ userData: scratchFolder(), cloud, clock }))
  if (!mac || !other) return expect.unreachable()
  for (const { host } of [mac, other]) host.setEnabled(true)
  mac.save(own)
  // The order matters: `mac` sends its question first, so that the one cycle of `other` can
  // already pull it.
  for (const { host } of [mac, other]) expect((await host.syncNow()).status).toBe('ok')

  const copy = shown(other.store.read(own.questionId) ?? expect.unreachable())
  expect(copy).toMatchObject({ run: { notResumableReason: 'other_device' }, versions: [{ answer }] })
  // The replies worked out from the synced copy must equal those of the original, version by
  // version.
  expect(copy.versions.map(leadingReplies)).toEqual(own.versions.map(leadingReplies))
})

/**
 * Passes a stored question through the restore step, which is where the `other_device` reason that
 * the test expects comes from.
 */
function shown(stored: QuestionView): QuestionView {
  return assessStored(stored, {
    directory: scratchFolder,
    policy: localRestorePolicy(),
    closed: () => false,
    note: () => {},
  })
}
