/*
 * Runs a whole window against two in-memory streams in place of a browser. Notices are written
 * into `reading` as JSON ended by a zero character, and the spy `decide` shows how far a request
 * got.
 */
import { mkdtempSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { expect, test, vi } from 'vitest'
import { eventually } from '../../../../test/support/eventually'
import { connect } from '../browser/protocol'
import { createWindow } from './window'

test('a request whose page is gone by the time it is looked at harms nobody', async () => {
  const bridgeScript = join(mkdtempSync(join(tmpdir(), 'window-')), 'bridge.js')
  writeFileSync(bridgeScript, '')
  const reading = new PassThrough()
  const { browser, page } = connect(new PassThrough(), reading)
  const decide = vi.fn(() => 'allow' as const)
  createWindow(
    1,
    {
      width: 1,
      height: 1,
      minWidth: 1,
      minHeight: 1,
      titleBar: 'default',
      backgroundThrottling: false,
      bridgeScript,
    },
    {
      page: Promise.resolve({ browser, page: page('P'), targetId: 'P' }),
      ended: new Promise(() => {}),
      close: () => {},
    },
    {
      title: '',
      answer: async () => ({ kind: 'reply', value: null }),
      storage: { filterRequests: () => {}, clear: async () => {} },
      decide,
      chooseMenuItem: () => {},
      rendererGone: () => {},
      passOn: () => {},
      warn: () => {},
      closed: () => {},
    },
  )
  // The window subscribes only after its `page` promise has settled; a notice written before that
  // would find no listener.
  await new Promise(setImmediate)

  const params = {
    requestId: 'R',
    request: { url: 'data:text/html,a' },
    frameId: 'F',
    resourceType: 'Document',
  }
  reading.write(`${JSON.stringify({ method: 'Fetch.requestPaused', params })}\0`)
  // The tree knows only 'P', so 'F' makes the window ask for the frame tree. No answer comes
  // before the line ends, and the lookup has to yield null.
  reading.end()
  // A null frame is not the main one, hence 'subFrame', and `pageId` is left out.
  const asked = { url: 'data:text/html,a', resourceType: 'subFrame', frame: null }
  await eventually(() => expect(decide.mock.calls).toEqual([[asked]]))
})
