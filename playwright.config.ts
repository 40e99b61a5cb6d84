import { defineConfig } from '@playwright/test'
import { launchOptions } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  testIgnore: 'engines/**',
  globalSetup: './tests/built.ts',
  fullyParallel: true,
  // Runs as many tests at once as there are cores. Each needs only two thirds of a core, because it
  // waits the rest of its time.
  workers: '100%',
  forbidOnly: Boolean(process.env.CI),
  timeout: 240_000,
  expect: { timeout: 30_000 },
  outputDir: 'test-results',
  use: {
    // A page of one test must not be served from the cache of another.
    serviceWorkers: 'block',
    contextOptions: { reducedMotion: 'reduce' },
    screenshot: 'only-on-failure',
    launchOptions: launchOptions(),
  },
})
