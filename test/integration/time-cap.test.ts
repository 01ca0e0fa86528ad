/** A question whose window ran out while real seats were answering, over the chat service and stand-in vendors. */
import { afterAll, expect, test } from 'vitest'
import { chatSeatFactoryFor } from '../../src/core/seats/seat-factory'
import { createDirectApiFetch } from '../../src/core/seats/transport/vendor-network'
import { eventually } from '../support/eventually'
import { library } from '../support/questions/chat-service'
import { startVendors } from '../support/servers/vendors'

const vendors = await startVendors()
afterAll(() => vendors.close())

test.each(['quick', 'deep'] as const)(
  'a %s question that reached its time cap goes on to its answer',
  async (tier) => {
    const shelf = library()
    // Ties the scripted answers to the same vendors that the fetch below reaches, so the seats go
    // over real requests.
    shelf.script.playAt(vendors)
    const seatFactory = chatSeatFactoryFor(process.env, {
      credentials: { get: () => 'a-key-of-the-user' },
      log: () => {},
      consent: {
        check: () => ({ ok: true }),
        enter: (_provider, signal = new AbortController().signal) => ({
          ok: true,
          lease: { signal, revoked: false, release: () => {} },
        }),
      },
      fetch: createDirectApiFetch(vendors),
    })
    const { chat, ask, finished } = shelf.open({ seatFactory, hardCapMs: 2_000 })
    // Holds back the first phase, so that the cap of 2,000 ms runs out before there is an answer.
    shelf.script.hold({ phase: 'initial' })
    const questionId = await ask({ tier })
    const cut = await finished(questionId)
    expect(cut).toMatchObject({
      run: { offers: ['view_current', 'continue_check'] },
      versions: [{ stoppedBy: 'boundary' }],
    })

    // Must come before the check is continued, or the new window would run into the same hold.
    shelf.script.reset()
    // On a busy machine the next window may be too short as well.
    await eventually(async () => {
      // Repeated until the run is committed: each try opens another window, and one that runs out
      // merely leads to the next try.
      await chat.continueCheck(questionId)
      expect(chat.get(questionId)?.run.status).toBe('committed')
    })
  },
)
