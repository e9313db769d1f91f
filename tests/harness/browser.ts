import { mkdtempSync, readdirSync, readFileSync, rmSync } from 'node:fs'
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
    /** As when the computer loses its power: nothing that waited in memory reaches the disk. */
    async kill() {
      const gone = running && new Promise((resolve) => running?.once('close', resolve))
      for (const id of readdirSync('/proc').filter((name) => /^\d+$/.test(name))) {
        const words = wordsOf(id)
        if (
          words.includes(`--user-data-dir=${profile}`) &&
          !words.some((word) => word.startsWith('--type='))
        ) {
          process.kill(Number(id), 'SIGKILL')
        }
      }
      await gone
      running = undefined
    },
    async remove() {
      await running?.close()
      rmSync(profile, { recursive: true, force: true })
    },
  }
}

/** The command line of a process; nothing of one that has ended. */
function wordsOf(id: string): string[] {
  try {
    return readFileSync(`/proc/${id}/cmdline`, 'utf8').split('\0')
  } catch {
    return []
  }
}
