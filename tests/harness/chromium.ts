import { spawnSync } from 'node:child_process'
import { existsSync } from 'node:fs'
import { delimiter, join } from 'node:path'

const folders = (process.env.PATH ?? '').split(delimiter)
const inPath = (...programs: string[]) =>
  folders.flatMap((folder) => programs.map((program) => join(folder, program)))

export const findChromium = (): string | undefined =>
  process.env.CHROMIUM ||
  [
    ...inPath('chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable'),
    '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
    '/Applications/Chromium.app/Contents/MacOS/Chromium',
  ].find(existsSync)

/** It has neither windows nor cameras, and what needs neither runs a third faster in it. */
export const findHeadlessShell = (): string | undefined =>
  process.env.CHROMIUM || inPath('chromium-headless-shell').find(existsSync) || findChromium()

/** Answers what a person has to do, or nothing when the browser is there. */
export function installChromium(): string | undefined {
  if (findChromium()) return undefined
  const apt = (...args: string[]) =>
    spawnSync('apt-get', args, {
      stdio: 'ignore',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    })
  if (process.getuid?.() === 0 && apt('update').status === 0) {
    apt('install', '--yes', '--no-install-recommends', 'chromium', 'chromium-headless-shell')
  }
  if (findChromium()) return undefined
  return 'The journeys need a browser: install Chromium or Chrome (on Debian: sudo apt install chromium), or name its program in CHROMIUM.'
}
