/*
 * Checks how readDisplay derives headless mode, debug port and notice, with the platform fixed to
 * linux because darwin counts as having a display without any variable.
 */
import { expect, test } from 'vitest'
import { readDisplay } from './display'

/**
 * Used for both kinds of build: a packaged one ignores the two test variables, so DISPLAY alone
 * decides.
 */
const TEST_RUN = { DISPLAY: ':0', KESTRANE_E2E_HEADLESS: '1', KESTRANE_E2E_DEBUG_PORT: '9333' }

test.each([
  ['a display', { DISPLAY: ':0' }, false, { headless: false, debugPort: null }],
  ['a test run', TEST_RUN, false, { headless: true, debugPort: 9333 }],
  ['a test run of a packaged build', TEST_RUN, true, { headless: false, debugPort: null }],
  [
    'a port that is none',
    { DISPLAY: ':0', KESTRANE_E2E_DEBUG_PORT: '1 --x' },
    false,
    { headless: false, debugPort: null },
  ],
  [
    'no display',
    {},
    true,
    {
      headless: true,
      debugPort: null,
      notice: 'No display found: running without a window. Press Ctrl+C to stop.',
    },
  ],
])('%s', (_, env, isPackaged, display) => {
  expect(readDisplay({ env, isPackaged }, 'linux')).toEqual(display)
})
