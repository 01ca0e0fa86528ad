/*
 * Takes the store through failed requests and pushes in one test, since its snapshot and flags
 * live in the module and each step builds on the last.
 */
import { expect, test, vi } from 'vitest'
import { bridgeUnderTest } from '../../../../test/support/window/page-bridge'
import { catalogView } from '../../../../test/support/window/window-answers'
import {
  ensureModelCatalogLoaded,
  followCatalogLists,
  modelCatalogSnapshot,
  setModelCatalogSnapshot,
} from './catalog-store'

const main = bridgeUnderTest()

test('the catalogue is asked for until one has come, and its followers hear only of changed lists', async () => {
  const requests = main.hold('modelCatalog.state')
  const reload = vi.fn()
  followCatalogLists(reload)
  ensureModelCatalogLoaded()
  expect(main.sent('modelCatalog.state')).toHaveLength(1)

  await requests.fail()
  ensureModelCatalogLoaded()
  await main.push('modelCatalog.updated', catalogView(['a']))
  // The push has already filled the snapshot, so this failure leaves `loading` true and the next
  // call sends no third request.
  await requests.fail()
  ensureModelCatalogLoaded()
  expect(main.sent('modelCatalog.state')).toHaveLength(2)
  expect(reload).toHaveBeenCalledTimes(1)

  const withNewTag = catalogView(['a'], ['a'])
  await main.push('modelCatalog.updated', withNewTag)
  // Without an array in `clis` the value is refused, so the list with 'b' neither replaces the
  // snapshot nor calls `reload`.
  setModelCatalogSnapshot({ ...catalogView(['b']), clis: undefined })
  expect(modelCatalogSnapshot()).toBe(withNewTag)
  expect(reload).toHaveBeenCalledTimes(1)

  await main.push('modelCatalog.updated', catalogView(['a', 'b']))
  expect(reload).toHaveBeenCalledTimes(2)
})
