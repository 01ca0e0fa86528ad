import { defineConfig } from 'vitest/config'

export default defineConfig({
  test: {
    projects: [
      {
        test: {
          name: 'unit',
          include: ['src/**/*.test.ts', 'test/{integration,support}/**/*.test.ts'],
          environment: 'node',
          globalSetup: ['test/support/materials/build-reader.ts'],
          // Some tests start processes, which takes its time on a busy machine.
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'components',
          include: ['src/renderer/**/*.test.tsx'],
          environment: 'happy-dom',
          testTimeout: 20_000,
        },
      },
      {
        test: {
          name: 'e2e',
          include: ['test/e2e/**/*.test.ts'],
          environment: 'node',
          testTimeout: 60_000,
          hookTimeout: 60_000,
          expect: { poll: { timeout: 20_000 } },
          // Each file drives a whole application with a browser of its own.
          maxWorkers: 4,
        },
      },
    ],
  },
})
