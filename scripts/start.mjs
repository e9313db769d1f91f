import { prepareToolchain } from './toolchain.mjs'

await prepareToolchain()
if (!process.argv.includes('--dev')) {
  const { buildPage } = await import('./page.ts')
  buildPage()
}
await import('../server/main.ts')
