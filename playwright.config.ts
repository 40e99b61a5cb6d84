import { defineConfig } from '@playwright/test'
import { launchOptions } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  testIgnore: 'engines/**',
  globalSetup: './tests/built.ts',
  fullyParallel: true,
  // A test keeps about two thirds of a core busy: the rest of its time it waits.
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
