import { defineConfig } from 'vitest/config'
import { PATIENCE_MS } from './test/support/patience.ts'

/**
 * A test outlasts its waits, so that a failure says what did not come. One of thousands may once be disturbed by what
 * else the machine does, so a test counts as failed when it fails twice; `npm test` names those that needed it.
 */
const patient = (waits: number) => ({
  retry: 1,
  testTimeout: waits * PATIENCE_MS,
  hookTimeout: waits * PATIENCE_MS,
  expect: { poll: { timeout: PATIENCE_MS } },
})

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'test/{integration,support}/**/*.test.ts'],
          environment: 'node',
          globalSetup: ['test/support/materials/build-reader.ts'],
          ...patient(2),
        },
      },
      {
        test: {
          name: 'components',
          include: ['src/renderer/**/*.test.tsx'],
          environment: 'happy-dom',
          ...patient(2),
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['test/e2e/**/*.test.ts'],
          environment: 'node',
          ...patient(5),
          // Each file drives a whole application with a browser of its own.
          maxWorkers: 4,
        },
      },
    ],
  },
})
