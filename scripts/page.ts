import { spawn, spawnSync } from 'node:child_process'
import { createHash } from 'node:crypto'
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { fileURLToPath } from 'node:url'

const root = fileURLToPath(new URL('..', import.meta.url))
const sources = [
  'src',
  'public',
  'print-agent',
  'index.html',
  'vite.config.ts',
  'package.json',
  'package-lock.json',
]

/**
 * Builds the web application into `dist/` when something that it is made of has changed. A variant is a folder with a
 * `vite.config.ts` of its own, and is built into the folder of its name in `.cache/`. Answers where the page is.
 */
export function buildPage(variant = ''): string {
  const name = basename(variant)
  const place = join(root, variant ? `.cache/${name}` : 'dist')
  const builtFrom = join(root, `.cache/page${variant && `-${name}`}`)
  const state = stateOf(variant ? [...sources, variant] : sources)
  const isCurrent = existsSync(join(place, 'index.html')) && existsSync(builtFrom)
  if (isCurrent && readFileSync(builtFrom, 'utf8') === state) return place
  process.stdout.write('Building the page …')
  const signs = spawn(process.execPath, [join(root, 'scripts/still-busy.mjs')], { stdio: 'inherit' })
  const vite = join(root, 'node_modules/vite/bin/vite.js')
  const config = join(variant, 'vite.config.ts')
  const built = spawnSync(process.execPath, [vite, 'build', '--logLevel=warn', '--config', config], {
    cwd: root,
    stdio: 'inherit',
  })
  signs.kill()
  if (built.status !== 0) process.exit(1)
  mkdirSync(join(root, '.cache'), { recursive: true })
  writeFileSync(builtFrom, state)
  return place
}

function stateOf(sources: readonly string[]): string {
  const state = createHash('sha256')
  for (const source of sources.filter((name) => existsSync(join(root, name)))) {
    const isFolder = statSync(join(root, source)).isDirectory()
    const files = isFolder
      ? readdirSync(join(root, source), { recursive: true, encoding: 'utf8' }).sort()
      : ['']
    for (const file of files) {
      const { size, mtimeMs } = statSync(join(root, source, file))
      state.update(`${source}/${file} ${size} ${mtimeMs}\n`)
    }
  }
  return state.digest('hex')
}
