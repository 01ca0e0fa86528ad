/** From a stored key to a new model in the window: nothing reaches a vendor before the user's consent. */
import { afterAll, expect, test } from 'vitest'
import type { WindowBridge } from '../../src/shared/ipc/window-bridge'
import { applicationUnderTest, listenFor } from '../support/app/application'
import { startVendors } from '../support/servers/vendors'

declare const kestrane: WindowBridge

const KEY = 'sk-test-0123456789-abcdefghij'

const application = applicationUnderTest()
const vendors = await startVendors()
afterAll(() => vendors.close())

test('a vendor hears of the key with consent only, and its new model is shown', async () => {
  vendors.on('openai', () => ({ status: 200, body: { data: [{ id: 'gpt-9' }] } }))
  const env = { KESTRANE_E2E_VENDOR_ORIGIN: vendors.origin }

  const first = await application.start(env)
  await first.page.evaluate((value) => kestrane.invoke('credentials.set', { provider: 'openai', value }), KEY)
  expect(await application.logged('consent')).toMatchObject({ event: 'consent.deny', provider: 'openai' })
  await first.quit()

  const { page } = await application.start(env)
  const updated = await listenFor(page, 'modelCatalog.updated')
  await page.evaluate(async () => {
    const { copyVersion, providers } = await kestrane.invoke('consent.status', {})
    const epoch = providers.find(({ provider }) => provider === 'openai')?.epoch ?? -1
    await kestrane.invoke('consent.accept', { provider: 'openai', copyVersion, epoch })
  })
  // Nobody has to ask for it.
  const view = await updated()
  expect(view).toMatchObject({
    checking: false,
    diffs: [{ key: 'openai:api', added: ['gpt-9'], removed: [] }],
  })
  expect(await page.evaluate(() => kestrane.invoke('modelCatalog.check', {}))).toEqual(view)
  // One request in all: none was sent while the consent was missing.
  expect(vendors.requests.map(({ path, headers }) => [path, headers.authorization])).toEqual([
    ['/v1/models', `Bearer ${KEY}`],
  ])
})
