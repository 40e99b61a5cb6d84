import { defineConfig } from '@playwright/test'
import type { EngineOptions } from './test'

/** What people do most, in Firefox and in Safari's engine. The other tests run in Chromium. */
export default defineConfig<object, EngineOptions>({
  globalSetup: '../built.ts',
  fullyParallel: true,
  workers: '50%',
  retries: 1,
  forbidOnly: Boolean(process.env.CI),
  timeout: 240_000,
  expect: { timeout: 30_000 },
  outputDir: '../../test-results/engines',
  projects: [
    { name: 'Firefox', use: { engine: 'firefox' } },
    { name: 'WebKit', use: { engine: 'webkit' } },
  ],
})
