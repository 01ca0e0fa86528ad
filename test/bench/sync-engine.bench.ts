/** The engine's share of a first sync, up and down: how long it holds the event loop, and how its time grows. */
import { setImmediate as nextTurn } from 'node:timers/promises'
import { HybridClock } from '../../src/shared/stamps'
import { SyncEngine } from '../../src/sync/engine/sync-engine'
import type { CloudPort } from '../../src/sync/protocol/cloud-port'
import type { CloudRecord } from '../../src/sync/protocol/cloud-record'
import { body, conversation, MAC } from '../support/cloud/sync-records'
import { measured } from './measured'
import type { Row } from './rows'

const QUESTIONS = 2000
/**
 * Each question makes two records, so 2,000 questions come down in 4,000 / 200 = 20 full pages.
 */
const PAGE_RECORDS = 200

/** About 30 kB of small members, like a checked answer. */
const SOURCES = Array.from({ length: 250 }, (_, n) => ({
  id: `S${n}`,
  quote: 'Renting costs from 250 a month, and the new orders may not last. 租金每月',
  verified: true,
}))

/**
 * The quarter has 500 questions. If it takes 100 ms and the whole 600 ms, the ratio is 600 / 100 /
 * 4 = 1.5; time that grows with the square of the number would give 4 and miss the limit of 2.
 */
export async function run(): Promise<Row[]> {
  const quarter = await firstSync(QUESTIONS / 4)
  const whole = await firstSync(QUESTIONS)
  return (['up', 'down'] as const).flatMap((way) => [
    { name: `2,000 questions ${way}`, value: whole[way].took, unit: 'ms' },
    { name: `2,000 questions ${way}, event loop held`, value: whole[way].held, unit: 'ms', limit: 50 },
    {
      name: `${way}, time per question at four times the number`,
      value: whole[way].took / quarter[way].took / 4,
      unit: 'times',
      limit: 2,
    },
  ])
}

async function firstSync(questions: number) {
  const changes = Array.from({ length: questions }, (_, n) => ({
    conversations: [conversation(`q${n}`)],
    bodies: [body(`q${n}`, 1, { sources: SOURCES })],
  }))
  const zone: CloudRecord[] = []
  const up = await measured(async () => {
    // Each run of this function starts from an empty cloud. What the last run leaves in it is what
    // the download below reads, so up has to come first.
    zone.length = 0
    const engine = engineOver(zone)
    for (const change of changes) engine.applyLocal(change)
    const { pushed } = await engine.sync()
    if (pushed !== 2 * questions || engine.countTooLarge() > 0) throw new Error('not everything was sent')
  })
  const down = await measured(async () => {
    const engine = engineOver(zone)
    await engine.sync()
    if (engine.state.bodies.size !== questions) throw new Error('not everything arrived')
  })
  return { up, down }
}

/** Over a cloud that costs nothing, so that only the engine is timed. */
function engineOver(zone: CloudRecord[]): SyncEngine {
  // Waiting one turn gives the loop back, as a real request would. With a port that answered at
  // once, the engine's steps would run together into one hold.
  const push = async (records: readonly CloudRecord[]) => void zone.push(...(await nextTurn(records)))
  const port: CloudPort = {
    accountStatus: () => nextTurn({ state: 'available', accountId: 'one' } as const),
    ensureZone: () => nextTurn(),
    // The token is the offset of the next record, in decimal. With 450 records, token 200 yields
    // the records up to 400 and says that more are coming; token 400 yields the last 50, with 450
    // as the new token. A token of null counts as 0.
    pull: (token) => {
      const records = zone.slice(Number(token), Number(token) + PAGE_RECORDS)
      const end = Number(token) + records.length
      return nextTurn({ records, token: String(end), moreComing: end < zone.length, deletedNames: [] })
    },
    push,
    commit: ({ save }) => push(save),
    fetchRecords: (missing) => nextTurn({ records: [], missing }),
  }
  const clock = new HybridClock(MAC)
  return new SyncEngine({ port, clock, nowMs: Date.now, isOwnedLocally: () => true, onApply: async () => {} })
}
