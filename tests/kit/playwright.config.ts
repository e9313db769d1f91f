import { createHash } from 'node:crypto'
import { defineConfig } from '@playwright/test'
import { findChromium } from '../harness/chromium.ts'

// Copies of the project on one machine must not test each other's page.
const port =
  5200 +
  (parseInt(
    createHash('sha1')
      .update(import.meta.dirname)
      .digest('hex')
      .slice(0, 6),
    16,
  ) %
    4000)
const address = `http://127.0.0.1:${port}`

/** The kit page alone, without a server: `playwright test -c tests/kit`. */
export default defineConfig({
  testDir: '.',
  outputDir: '../../test-results',
  workers: 2,
  // A busy machine is slower, not wrong.
  timeout: 120_000,
  webServer: {
    command: `${process.execPath} node_modules/vite/bin/vite.js -c tests/kit/vite.config.ts --port ${port}`,
    cwd: '../..',
    env: { NODE_ENV: 'production' }, // React's checks for developers would slow down what is measured.
    url: `${address}/tests/kit/lists.html`,
    reuseExistingServer: true,
  },
  use: {
    baseURL: `${address}/tests/kit/`,
    viewport: { width: 1280, height: 800 },
    locale: 'ar-SA',
    timezoneId: 'Asia/Riyadh',
    launchOptions: { executablePath: findChromium() },
  },
})
