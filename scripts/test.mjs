// npm test [-- step … [file …]]
import { spawn } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { prepareToolchain, root } from './toolchain.mjs'

// This has to finish before anything below. It installs missing packages and, under a Node other
// than the project's, runs the same command again in a child and exits with its code, so the steps
// start only under the project's Node.
await prepareToolchain()

const always = ['lint', 'types', 'translation', 'rules', 'services', 'kit', 'journeys']
const steps = [...always, 'upgrade']
const wanted = process.argv.slice(2).filter((word) => steps.includes(word))
/** Parts of file names: `services suppliers` runs the service tests whose path holds the word. */
const files = process.argv.slice(2).filter((word) => !steps.includes(word))
// A misspelt step is taken for part of a file name, so alone it ends here. Beside a valid step it
// becomes one more filter for that runner.
if (files.length && !wanted.length) {
  console.error(`Say which step: ${steps.join(', ')}. «npm test -- services ${files[0]}» runs one file.`)
  process.exit(1)
}

const bin = (name) => join(root, 'node_modules/.bin', name)
const vitest = (project) => ({
  command: [bin('vitest'), 'run', '--project', project, '--reporter=default', '--reporter=json', ...files],
  report: (file) => [`--outputFile.json=${file}`],
  count: ({ numPassedTests, numFailedTests }) => [numPassedTests, numFailedTests],
  leftOut: ({ testResults }) =>
    testResults
      .flatMap(({ assertionResults }) => assertionResults)
      .filter(({ status }) => status === 'skipped' || status === 'pending')
      .map(({ title }) => title),
})

const playwright = (...words) => ({
  // Imported here and not at the top, because static imports load before `prepareToolchain` has
  // run. A truthy result is the text of an obstacle: the step then fails without starting its
  // runner.
  prepare: async () => (await import('../tests/harness/chromium.ts')).installChromium(),
  command: [bin('playwright'), 'test', '--reporter=dot,json', ...words, ...files],
  environment: (file) => ({ PLAYWRIGHT_JSON_OUTPUT_FILE: file }),
  // A flaky test passed on a retry and counts as passed: 40 expected, 1 flaky and 2 unexpected
  // give [41, 2].
  count: ({ stats }) => [stats.expected + stats.flaky, stats.unexpected],
})

/** What stands in one row runs at the same time. Without a report a step counts as one test. */
const rows = [
  {
    lint: { command: [bin('biome'), 'ci', '--colors=off', '.'] },
    types: { command: [bin('tsc'), '-p', '.'] },
    translation: { command: [process.execPath, 'scripts/check-translation.mjs'] },
    rules: vitest('rules'),
  },
  { services: vitest('services') },
  { kit: playwright('--config=tests/kit') },
  { journeys: playwright() },
  // Runs when it is named: it makes weeks of trade with the last release.
  { upgrade: vitest('upgrade') },
]

let passed = 0
let failed = 0
// Rows run one after another in this order, whatever order the steps were typed in.
for (const row of rows) {
  const chosen = Object.entries(row).filter(([name]) => (wanted.length ? wanted : always).includes(name))
  await Promise.all(chosen.map(([name, step]) => carryOut(name, step)))
}
console.log(`${passed} passed, ${failed} failed`)
// A run in which nothing passed is a failure too, such as a filter that matches no test.
process.exit(failed || !passed ? 1 : 0)

async function carryOut(name, step) {
  const began = Date.now()
  const report = join(root, 'test-results', `${name}.json`)
  mkdirSync(join(root, 'test-results'), { recursive: true })
  // Without this, a runner that dies before it writes its report would be counted by the numbers
  // of the last run.
  rmSync(report, { force: true })
  const obstacle = await step.prepare?.()
  const { ok, output } = obstacle ? { ok: false, output: obstacle } : await run(step, report)
  const results = existsSync(report) ? JSON.parse(readFileSync(report, 'utf8')) : null
  // Without a report, success gives [1, 0] and failure [0, 0], which the minimum of one below
  // turns into one failed.
  const [good, bad] = results ? step.count(results) : [ok ? 1 : 0, 0]
  passed += good
  // A runner may fail beside its tests: a file that does not load, a server that does not start.
  failed += ok ? bad : Math.max(bad, 1)
  const seconds = ((Date.now() - began) / 1000).toFixed(1)
  console.log(`${ok ? 'ok    ' : 'FAILED'} ${name}, ${seconds} s`)
  for (const title of (results && step.leftOut?.(results)) ?? []) console.log(`       left out: ${title}`)
  if (!ok) console.log(output)
}

function run({ command: [program, ...words], report, environment }, file) {
  const child = spawn(program, [...words, ...(report?.(file) ?? [])], {
    cwd: root,
    env: { ...process.env, ...environment?.(file) },
    stdio: ['ignore', 'pipe', 'pipe'],
  })
  let output = ''
  for (const stream of [child.stdout, child.stderr]) {
    stream.setEncoding('utf8').on('data', (text) => {
      output += text
    })
  }
  // Never rejects, so one failing step does not cut short the others of its row. `close` comes
  // after both streams have ended, so the output is whole; a runner killed by a signal has the
  // code null and fails.
  return new Promise((resolve) => {
    child.on('error', (error) => resolve({ ok: false, output: error.message }))
    child.on('close', (code) => resolve({ ok: code === 0, output }))
  })
}
