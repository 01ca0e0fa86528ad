/*
 * Checks that Vite resolves a production build even while NODE_ENV says development.
 */
import { resolveConfig } from 'vite'
import { expect, it, onTestFinished, vi } from 'vitest'

it('builds for production, whatever the environment says', async () => {
  vi.stubEnv('NODE_ENV', 'development')
  onTestFinished(() => void vi.unstubAllEnvs())
  expect((await resolveConfig({}, 'build')).isProduction).toBe(true)
})
