/** What a deep question counts for the replies that were cut, against what its vendor bills for them. */
import { readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterAll, expect, test } from 'vitest'
import { costUsd, listedPrice } from '../../src/core/pricing/listed-price'
import { seatMeteringOf } from '../../src/core/pricing/seat-metering'
import { DEFAULT_SPEND_LINE_USD } from '../../src/core/pricing/spend-line'
import { DEFAULT_CHAT_SEATS } from '../../src/shared/seats/chat-seats'
import { eventually } from '../support/eventually'
import { library, seatsAt } from '../support/questions/chat-service'
import { scratchFolder } from '../support/scratch-folder'
import { startVendors } from '../support/servers/vendors'

/**
 * A deep question is cut one or more times and then led to its end, with token counts that the
 * script dictates. From the recorded replies of seat A the test works out a bill and compares it
 * with what the metering counts. The count must lie above the bill, so no spending is hidden, and
 * below the spend line, so cuts alone do not use it up.
 */
const vendors = await startVendors()
afterAll(() => vendors.close())

const SENTENCE = 'The committee met again in the spring and went through the figures for 14 heat pumps. '
/**
 * Limited to one call, so that every cut catches the next first answer and leaves later ones
 * alone.
 */
const FIRST_ANSWER = { slot: 'A', phase: 'initial', times: 1 } as const
const OUTPUT = 3_000

/**
 * A kill loses what was not on disk, a stop ends the run in order, and a reset breaks the
 * connection while the run goes on.
 */
type Cut = 'kill' | 'stop' | 'reset'

/** Each cut comes after 20 seconds, in the middle of seat A's first answer. Then the question goes on to its end. */
async function costsOf(cuts: readonly Cut[], fileCharacters: number) {
  const shelf = library()
  const { script, clock } = shelf
  // Four characters count as one token: 60,000 characters give 8,000 + 15,000 = 23,000.
  const input = 8_000 + fileCharacters / 4
  script.reset({ usage: { input, output: OUTPUT } })
  script.playAt(vendors)
  const open = () => shelf.open({ seatFactory: seatsAt(vendors, clock) })
  const path = join(scratchFolder(), 'report.txt')
  // The repeat count is cut to a whole number: 60,000 / 86 gives 697 sentences, or 59,942
  // characters.
  writeFileSync(path, SENTENCE.repeat(fileCharacters / SENTENCE.length))

  let run = open()
  /** A run that has just ended still makes its last write. */
  const continued = (id: string) =>
    eventually(async () => expect(await run.chat.continueCheck(id)).toEqual({ started: true }))
  let questionId: string | null = null
  // Asks the question the first time and continues it afterwards, on whichever service is open by
  // then.
  const goOn = async () => {
    if (questionId === null)
      questionId = await run.ask({ tier: 'deep', materials: fileCharacters > 0 ? [{ path }] : [] })
    else await continued(questionId)
    return questionId
  }
  for (const cut of cuts) {
    const gate = script.hold(FIRST_ANSWER)
    if (cut === 'reset') script.cut(FIRST_ANSWER, 'broken')
    const id = await goOn()
    await gate.reached
    // By now the seat has checked the other answer, so that one call of it runs.
    await eventually(() => {
      // Looked up on disk, since a kill leaves nothing else to go on from.
      const [version] = shelf.onDisk(id).versions
      expect([version?.summaryStreams?.A, version?.crossChecks.A]).not.toContain(undefined)
    })
    clock.advance(20_000)
    if (cut === 'kill') {
      // Read before the service is disposed of and put back afterwards, so that nothing written
      // while closing survives the kill.
      const atKill = readFileSync(shelf.fileOf(id))
      await run.chat.dispose(0)
      writeFileSync(shelf.fileOf(id), atKill)
      run = open()
    }
    if (cut === 'stop') {
      await run.chat.stop(id)
      await run.finished(id)
    }
    // Lets the held reply go on; after a reset this is the moment at which it breaks.
    gate.open()
  }
  // After a reset the same run is still going and is just awaited. After a kill or a stop it has
  // to be continued first.
  const { run: end, timing } = await run.finished(cuts.at(-1) === 'reset' ? (questionId ?? '') : await goOn())

  const price = listedPrice('anthropic', DEFAULT_CHAT_SEATS.deep.A.model)
  if (price === null) throw new Error('The seat has no price')
  const replies = timing.phases.filter(({ slot }) => slot === 'A').flatMap(({ usage }) => usage)
  // A bound marks a reply that was cut. It was held halfway, so 1,500 of the 3,000 output tokens
  // are billed, with the input in full.
  const billed = replies.reduce((sum, { bound }) => {
    const output = bound ? OUTPUT / 2 : OUTPUT
    return sum + costUsd(price, { input, output, cached: 0, cacheWrite: 0 })
  }, 0)
  return { status: end.status, replies, billed, counted: seatMeteringOf(timing, 1, 'A').pricedUsd }
}

test.each<[cuts: readonly Cut[], fileCharacters: number]>([
  [['kill'], 0],
  [['kill'], 60_000],
  [['stop'], 60_000],
  [['reset'], 60_000],
  [['kill', 'stop', 'reset'], 60_000],
])('%j with a file of %i characters neither hides spending nor uses the line up', async (cuts, file) => {
  const { status, replies, billed, counted } = await costsOf(cuts, file)
  // Each cut leaves exactly one reply with a bound, and no other reply has one.
  expect(replies.filter(({ bound }) => bound)).toHaveLength(cuts.length)
  expect(counted).toBeGreaterThan(billed)
  expect(counted).toBeLessThan(DEFAULT_SPEND_LINE_USD)
  expect(status).toBe('committed')
})
