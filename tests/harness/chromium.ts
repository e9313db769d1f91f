import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const places = [
  ...(process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) =>
      ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'].map((name) =>
        join(folder, name),
      ),
    ),
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
]

export const findChromium = (): string | undefined => process.env.CHROMIUM || places.find(existsSync)

/** Answers what a person has to do, or nothing when the browser is there. */
export function installChromium(): string | undefined {
  if (findChromium()) return undefined
  const apt = (...args: string[]) =>
    spawnSync('apt-get', args, {
      stdio: 'ignore',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  if (process.getuid?.() === 0 && apt('update').status === 0) {
    apt('install', '--yes', '--no-install-recommends', 'chromium')
  }
  if (findChromium()) return undefined
  return 'The journeys need a browser: install Chromium or Chrome (on Debian: sudo apt install chromium), or name its program in CHROMIUM.'
}
