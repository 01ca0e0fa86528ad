/*
 * Checks the client's three ways to fail: a reply that breaks the schema, an input that is refused
 * before sending, and a bridge that is absent. The first two use a fake send function, the last
 * one the window's real client.
 */
import { expect, test, vi } from 'vitest'
import { consentView } from '../../../test/support/window/window-answers'
import { createConsentClient, windowConsentClient } from './consent-client'

const view = consentView()

test.each([
  ['a missing vendor', { ...view, providers: view.providers.slice(1) }],
  ['a repeated vendor', { ...view, providers: view.providers.map(() => view.providers[0]) }],
  ['a repeat among the pending', { ...view, pending: ['openai', 'openai'] }],
  ['an unknown member', { ...view, other: 1 }],
  [
    'a time without a consent',
    consentView({ providers: [{ provider: 'openai', state: 'needed', epoch: 0, acceptedAtMs: 1 }] }),
  ],
])('a status with %s is refused', async (_, reply) => {
  const client = createConsentClient(vi.fn().mockResolvedValue(reply))
  await expect(client.status()).rejects.toMatchObject({ kind: 'bad_reply' })
})

test('an unfit acceptance never leaves the window', async () => {
  const send = vi.fn()
  // The epoch 0.5 is what makes this input unfit, as epochs are whole numbers.
  await expect(createConsentClient(send).accept('openai', '3', 0.5)).rejects.toMatchObject({
    kind: 'invalid_input',
  })
  expect(send).not.toHaveBeenCalled()
})

test('a page without a bridge fails by name', async () => {
  // The message joins the kind and the code.
  await expect(windowConsentClient.revoke('openai')).rejects.toThrow('failed: NO_BRIDGE')
})
