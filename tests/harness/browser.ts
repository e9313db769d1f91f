import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { type BrowserContext, chromium, test } from '@playwright/test'

/** The browser on a cashier's computer: what it has learned is there again after a restart, and after a crash. */
export function installedBrowser() {
  const profile = mkdtempSync(join(tmpdir(), 'vantu-profile-'))
  const { launchOptions, locale, timezoneId, viewport } = test.info().project.use
  let running: BrowserContext | undefined
  return {
    async start(): Promise<BrowserContext> {
      await running?.close()
      running = await chromium.launchPersistentContext(profile, {
        ...launchOptions,
        locale,
        timezoneId,
        viewport,
      })
      return running
    },
    async remove() {
      await running?.close()
      rmSync(profile, { recursive: true, force: true })
    },
  }
}
