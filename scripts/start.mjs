import { spawn } from 'node:child_process'
import { prepareToolchain } from './toolchain.mjs'

await prepareToolchain()
if (process.argv.includes('--dev')) {
  // Begins the server again whenever one of its own files changes, or one of those that it shares with the page.
  const watched = ['server', 'src/access', 'src/core', 'src/domain'].map((folder) => `--watch-path=${folder}`)
  const words = [...watched, '--watch-preserve-output', 'server/main.ts', ...process.argv.slice(2)]
  const server = spawn(process.execPath, words, { stdio: 'inherit' })
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, () => server.kill(signal))
  server.on('exit', (code) => process.exit(code ?? 0))
} else {
  const { buildPage } = await import('./page.ts')
  buildPage()
  await import('../server/main.ts')
}
