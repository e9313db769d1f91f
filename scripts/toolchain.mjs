// What every command begins with. It runs on whatever Node the machine has, with nothing installed yet.
import { spawn, spawnSync } from 'node:child_process'
import { existsSync, readFileSync, realpathSync } from 'node:fs'
import module from 'node:module'
import { constants } from 'node:os'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'

export const root = fileURLToPath(new URL('..', import.meta.url))
const projectNode = join(root, 'node_modules/.bin/node')

/** Installs the packages when they are missing or changed, and goes on under the Node that is one of them. */
export async function prepareToolchain() {
  process.chdir(root)
  endWithParent()
  if (!isInstalled()) install()
  if (realpathSync(process.execPath) !== realpathSync(projectNode)) process.exit(await runAgain())
  module.enableCompileCache(join(root, '.cache/node'))
}

/** npm hands a signal on to its shell, which ends without a word to us. */
function endWithParent() {
  const parent = process.ppid
  if (!process.env.npm_lifecycle_event) return
  setInterval(() => process.ppid !== parent && process.kill(process.pid, 'SIGTERM'), 200).unref()
}

function isInstalled() {
  const packagesIn = (file) => JSON.parse(readFileSync(join(root, file), 'utf8')).packages
  if (!existsSync(projectNode)) return false
  let present
  try {
    present = packagesIn('node_modules/.package-lock.json')
  } catch {
    // Missing, or cut off with the installation that wrote it.
    return false
  }
  return Object.entries(packagesIn('package-lock.json')).every(
    // The optional ones are made for other machines.
    ([path, wanted]) => !path || (present[path] ? present[path].version === wanted.version : wanted.optional),
  )
}

function install() {
  process.stdout.write('Installing packages, which takes about a minute …')
  const signs = spawn(process.execPath, [join(root, 'scripts/still-busy.mjs')], { stdio: 'inherit' })
  // Two packages set themselves up with a script: Node and PostgreSQL.
  const done = spawnSync('npm', ['ci', '--include=dev', '--ignore-scripts=false', '--loglevel=error'], {
    stdio: ['ignore', 'ignore', 'inherit'],
    shell: process.platform === 'win32',
  })
  signs.kill()
  if (done.status === 0 && existsSync(projectNode)) return
  console.error(
    done.error?.code === 'ENOENT'
      ? 'npm is missing: install it with Node.js, then start again.'
      : `The packages could not be installed; npm says above why. It needs the internet, and a user who may write into ${root}.`,
  )
  process.exit(1)
}

async function runAgain() {
  const child = spawn(projectNode, process.argv.slice(1), { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => child.kill(signal))
  return new Promise((resolve) => {
    child.on('exit', (code, signal) => resolve(code ?? 128 + constants.signals[signal]))
  })
}
