/*
 * Asks the print agent over real HTTP on a free local port and checks its answers and its list of
 * jobs. No printer is needed: the agent runs dry, gets a substitute for the spooler, or has to
 * refuse the target before connecting. `startAgent` and `onWindows` change things outside a test
 * and put the way back into `stops`, which is worked off after each test. The last two tables call
 * the checks of host and origin directly, without a server.
 */
import type { AddressInfo } from 'node:net'
import { afterEach, expect, it, vi } from 'vitest'
import {
  type AgentOptions,
  createPrintAgentServer,
  isOwnAddress,
  isTrustedPrintOrigin,
} from './vantu-print-agent.ts'

const stops: (() => unknown)[] = []
afterEach(() => {
  // `splice(0)` empties the list while handing over its contents, so no step runs twice or is
  // carried into the next test.
  for (const stop of stops.splice(0)) stop()
})

async function startAgent(options: AgentOptions = {}) {
  const { server, jobs } = createPrintAgentServer(options)
  // Port 0 lets the system pick a free one, so agents in parallel test runs don't collide; the
  // real number is known only once the server listens.
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  stops.push(() => server.close())
  const { port } = server.address() as AddressInfo
  const ask = async (path: string, init?: RequestInit) => {
    const answer = await fetch(`http://127.0.0.1:${port}${path}`, init)
    // A 204 has no body, and parsing it as JSON would throw.
    const body = answer.status === 204 ? null : await answer.json()
    return { status: answer.status, headers: answer.headers, body }
  }
  // A null body is sent as the text `null`, which is valid JSON but no object.
  const post = (path: string, body: object | null, headers: Record<string, string> = {}) =>
    ask(path, {
      method: 'POST',
      body: JSON.stringify(body),
      headers: { 'content-type': 'application/json', ...headers },
    })
  return { jobs, ask, post }
}

/**
 * The agent reads the platform at each request, not once on loading, so changing it here takes
 * effect although the module is already imported.
 */
function onWindows(): void {
  const real = process.platform
  Object.defineProperty(process, 'platform', { value: 'win32' })
  stops.push(() => Object.defineProperty(process, 'platform', { value: real }))
}

const job = (...bytes: number[]) => ({ dataBase64: Buffer.from(bytes).toString('base64') })
const kick = [0x1b, 0x70, 0, 25, 250]
/** One row. */
const picture = (...row: number[]) => [0x1d, 0x76, 0x30, 0, row.length, 0, 1, 0, ...row]

// The columns are the request, the bytes printed and whether a drawer command is among them. Three
// copies of two bytes and one command of five make 11. A picture has a head of eight bytes and
// here two of dots, so 10, or 15 with the command added. In the last row the search jumps from 0
// to 10, finds the receipt's own command there and adds none.
it.each([
  ['nine copies are five', { ...job(1, 2), copies: 9 }, 10, false],
  ['no copies are one', { ...job(1, 2), copies: 0 }, 2, false],
  ['a word is no number of copies', { ...job(1, 2), copies: 'two' }, 2, false],
  ['parts of a copy are not printed', { ...job(1, 2), copies: 2.7 }, 4, false],
  ['the drawer opens once, after all copies', { ...job(1, 2), copies: 3, openDrawer: true }, 11, true],
  ['a receipt that opens the drawer itself', { ...job(...kick), openDrawer: true }, 5, true],
  ['a picture whose dots look like it', { ...job(...picture(0x1b, 0x70)), openDrawer: true }, 15, true],
  ['a picture alone opens nothing', job(...picture(0x1b, 0x70)), 10, false],
  [
    'a receipt that opens it after the picture',
    { ...job(...picture(1, 2), ...kick), openDrawer: true },
    15,
    true,
  ],
])('%s', async (_rule, body, bytes, hasDrawerKick) => {
  const { post } = await startAgent({ dryRun: true })
  const answer = await post('/print', body)
  expect(answer.body).toMatchObject({ ok: true, bytes, job: { bytesLength: bytes, hasDrawerKick } })
})

it('prints where the body says, else the headers, else its own settings', async () => {
  const printed: [string, string][] = []
  const { post, jobs } = await startAgent({
    printerName: 'Own',
    // No dry run here, since that would skip the spooler. The name returned is the one that the
    // job records.
    sendSpooler: async (name, bytes) => {
      printed.push([name, bytes.toString('hex')])
      return name
    },
  })
  const named = { 'x-printer-name': 'Header' }
  await post('/print', job(1), named)
  await post('/print', { ...job(2), printerName: 'Body' }, named)
  await post('/print', job(3))
  await post('/kick', {})
  expect(printed).toEqual([
    ['Header', '01'],
    ['Body', '02'],
    ['Own', '03'],
    ['Own', '1b700019fa'],
  ])
  // An empty name asks for the network printer, and there is none.
  expect(await post('/print', { ...job(4), printerName: '' }, named)).toMatchObject({ status: 502 })
  // A job is recorded only after it was sent, so the failed fifth request leaves no trace.
  expect(jobs).toHaveLength(4)
})

it('takes the default printer of Windows for receipts and drawer alike, unless a network printer is named', async () => {
  onWindows()
  // Answers a real name whatever it is asked for, which shows that the job records the printer
  // used and not the placeholder `__default__`.
  const sendSpooler = vi.fn(async () => 'XP-80')
  const { post } = await startAgent({ sendSpooler })
  expect(await post('/print', job(1))).toMatchObject({
    body: { mode: 'spooler', job: { printerName: 'XP-80' } },
  })
  expect(await post('/kick', {})).toMatchObject({ body: { mode: 'spooler' } })
  expect(sendSpooler).toHaveBeenCalledWith('__default__', expect.anything())
  // A named host rules out the default printer. This one is refused as an address of this
  // computer, and the spooler's count stays at two.
  expect(await post('/kick', { printerHost: '127.0.0.1' })).toMatchObject({ status: 502 })
  expect(sendSpooler).toHaveBeenCalledTimes(2)
})

it.each([
  '',
  'localhost',
  '127.5.5.5',
  '127.1',
  '0',
  '[::1]',
  '::ffff:127.0.0.1',
  '::ffff:a9fe:a9fe',
  '169.254.169.254',
])('never connects to this computer or to what clouds keep secret: %s', async (printerHost) => {
  // Must not be a dry run: the address is checked on the way to the connection, which a dry run
  // never takes.
  const { post } = await startAgent()
  const { status, body } = await post('/print', { ...job(1), printerHost })
  expect(status).toBe(502)
  expect(body.error).toContain('عنوان IP غير مسموح به')
})

it('refuses what it cannot print', async () => {
  const { ask, post } = await startAgent({ dryRun: true })
  // Sends no JSON content type, so the agent takes the body itself as the receipt instead of
  // looking for `dataBase64`.
  const raw = (body: string | Uint8Array<ArrayBuffer>) => ask('/print', { method: 'POST', body })
  expect(await post('/print', {})).toMatchObject({ status: 400, body: { error: 'حقل dataBase64 مطلوب' } })
  expect(await raw('')).toMatchObject({ status: 400, body: { error: 'بيانات الطباعة فارغة' } })
  expect(await raw('x')).toMatchObject({ status: 200, body: { bytes: 1 } })
  // Reading a field of null throws, and whatever a route throws is answered with 502, not 400.
  expect(await post('/print', null)).toMatchObject({ status: 502 })
  // One byte above the limit of 4 MiB, that is 4,194,305 bytes.
  expect(await raw(new Uint8Array(4 * 1024 * 1024 + 1))).toMatchObject({
    status: 502,
    body: { error: 'حجم بيانات الطباعة كبير جداً' },
  })
  expect(await ask('/health', { method: 'POST' })).toMatchObject({ status: 404 })
  // The query and the slash at the end are dropped before the route is looked up. Only the
  // one-byte receipt became a job; the refused requests don't count.
  expect(await ask('/health/?at=1')).toMatchObject({ status: 200, body: { mode: 'dry-run', jobsCount: 1 } })
})

it('remembers the last hundred jobs', async () => {
  const { ask, post } = await startAgent({ dryRun: true })
  for (let count = 0; count < 103; count += 1) await post('/kick', {})
  const { body } = await ask('/jobs')
  // Of 103 jobs the three oldest are dropped. Numbers go on counting and aren't given out anew, so
  // the list runs from 4 to 103.
  expect([body.count, body.jobs[0].id, body.jobs.at(-1).id]).toEqual([100, 4, 103])
})

it('answers only pages that may print', async () => {
  // The slash at the end is deliberate: browsers send an origin without one, so the agent has to
  // strip it before comparing.
  const { ask } = await startAgent({ trustedOrigin: 'https://pos.noor.example/' })
  const preflight = (origin: string) => ask('/print', { method: 'OPTIONS', headers: { origin } })
  const own = await preflight('https://pos.noor.example')
  expect(own.status).toBe(204)
  expect(own.headers.get('access-control-allow-origin')).toBe('https://pos.noor.example')
  expect(own.headers.get('access-control-allow-private-network')).toBe('true')
  // Begins with the store's whole address, so it would pass if only the start were compared.
  expect(await preflight('https://pos.noor.example.evil.example')).toMatchObject({
    status: 403,
    body: { error: 'Untrusted Origin blocked by Vantu Print Guard' },
  })
})

// The port is cut off first, then the rest must be `localhost` or a complete IP address, of any
// network. A name that merely begins with one is neither.
it.each([
  ['127.0.0.1:19200', true],
  ['localhost:19200', true],
  ['192.168.1.5', true],
  ['[::1]:19200', true],
  ['evil.example:19200', false],
  ['localhost.evil.example', false],
  ['127.0.0.1.evil.example', false],
])('is asked for as %s: %s', (host, isOwn) => {
  expect(isOwnAddress(host)).toBe(isOwn)
})

// No origin at all passes, but the text `null`, which browsers send for pages without a usable
// origin, doesn't. Below the site's domain one label is allowed, so `a.b` fails, and only https;
// plain http is for this computer. `korvanxexample` shows that the dot in the pattern stands for a
// dot alone. These rows count on `VITE_SITE_DOMAIN` being unset or equal to `korvan.example`.
it.each([
  [undefined, true],
  ['app://pos', true],
  ['https://localhost', true],
  ['http://noor.localhost:3000', true],
  ['http://127.0.0.1:19200', true],
  ['https://korvan.example', true],
  ['https://NOOR.korvan.example', true],
  ['http://noor.korvan.example', false],
  ['https://a.b.korvan.example', false],
  ['https://korvanxexample', false],
  ['https://localhost.evil.example', false],
  ['null', false],
])('trusts %s: %s', (origin, isTrusted) => {
  expect(isTrustedPrintOrigin(origin)).toBe(isTrusted)
})
