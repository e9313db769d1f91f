import { createHash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import tailwindcss from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { build, defineConfig, type Plugin, type Rolldown, transformWithOxc } from 'vite'

const target = 'es2022'

export default defineConfig({
  plugins: [react({ jsxImportSource: '#jsx' }), tailwindcss(), serviceWorker(), printAgent()],
  worker: { format: 'es' },
  build: {
    target,
    // In kB: the first file holds React, its router and the way to the login screen.
    chunkSizeWarningLimit: 600,
    // Those who wrote the libraries ask that their terms go along with them.
    license: { fileName: 'licenses.txt' },
    rolldownOptions: { output: { codeSplitting: { groups: tillFiles() } } },
  },
})

type ModuleInfo = (id: string) => Rolldown.ModuleInfo | null

/**
 * A cheap till takes longer for a hundred small files than for what stands in them. These three hold all that it runs up
 * to the first scan, but for the till's own page: the way to the sign-in, the frame round every page, and what the till
 * shares with other pages. None uses a later one. What extensions add to a payment and its receipt comes with them: a
 * line that is cut right after the till has opened would else leave it out.
 */
function tillFiles(): Rolldown.CodeSplittingGroup[] {
  let files: Map<string, string> | undefined
  return ['screens', 'shell', 'start'].map((group, priority) => ({
    debugName: group,
    name(id, graph) {
      files ??= filesOfTill((module) => graph.getModuleInfo(module))
      return files.get(id) === group ? group : null
    },
    priority,
  }))
}

function filesOfTill(getModuleInfo: ModuleInfo): Map<string, string> {
  const usedBy = (...places: string[]) => {
    const used = new Set<string>()
    const visit = (id: string) => {
      if (used.has(id)) return
      const module = getModuleInfo(id)
      if (!module) return
      used.add(id)
      for (const next of module.importedIds) visit(next)
    }
    for (const place of places) visit(fileURLToPath(new URL(`src/${place}`, import.meta.url)))
    return used
  }
  const start = usedBy('shell/main.tsx')
  const login = usedBy('auth/login/login-page.tsx')
  const shell = usedBy('shell/routes/authenticated-routes.tsx', 'shell/boot/open-store.ts')
  const till = usedBy('pages/pos/pos-page.tsx', ...tillParts())
  const fileOf = (id: string) => {
    if (start.has(id) || (login.has(id) && shell.has(id))) return 'start'
    return shell.has(id) ? 'shell' : 'screens'
  }
  // A library's modules go with whoever uses them: its list of them all says nothing about that.
  const isElsewhere = (id: string) => /\/(src\/pages\/pos|node_modules)\//.test(id)
  return new Map(
    [...start, ...shell, ...till].filter((id) => !isElsewhere(id)).map((id) => [id, fileOf(id)] as const),
  )
}

/** What capabilities and add-ons have in the till and on its receipts. */
const tillParts = () =>
  ['capabilities', 'addons'].flatMap((home) =>
    readdirSync(fileURLToPath(new URL(`src/${home}`, import.meta.url)), { recursive: true, encoding: 'utf8' })
      .filter(
        (name) => /[\\/](receipt\.ts|slots[\\/]pos-[^\\/]+\.tsx)$/.test(name) && !name.includes('.test.'),
      )
      .map((name) => `${home}/${name}`),
  )

/** Builds `/service-worker.js` after the page, with the list of the page's files. There is none in development. */
function serviceWorker(): Plugin {
  return {
    name: 'service-worker',
    apply: 'build',
    async writeBundle({ dir = 'dist' }, bundle) {
      await build({
        configFile: false,
        publicDir: false,
        logLevel: 'warn',
        define: {
          applicationFiles: JSON.stringify(listFiles(dir, bundle)),
          'process.env.NODE_ENV': '"production"',
        },
        build: {
          target,
          outDir: dir,
          emptyOutDir: false,
          license: { fileName: 'service-worker-licenses.txt' },
          rolldownOptions: {
            input: fileURLToPath(new URL('src/service-worker.ts', import.meta.url)),
            output: { format: 'iife', entryFileNames: 'service-worker.js' },
          },
        },
      })
    },
  }
}

/** A till starts without the pages of the back office: those, and what only they use, are fetched later. */
const isBackOffice = /\/src\/(pages\/(?!pos\/)|(capabilities|addons)\/[^/]+\/page\.)/

function listFiles(dir: string, bundle: Rolldown.OutputBundle) {
  const needed = new Set<string>()
  const visit = (name: string) => {
    const file = bundle[name]
    if (needed.has(name) || file?.type !== 'chunk' || isBackOffice.test(file.facadeModuleId ?? '')) return
    needed.add(name)
    for (const next of [...file.imports, ...file.dynamicImports]) visit(next)
  }
  for (const file of Object.values(bundle)) if (file.type === 'chunk' && file.isEntry) visit(file.fileName)

  const built = Object.keys(bundle).filter((name) => name.startsWith('assets/') && !name.endsWith('.map'))
  const isEnglish = (name: string) => {
    const file = bundle[name]
    return file?.type === 'chunk' && file.moduleIds.some((id) => id.includes('/core/language/english'))
  }
  const isLater = (name: string) => name.endsWith('.js') && !needed.has(name)
  // Files that keep their names are known by their content.
  const named = readdirSync(dir, { recursive: true, encoding: 'utf8' })
    .filter((name) => /^(index\.html|.+\.(png|ico|svg|woff2|ttf))$/.test(name) && !built.includes(name))
    .map((name) => ({ url: `/${name}`, revision: hashOf(readFileSync(join(dir, name))) }))
  const [english = [], spoken = []] = [isEnglish, (name: string) => !isEnglish(name)].map((is) =>
    built.filter(is),
  )
  const hashed = spoken.filter((name) => !isLater(name)).map((name) => ({ url: `/${name}`, revision: null }))
  const start = [...hashed, ...named]
  const addresses = (names: string[]) => names.map((name) => `/${name}`)
  const later = { rest: addresses(spoken.filter(isLater)), english: addresses(english) }
  return { build: hashOf(JSON.stringify([start, later])), start, ...later }
}

const hashOf = (content: string | Buffer) => checksum(content).slice(0, 12)
const checksum = (content: string | Buffer) => createHash('sha256').update(content).digest('hex')

/** Serves the print agent as the one file that a cashier's computer runs, and tells the page its checksum. */
async function printAgent(): Promise<Plugin> {
  const fileName = 'tools/vantu-print-agent.mjs'
  const place = fileURLToPath(new URL('print-agent/vantu-print-agent.ts', import.meta.url))
  const siteDomain = JSON.stringify(process.env.VITE_SITE_DOMAIN ?? '')
  const source = readFileSync(place, 'utf8').replace('process.env.VITE_SITE_DOMAIN', siteDomain)
  const { code } = await transformWithOxc(source, place, { sourcemap: false })
  return {
    name: 'print-agent',
    config: () => ({
      define: { 'import.meta.env.VITE_PRINT_AGENT_SHA256': JSON.stringify(checksum(code)) },
    }),
    configureServer({ middlewares }) {
      middlewares.use(`/${fileName}`, (_request, response) => {
        response.setHeader('Content-Type', 'text/javascript; charset=utf-8').end(code)
      })
    },
    generateBundle() {
      this.emitFile({ type: 'asset', fileName, source: code })
    },
  }
}
