import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

export default defineConfig({
  testDir: 'tests',
  globalSetup: './tests/built.ts',
  fullyParallel: true,
  // A test keeps about two thirds of a core busy: the rest of its time it waits.
  workers: '100%',
  forbidOnly: Boolean(process.env.CI),
  // Where nobody looks on, a machine that stalls is no fault of the client. The summary tells of it.
  retries: process.env.CI ? 1 : 0,
  timeout: 240_000,
  expect: { timeout: 30_000 },
  outputDir: 'test-results',
  use: {
    // A page of one test must not be served from the cache of another.
    serviceWorkers: 'block',
    contextOptions: { reducedMotion: 'reduce' },
    screenshot: 'only-on-failure',
    launchOptions: {
      executablePath: findChromium(),
      args: ['--use-fake-device-for-media-stream', '--use-fake-ui-for-media-stream'],
    },
  },
})
