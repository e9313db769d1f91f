import { defineConfig, devices } from '@playwright/test'
import { findHeadlessShell } from '#tests/harness/chromium.ts'

export default defineConfig({
  testDir: 'tests/journeys',
  globalSetup: ['./tests/harness/page.ts', './tests/harness/run.ts'],
  fullyParallel: true,
  forbidOnly: !!process.env.CI,
  retries: 1,
  // A busy machine is slower, not wrong.
  timeout: 120_000,
  expect: { timeout: 10_000 },
  use: {
    locale: 'ar-SA',
    timezoneId: 'Asia/Riyadh',
    // Recording one costs every test half its time again.
    trace: 'on-first-retry',
    screenshot: 'only-on-failure',
    // Without a graphics card its stand-in in software costs more than the pages themselves.
    launchOptions: { executablePath: findHeadlessShell(), args: ['--disable-gpu'] },
  },
  projects: [
    { name: 'desk', use: { viewport: { width: 1366, height: 768 } }, testIgnore: '**/*.phone.spec.ts' },
    { name: 'phone', use: devices['Pixel 7'], testMatch: '**/*.phone.spec.ts' },
  ],
})
