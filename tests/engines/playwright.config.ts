import { defineConfig } from '@playwright/test'
import type { EngineOptions } from './test'

/**
 * Runs the most common tasks in Firefox and in WebKit, Safari's engine. All other tests run in
 * Chromium.
 */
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
