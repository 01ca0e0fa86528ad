/*
 * Puts a fake bridge on the global object, whose set of hearers shows how many subscriptions
 * `onPush` holds.
 */
import { afterEach, expect, test } from 'vitest'
import { BRIDGE_NAME } from '../../shared/product'
import { onPush } from './bridge'

afterEach(() => Reflect.deleteProperty(globalThis, BRIDGE_NAME))

test('the listeners of a channel share one subscription, which ends with the last of them', () => {
  const subscribed = new Set<(payload: unknown) => void>()
  Reflect.set(globalThis, BRIDGE_NAME, {
    on(_channel: string, hear: (payload: unknown) => void) {
      subscribed.add(hear)
      return () => subscribed.delete(hear)
    },
  })
  const heard: string[] = []
  const listen = (name: string) => onPush('chat.updated', ({ questionId }) => heard.push(name + questionId))
  const push = (questionId: string) => {
    for (const hear of subscribed) hear({ questionId, view: null })
  }

  const [stopA, stopB] = [listen('a'), listen('b')]
  expect(subscribed.size).toBe(1)
  push('1')
  stopA()
  // A controller aborts only once, so this repeat leaves the count at 1; counted again, it would
  // end b's subscription before '2'.
  stopA()
  push('2')
  stopB()
  expect(subscribed.size).toBe(0)
  // The ended subscription was dropped from the map, so c opens a new one.
  listen('c')
  push('3')
  expect(heard).toEqual(['a1', 'b1', 'b2', 'c3'])
})
