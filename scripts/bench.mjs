// npm run bench [-- name …]
import { readdirSync } from 'node:fs'
import { prepareToolchain, root } from './toolchain.mjs'

await prepareToolchain()
/**
 * Loaded only now because static imports would run before the toolchain is prepared.
 */
const { buildPage } = await import('./page.ts')
buildPage()
const { default: startForRun } = await import('../tests/harness/run.ts')

const wanted = process.argv.slice(2)
const files = readdirSync(`${root}/tests/bench`).filter((file) => file.endsWith('.ts'))
const stop = await startForRun()
const rows = []
try {
  // One after the other: each has the machine for itself.
  for (const file of files.sort()) {
    // Names match as prefixes: "sale" picks both sale.ts and sale-list.ts. Without names every
    // file runs.
    if (wanted.length && !wanted.some((name) => file.startsWith(name))) continue
    const { bench } = await import(`../tests/bench/${file}`)
    rows.push(...(await bench()))
  }
} finally {
  // Runs even when a bench throws, so that what the harness started does not stay behind.
  await stop()
}
const width = (key) => Math.max(...rows.map((row) => (row[key] ?? '').length))
for (const { name, value, aim } of rows) {
  console.log(
    `${name.padEnd(width('name'))}  ${value.padStart(width('value'))}${aim ? `  (aim: ${aim})` : ''}`,
  )
}
// Ends the process even if something still keeps the event loop alive.
process.exit()
