/*
 * Reads the imports of the source files once, when the tests load, and holds that list against the
 * rules for folders. `namesIn` parses a file and finds the names, `importsOf` turns them into
 * paths from the root, and the tests filter for what breaks a rule. The border tests compare the
 * pairs they find with an empty list, so a failure names them.
 */
import { globSync, readFileSync } from 'node:fs'
import { dirname, join, relative, resolve } from 'node:path'
import { fileURLToPath } from 'node:url'
import { parseSync } from 'vite'
import { expect, it } from 'vitest'

const root = fileURLToPath(new URL('..', import.meta.url))
const base = ['src/core', 'src/ui', 'src/access']
const domain = [...base, 'src/auth', 'src/offline', 'src/domain']
const above = [...domain, 'src/extensions', 'src/print']

/** What each folder may import from, beside itself. ARCHITECTURE.md shows it as a table. */
const borders: Record<string, readonly string[]> = {
  'src/core': [],
  'src/ui': ['src/core'],
  'src/access': ['src/core'],
  'src/auth': [...base, 'src/offline'],
  'src/offline': [...base, 'src/auth'],
  'src/domain': domain,
  'src/extensions': base,
  'src/print': above,
  'src/pages': above,
  'src/capabilities': above,
  'src/addons': above,
  server: ['src/access', 'src/core', 'src/domain'],
  'print-agent': [],
}
/** The rooms of `server/posting/`, from the top of the house to its ground: each imports only from those below it. */
const rooms = ['sale', 'orders', 'prices', 'buying', 'money', 'goods', 'books'].map(
  (room) => `server/posting/${room}/`,
)
/** Each folder in these stands alone: what two of them share lives in `src/domain`. */
const apart = /^src\/(?:pages|capabilities|addons)\/[^/]+/

interface Import {
  from: string
  to: string
  isType: boolean
}

const imports = globSync('{src,server,print-agent}/**/*.{ts,tsx}', { cwd: root })
  .filter((path) => !/\.test\.tsx?$/.test(path))
  .flatMap(importsOf)

it('finds the imports, however they are written', () => {
  // An empty list would pass the border check below, so a search that finds nothing has to fail
  // here.
  expect(imports.length).toBeGreaterThan(1000)
  const written = (source: string) => namesIn('x.tsx', source).map(([name]) => name)
  // The names come by kind, imports, then exports, then dynamic imports, and not by their place in
  // the source.
  expect(
    written(`import a from './a'; export * from '#src/b'; const c = lazy(() => import('../c')); import '#d'`),
  ).toEqual(['./a', '#d', '#src/b', '../c'])
})

it('keeps the borders between the folders', () => {
  const crossed = imports.filter(({ from, to, isType }) => {
    const folder = Object.keys(borders).find((name) => from.startsWith(`${name}/`))
    const isPackage = !/^(?:src|server|tests|scripts|print-agent)\//.test(to)
    // Packages may be imported freely, except in `print-agent`, which may use Node's own modules
    // alone.
    if (isPackage) return folder === 'print-agent' && !to.startsWith('node:')
    // Inside one folder neighbours may still not meet: `src/pages/a` to `src/pages/b` is a
    // crossing. In `src/core` neither path matches, so the two sides are equal.
    if (!folder || to.startsWith(`${folder}/`)) return apart.exec(from)?.[0] !== apart.exec(to)?.[0]
    // The names and arguments of the server's procedures are types alone: nothing of the server comes with them.
    if (isType && to === 'server/procedures/contract.ts') return false
    return !borders[folder]?.some((name) => to.startsWith(`${name}/`))
  })
  expect(crossed.map(({ from, to }) => `${from} imports ${to}`)).toEqual([])
})

it('keeps the order of the rooms that post', () => {
  // From 0 for `sale` to 6 for `books`, and -1 outside the rooms.
  const roomOf = (path: string) => rooms.findIndex((room) => path.startsWith(room))
  const climbing = imports.filter(({ from, to }) => {
    if (!from.startsWith('server/posting/')) return false
    // `goods` (5) importing `money` (4) climbs; `sale` importing `books` does not. A file of
    // `server/posting/` outside the rooms may import from none of them.
    return roomOf(from) < 0 ? roomOf(to) >= 0 : roomOf(to) >= 0 && roomOf(to) < roomOf(from)
  })
  expect(climbing.map(({ from, to }) => `${from} imports ${to}`)).toEqual([])
  // Shows that the top and bottom names still match real folders; the check above would pass if
  // none did.
  expect(imports.some(({ from, to }) => roomOf(from) === 0 && roomOf(to) === rooms.length - 1)).toBe(true)
})

it('gives the server only files that need no browser', () => {
  const next = Map.groupBy(
    imports.filter(({ isType }) => !isType),
    ({ from }) => from,
  )
  const reached = new Set([...next.keys()].filter((path) => path.startsWith('server/')))
  // A set also visits what is added during the loop and holds each path once, so this follows
  // imports to their end, even in a circle. A target leads on only if spelled like a file's path,
  // extension included.
  for (const path of reached) for (const { to } of next.get(path) ?? []) reached.add(to)
  expect([...reached].filter((path) => path.endsWith('.tsx') || path === 'react')).toEqual([])
})

function importsOf(path: string): Import[] {
  return namesIn(path, readFileSync(join(root, path), 'utf8')).map(([name, isType]) => ({
    from: path,
    to: name.startsWith('.')
      ? relative(root, resolve(root, dirname(path), name))
      : name.replace(/^#(?=src\/|server\/|tests\/)/, ''),
    isType,
  }))
}

function namesIn(path: string, source: string): [name: string, isType: boolean][] {
  const { module } = parseSync(path, source)
  // An import without names, such as `import './a'`, runs the file and so does not count as a type
  // import.
  return [
    ...module.staticImports.map(({ moduleRequest, entries }): [string, boolean] => [
      moduleRequest.value,
      entries.length > 0 && entries.every(({ isType }) => isType),
    ]),
    ...module.staticExports.flatMap(({ entries }) =>
      entries.flatMap(({ moduleRequest, isType }): [string, boolean][] =>
        moduleRequest ? [[moduleRequest.value, isType]] : [],
      ),
    ),
    ...module.dynamicImports.flatMap(({ moduleRequest }): [string, boolean][] => {
      // A name held in a variable has no quotes around it and is left out.
      const name = /^['"`](.+)['"`]$/.exec(source.slice(moduleRequest.start, moduleRequest.end))?.[1]
      return name ? [[name, false]] : []
    }),
  ]
}
