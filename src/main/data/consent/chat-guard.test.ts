/*
 * Checks which vendors the guard asks about for each guarded call, and that a refused call never
 * reaches the service. A fake service and a fake consent are rebuilt before each test. The guard's
 * questions collect in `asked`, the calls that got through in `chat.started`, and `consented`
 * decides whether the fake consent reports the vendors as missing.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { ChatService } from '../../../core/chat/service/chat-operations'
import { isSeatVendor, type SeatVendor } from '../../../shared/seats/seat-providers'
import { guardChatService } from './chat-guard'

const seat = (vendor: SeatVendor) => ({ vendor, access: 'api', engine: 'direct', model: 'm' }) as const
const pair = (a: SeatVendor, b: SeatVendor) => ({ A: { provider: seat(a) }, B: { provider: seat(b) } })

/**
 * Both seats of "single" name deepseek, yet a call on it is expected to ask for that vendor once,
 * since only seat A counts there.
 */
const questions = new Map<string, object>([
  ['pair', { tier: 'deep', seats: pair('anthropic', 'moonshot') }],
  ['single', { tier: 'single', seats: pair('deepseek', 'deepseek') }],
])

/** A service with private state, as the real one is. */
class Chat {
  /**
   * A `#` field can be read only on the instance itself, so `run` throws a TypeError when it is
   * called with a wrapper as `this`.
   */
  #answer = 'done'
  readonly indexing = true
  readonly started = vi.fn()
  seats() {
    return {
      quick: { A: seat('anthropic'), B: seat('openai') },
      deep: { A: seat('moonshot'), B: seat('deepseek') },
      single: seat('minimax'),
    }
  }
  get(questionId: string) {
    // Thrown synchronously, so it shows whether the guard turns an error of its own lookup into a
    // rejection.
    if (questionId === 'bad') throw new Error('CHAT_QUESTION_ID_INVALID: not a question id')
    return questions.get(questionId) ?? null
  }
  run(...args: unknown[]) {
    this.started(...args)
    return this.#answer
  }
  ask = async (...args: unknown[]) => this.run(...args)
  interject = this.ask
  switchSeat = this.ask
  continueCheck(questionId: string) {
    return this.run(questionId)
  }
  stop(questionId: string) {
    return this.run(questionId)
  }
}

let chat: Chat
let asked: readonly string[][]
let consented: boolean
let guarded: ChatService

beforeEach(() => {
  chat = new Chat()
  asked = []
  consented = false
  guarded = guardChatService(chat as unknown as ChatService, {
    // Records each question before answering it, so refused and allowed calls both leave an entry.
    registerMissing: (providers) => {
      asked = [...asked, [...providers]]
      return consented ? [] : providers.filter(isSeatVendor)
    },
  })
})

const ask = (tier: 'quick' | 'deep' | 'single') => () => guarded.ask({ text: 'Why?', tier })

test.each([
  ['a quick question', ask('quick'), ['anthropic', 'openai']],
  ['a deep question', ask('deep'), ['moonshot', 'deepseek']],
  ['a question to one model', ask('single'), ['minimax']],
  ['a follow-up to two', () => guarded.interject('pair', 'And?', 'soft', []), ['anthropic', 'moonshot']],
  ['a follow-up to one', () => guarded.interject('single', 'And?', 'soft', []), ['deepseek']],
  ['a new seat A', () => guarded.switchSeat('pair', 'A', seat('openai')), ['openai', 'moonshot']],
  ['a new seat B', () => guarded.switchSeat('pair', 'B', seat('openai')), ['openai', 'anthropic']],
  ['a new single seat', () => guarded.switchSeat('single', 'A', seat('openai')), ['openai']],
])('%s needs the consent to each of its vendors', async (_what, call, vendors) => {
  // The refusal is in the promise, not thrown at the caller.
  const refused = call()
  await expect(refused).rejects.toThrow(/^CONSENT_REQUIRED$/)
  expect(chat.started).not.toHaveBeenCalled()
  consented = true
  await expect(call()).resolves.toBe('done')
  // One entry from the refused call and one from the allowed call. For a new seat the incoming
  // vendor stands first, then the one that stays: openai in seat B of "pair" gives openai and
  // anthropic, and moonshot, which leaves, is not asked about.
  expect(asked).toEqual([vendors, vendors])
})

test('a check is refused at once', () => {
  expect(() => guarded.continueCheck('pair')).toThrow(/^CONSENT_REQUIRED$/)
  expect(chat.started).not.toHaveBeenCalled()
  consented = true
  expect(guarded.continueCheck('single')).toBe('done')
  expect(asked).toEqual([['anthropic', 'moonshot'], ['deepseek']])
})

test('a question that does not exist is for the service to answer', async () => {
  // `get` answers null for "gone", so the list of vendors is empty and nothing is missing,
  // although `consented` is still false.
  await expect(guarded.interject('gone', 'And?', 'soft', [])).resolves.toBe('done')
  expect(chat.started).toHaveBeenCalledWith('gone', 'And?', 'soft', [])
  expect(guarded.continueCheck('gone')).toBe('done')
  await expect(guarded.interject('bad', 'And?', 'soft', [])).rejects.toThrow('CHAT_QUESTION_ID_INVALID')
})

test('everything else passes', () => {
  // Passes without a question while `consented` is false: stopping sends nothing new to a vendor.
  expect(guarded.stop('pair')).toBe('done')
  expect(Reflect.get(guarded, 'indexing')).toBe(true)
  expect(asked).toEqual([])
})
