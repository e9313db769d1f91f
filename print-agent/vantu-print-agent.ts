/**
 * Runs beside the till on the cashier's computer: takes the bytes of a receipt from the browser and hands them to an
 * installed printer or a network printer, without a dialog. One file that needs nothing but Node.js 18 or later.
 */
import { execFile, spawn } from 'node:child_process'
import { lookup } from 'node:dns'
import { realpathSync } from 'node:fs'
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http'
import { BlockList, connect, isIP, type LookupFunction } from 'node:net'
import { fileURLToPath } from 'node:url'

const version = '1.2.0'

/** ESC p: pin 0, 25 and 250 units of 2 ms. */
export const CASH_DRAWER_KICK_BYTES = Buffer.from([0x1b, 0x70, 0, 25, 250])

/** Stands for the printer that the operating system calls its default. */
const defaultPrinter = '__default__'
const ownHost = '127.0.0.1'
const rawPort = 9100

export interface AgentConfig {
  listenHost: string
  listenPort: number
  /** For requests that name no printer; empty for none. */
  printerName: string
  printerHost: string
  printerPort: number
  /** Jobs are logged and printed nowhere. */
  dryRun: boolean
  /** The address of the store that this agent was installed for, as `https://pos.example`. */
  trustedOrigin: string
}

export interface AgentPrinter {
  name: string
  isDefault: boolean
  portName: string
  driverName: string
  offline: boolean
}

export interface AgentJob {
  id: number
  kind: 'print' | 'kick'
  mode: 'spooler' | 'tcp'
  bytesLength: number
  hasDrawerKick: boolean
  hasEscPosInit: boolean
  printerName: string | null
  printerHost: string | null
  printerPort: number | null
  dryRun: boolean
  createdAt: string
}

export interface AgentOptions extends Partial<AgentConfig> {
  listPrinters?: typeof listSystemPrinters
  sendSpooler?: typeof sendSpoolerRaw
}

interface Target {
  printerName: string
  printerHost: string
  printerPort: number
}

/** What a request's body may say, before anything of it is believed. */
type DrawerKickRequest = Partial<Record<keyof Target, unknown>>
type PrintJobRequest = DrawerKickRequest & Partial<Record<'dataBase64' | 'openDrawer' | 'copies', unknown>>

interface Answer {
  status: number
  body: Record<string, unknown>
}

export function createPrintAgentServer(options: AgentOptions = {}): {
  server: Server
  config: AgentConfig
  jobs: AgentJob[]
} {
  const { listPrinters = listSystemPrinters, sendSpooler = sendSpoolerRaw } = options
  const config: AgentConfig = {
    listenHost: options.listenHost || ownHost,
    listenPort: options.listenPort ?? 19100,
    printerName: options.printerName?.trim() ?? '',
    printerHost: options.printerHost?.trim() || ownHost,
    printerPort: portOr(options.printerPort, rawPort),
    dryRun: options.dryRun ?? false,
    trustedOrigin: options.trustedOrigin ?? '',
  }
  /** Oldest first. */
  const jobs: AgentJob[] = []
  let lastId = 0

  const health = (): Answer => ({
    status: 200,
    body: {
      ok: true,
      service: 'vantu-print-agent',
      version,
      mode: config.dryRun ? 'dry-run' : config.printerName ? 'spooler' : 'ready',
      platform: process.platform,
      printerName: config.printerName || null,
      printerHost: config.printerHost,
      printerPort: config.printerPort,
      dryRun: config.dryRun,
      jobsCount: jobs.length,
      lastJob: jobs.at(-1) ?? null,
    },
  })

  async function print(request: IncomingMessage): Promise<Answer> {
    const raw = await readReqBuffer(request)
    const isJson = request.headers['content-type']?.toLowerCase().includes('application/json')
    const asked: PrintJobRequest = isJson ? JSON.parse(raw.toString('utf8') || '{}') : {}
    if (isJson && !asked.dataBase64) return refusal('حقل dataBase64 مطلوب')
    const once = isJson ? Buffer.from(String(asked.dataBase64), 'base64') : raw
    if (!once.length) return refusal('بيانات الطباعة فارغة')
    const copies = Math.min(5, Math.max(1, Math.trunc(Number(asked.copies)) || 1))
    const opensDrawer = Boolean(asked.openDrawer) && !bufferContainsKick(once)
    const parts = [...Array<Buffer>(copies).fill(once), ...(opensDrawer ? [CASH_DRAWER_KICK_BYTES] : [])]
    const job = await dispatchBytes(Buffer.concat(parts), targetOf(request, asked), 'print')
    return { status: 200, body: { ok: true, bytes: job.bytesLength, mode: job.mode, job } }
  }

  async function kick(request: IncomingMessage): Promise<Answer> {
    const raw = await readReqBuffer(request)
    const asked: DrawerKickRequest = parsedOr(raw.toString('utf8'), {})
    const target = targetOf(request, { ...asked, printerName: asked.printerName || undefined })
    const job = await dispatchBytes(CASH_DRAWER_KICK_BYTES, target, 'kick')
    return { status: 200, body: { ok: true, mode: job.mode, job } }
  }

  /** The body names the printer, else the headers, else the agent's own settings. */
  function targetOf(request: IncomingMessage, asked: DrawerKickRequest): Target {
    const header = (name: string) => String(request.headers[name] ?? '').trim()
    const givenHost = String(asked.printerHost || '').trim() || header('x-printer-host')
    const target = {
      printerName:
        asked.printerName === undefined
          ? header('x-printer-name') || config.printerName
          : String(asked.printerName ?? '').trim(),
      printerHost: givenHost || config.printerHost,
      printerPort: portOr(asked.printerPort || header('x-printer-port') || config.printerPort, rawPort),
    }
    const namesNone = !target.printerName && !givenHost && !options.printerHost?.trim()
    const takesDefault = namesNone && process.platform === 'win32' && !config.dryRun
    return takesDefault ? { ...target, printerName: defaultPrinter } : target
  }

  async function dispatchBytes(bytes: Buffer, target: Target, kind: AgentJob['kind']): Promise<AgentJob> {
    const { printerHost, printerPort } = target
    const mode = target.printerName ? 'spooler' : 'tcp'
    let { printerName } = target
    if (!config.dryRun) {
      if (mode === 'spooler') printerName = await sendSpooler(printerName, bytes)
      else await sendTcpRaw(printerHost, printerPort, bytes)
    }

    lastId += 1
    const job: AgentJob = {
      id: lastId,
      kind,
      mode,
      bytesLength: bytes.length,
      hasDrawerKick: bufferContainsKick(bytes),
      hasEscPosInit: bytes[0] === 0x1b && bytes[1] === 0x40,
      printerName: mode === 'spooler' ? printerName : null,
      printerHost: mode === 'tcp' ? printerHost : null,
      printerPort: mode === 'tcp' ? printerPort : null,
      dryRun: config.dryRun,
      createdAt: new Date().toISOString(),
    }
    jobs.push(job)
    if (jobs.length > 100) jobs.shift()
    return job
  }

  const routes: Record<string, (request: IncomingMessage) => Answer | Promise<Answer>> = {
    'GET /health': health,
    'GET /printers': async () => {
      const printers = await listPrinters().catch(() => [])
      return { status: 200, body: { ok: true, platform: process.platform, printers } }
    },
    'GET /jobs': () => ({ status: 200, body: { ok: true, count: jobs.length, jobs } }),
    'POST /print': print,
    'POST /kick': kick,
  }

  const server = createServer(async (request, response) => {
    const origin = request.headers.origin
    const isTrusted = isTrustedPrintOrigin(origin, config.trustedOrigin)
    for (const [name, value] of Object.entries(buildCorsHeaders(isTrusted ? origin : undefined))) {
      response.setHeader(name, value)
    }
    if (!isTrusted || !isOwnAddress(request.headers.host)) {
      return json(response, 403, { ok: false, error: 'Untrusted Origin blocked by Vantu Print Guard' })
    }
    if (request.method === 'OPTIONS') return void response.writeHead(204).end()

    const path = request.url?.replace(/\?.*$/s, '').replace(/\/+$/, '') || '/'
    const route = routes[`${request.method} ${path}`]
    if (!route) return json(response, 404, { ok: false, error: 'مسار غير معروف' })
    try {
      const { status, body } = await route(request)
      json(response, status, body)
    } catch (error) {
      // What stays unread would be taken for the next request.
      if (!request.complete) response.setHeader('Connection', 'close')
      json(response, 502, { ok: false, error: (error as Error).message || 'فشل الاتصال بالطابعة' })
    }
  })
  return { server, config, jobs }
}

const refusal = (error: string): Answer => ({ status: 400, body: { ok: false, error } })

function json(response: ServerResponse, status: number, body: Record<string, unknown>): void {
  const text = JSON.stringify(body)
  response.writeHead(status, {
    'Content-Type': 'application/json; charset=utf-8',
    'Content-Length': Buffer.byteLength(text),
    'Cache-Control': 'no-store',
  })
  response.end(text)
}

function buildCorsHeaders(origin: string | undefined): Record<string, string> {
  return {
    'Access-Control-Allow-Origin': origin || 'app://pos',
    Vary: 'Origin',
    'Access-Control-Allow-Methods': 'GET, POST, OPTIONS',
    'Access-Control-Allow-Headers':
      'content-type, x-printer-host, x-printer-port, x-printer-name, x-vantu-print-client',
    'Access-Control-Allow-Private-Network': 'true',
  }
}

/** The public domain below which stores have their addresses; the build writes the deployment's own in its place. */
const siteDomain = process.env.VITE_SITE_DOMAIN || 'korvan.example'

const label = '[a-z0-9-]+'
const trustedOrigins = [
  /^app:\/\/pos$/,
  /^(?:https|capacitor):\/\/localhost$/,
  new RegExp(`^https://(?:${label}\\.)?${siteDomain.toLowerCase().replaceAll('.', '\\.')}$`),
  new RegExp(`^http://(?:(?:${label}\\.)?localhost|127\\.0\\.0\\.1)(?::\\d+)?$`),
]

/**
 * A page can have its own domain lead to this computer, and then asks without an origin. It can't have a bare address or
 * `localhost` lead anywhere else.
 */
export function isOwnAddress(host: string | undefined): boolean {
  const name = (host ?? '').trim().toLowerCase().replace(/:\d*$/, '')
  return name === '' || name === 'localhost' || isIP(name.replace(/^\[|\]$/g, '')) > 0
}

/** Any page that is open on this computer can reach the agent; only the till's may use it. */
export function isTrustedPrintOrigin(origin: string | undefined, ownStore = ''): boolean {
  const asked = origin?.trim().toLowerCase()
  if (!asked) return true
  return (
    asked === ownStore.trim().toLowerCase().replace(/\/+$/, '') ||
    trustedOrigins.some((pattern) => pattern.test(asked))
  )
}

function readReqBuffer(request: IncomingMessage, limit = 4 * 1024 * 1024): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const chunks: Buffer[] = []
    let length = 0
    request.on('data', (chunk: Buffer) => {
      length += chunk.length
      chunks.push(chunk)
      if (length <= limit) return
      request.pause().removeAllListeners('data')
      reject(new Error('حجم بيانات الطباعة كبير جداً'))
    })
    request.on('end', () => resolve(Buffer.concat(chunks)))
    request.on('error', reject)
  })
}

/** The dots of a picture can look like the command, and are passed over. */
function bufferContainsKick(bytes: Buffer): boolean {
  for (let at = 0; at < bytes.length - 1; at += 1) {
    if (bytes[at] === 0x1b && bytes[at + 1] === 0x70) return true
    const isPicture = bytes[at] === 0x1d && bytes[at + 1] === 0x76 && bytes[at + 2] === 0x30
    // Its head of eight bytes ends with the bytes of a row and the number of rows.
    if (isPicture && at + 8 <= bytes.length) at += 7 + bytes.readUInt16LE(at + 4) * bytes.readUInt16LE(at + 6)
  }
  return false
}

function portOr(value: unknown, other: number): number {
  return Number(value) || other
}

function parsedOr<T>(text: string, other: T): T {
  try {
    return text.trim() ? JSON.parse(text) : other
  } catch {
    return other
  }
}

const forbiddenHostText =
  'عنوان IP غير مسموح به لطابعة الشبكة (يرجى إدخال عنوان الشبكة المحلية مثل 192.168.x.x)'

/** What only this computer reaches, and the addresses at which clouds keep their secrets: no printer is there. */
const forbidden = new BlockList()
forbidden.addSubnet('127.0.0.0', 8)
forbidden.addSubnet('169.254.0.0', 16)
forbidden.addAddress('0.0.0.0')
forbidden.addAddress('::1', 'ipv6')
forbidden.addAddress('::', 'ipv6')

/** Asked of an address and never of a name, since any name can lead here. IPv4 inside IPv6 counts as what it is. */
export function isForbiddenLoopbackOrMetadataHost(address: string): boolean {
  const plain = address.replace(/%.*$/, '')
  return forbidden.check(plain, isIP(plain) === 6 ? 'ipv6' : 'ipv4')
}

/** Connects only to the addresses that were checked. */
const lookUpPrinter: LookupFunction = (name, options, done) =>
  lookup(name, options, (error, found, family) => {
    const addresses = typeof found === 'string' ? [found] : (found?.map(({ address }) => address) ?? [])
    const refused = !error && addresses.some(isForbiddenLoopbackOrMetadataHost)
    done(refused ? new Error(forbiddenHostText) : error, found, family)
  })

/** A printer speaks with one till at a time and refuses the others meanwhile. In milliseconds. */
const busyPrinterPatience = 4000

export async function sendTcpRaw(host: string, port: number, bytes: Buffer, timeoutMs = 6000): Promise<void> {
  const name = host.trim().replace(/^\[|\]$/g, '')
  if (!name || (isIP(name) && isForbiddenLoopbackOrMetadataHost(name))) throw new Error(forbiddenHostText)
  const end = Date.now() + busyPrinterPatience
  for (;;) {
    try {
      return await sendOnce(name, port, bytes, timeoutMs)
    } catch (error) {
      // Nothing has reached the printer, so that nothing can be printed twice.
      if ((error as NodeJS.ErrnoException).code !== 'ECONNREFUSED' || Date.now() > end) throw error
    }
    await new Promise((resolve) => setTimeout(resolve, 200))
  }
}

/** A long receipt in several copies takes about so long on a slow printer. In milliseconds. */
const slowestPrint = 60_000

/** Answers a second after the last byte has left, or as soon as the printer closes its side: many never do. */
function sendOnce(host: string, port: number, bytes: Buffer, timeoutMs: number): Promise<void> {
  return new Promise((resolve, reject) => {
    const socket = connect({ host, port, lookup: lookUpPrinter, timeout: timeoutMs })
    const timers: NodeJS.Timeout[] = []
    socket.on('timeout', () => socket.destroy(new Error(`انتهت مهلة الاتصال بالطابعة ${host}:${port}`)))
    socket.on('error', reject)
    socket.on('close', () => {
      for (const timer of timers) clearTimeout(timer)
      if (socket.writableFinished) resolve()
      else reject(new Error('فشل الاتصال بالطابعة'))
    })
    socket.on('finish', () => {
      socket.setTimeout(0)
      timers.push(setTimeout(resolve, 1000))
      // The receipt may still be on its way. Printers report their state, and what nobody listens to breaks the connection.
      timers.push(setTimeout(() => socket.destroy(), slowestPrint))
    })
    socket.resume()
    socket.end(bytes)
  })
}

export function listSystemPrinters(timeoutMs = 5000): Promise<AgentPrinter[]> {
  return process.platform === 'win32' ? listWindowsPrinters(timeoutMs) : listCupsPrinters(timeoutMs)
}

/** What a program said; nothing when it failed or took too long. */
const outputOf = (program: string, words: string[], timeout: number) =>
  new Promise<string>((resolve) => {
    // The answer is read by its English words.
    const settings = {
      timeout,
      windowsHide: true,
      maxBuffer: 2 * 1024 * 1024,
      env: { ...process.env, LC_ALL: 'C' },
    }
    execFile(program, words, settings, (error, output) => resolve(error ? '' : output))
  })

async function listCupsPrinters(timeoutMs: number): Promise<AgentPrinter[]> {
  const output = await outputOf('lpstat', ['-p', '-d'], timeoutMs)
  const standard = /system default destination:\s*(\S+)/i.exec(output)?.[1]
  return [...output.matchAll(/^printer (\S+).*$/gim)].map(([line, name = '']) => ({
    name,
    isDefault: name === standard,
    portName: 'CUPS',
    driverName: '',
    offline: /disabled/i.test(line),
  }))
}

const listingScript = `[Console]::OutputEncoding = [Text.Encoding]::UTF8
Get-CimInstance Win32_Printer -ErrorAction SilentlyContinue |
  Select-Object Name, Default, PortName, DriverName, WorkOffline | ConvertTo-Json -Compress`

async function listWindowsPrinters(timeoutMs: number): Promise<AgentPrinter[]> {
  const words = ['-NoProfile', '-NonInteractive', '-Command', listingScript]
  const output = await outputOf('powershell.exe', words, timeoutMs)
  type WindowsPrinter = Record<'Name' | 'Default' | 'PortName' | 'DriverName' | 'WorkOffline', unknown>
  const found = parsedOr<WindowsPrinter | WindowsPrinter[]>(output.replace(/^\uFEFF/, ''), [])
  return [found].flat().flatMap((printer) =>
    printer?.Name
      ? {
          name: String(printer.Name),
          isDefault: printer.Default === true,
          portName: String(printer.PortName ?? ''),
          driverName: String(printer.DriverName ?? ''),
          offline: printer.WorkOffline === true,
        }
      : [],
  )
}

/** Answers the name of the printer that was used. */
export async function sendSpoolerRaw(name: string, bytes: Buffer, timeoutMs = 10_000): Promise<string> {
  if (process.platform === 'win32') {
    const script = Buffer.from(rawSpoolerScript, 'utf16le').toString('base64')
    const { code, output, problem } = await runWith(
      bytes.toString('base64'),
      'powershell.exe',
      ['-NoProfile', '-NonInteractive', '-EncodedCommand', script],
      { timeoutMs, lateText: `انتهت مهلة إرسال الطباعة إلى ${name}`, env: { VANTU_PRINTER_NAME: name } },
    )
    if (code === 0) return output || name
    throw new Error((problem || output || `فشل الطباعة على ${name}`).slice(0, 260))
  }
  const printer = name && name !== defaultPrinter ? ['-d', name] : []
  const { code, problem } = await runWith(bytes, 'lp', [...printer, '-o', 'raw'], {
    timeoutMs,
    lateText: `انتهت مهلة الطباعة عبر lp (${name})`,
  })
  if (code === 0) return name
  throw new Error((problem || `فشل lp (${code})`).slice(0, 240))
}

function runWith(
  input: Buffer | string,
  program: string,
  words: string[],
  { timeoutMs, lateText, env }: { timeoutMs: number; lateText: string; env?: Record<string, string> },
): Promise<{ code: number | null; output: string; problem: string }> {
  return new Promise((resolve, reject) => {
    const child = spawn(program, words, { windowsHide: true, env: { ...process.env, ...env } })
    const timer = setTimeout(() => {
      child.kill('SIGKILL')
      reject(new Error(lateText))
    }, timeoutMs)
    let output = ''
    let problem = ''
    child.stdout.setEncoding('utf8').on('data', (text: string) => {
      output += text
    })
    child.stderr.setEncoding('utf8').on('data', (text: string) => {
      problem += text
    })
    child.on('error', reject)
    child.on('close', (code) => {
      clearTimeout(timer)
      resolve({ code, output: output.trim(), problem: problem.trim() })
    })
    // A program that ends before it has read everything says why by itself.
    child.stdin.on('error', () => undefined).end(input)
  })
}

/**
 * The printer's name comes in `VANTU_PRINTER_NAME`, never as part of the script; the job comes over standard input, in
 * base64. Without the catch, PowerShell would wrap the message in XML.
 */
const rawSpoolerScript = `
$ErrorActionPreference = 'Stop'
$ProgressPreference = 'SilentlyContinue'
[Console]::OutputEncoding = New-Object Text.UTF8Encoding $false
try {
  $name = $env:VANTU_PRINTER_NAME
  if ([string]::IsNullOrWhiteSpace($name) -or $name -eq '${defaultPrinter}') {
    $name = (Get-CimInstance Win32_Printer | Where-Object { $_.Default } | Select-Object -First 1).Name
    if (-not $name) { throw 'لا توجد طابعة افتراضية محددة في النظام — اختر اسم الطابعة من القائمة' }
  }
  $data = [Convert]::FromBase64String([Console]::In.ReadToEnd().Trim())
  Add-Type -TypeDefinition @'
using System;
using System.Runtime.InteropServices;

public static class VantuRawPrinter {
  [StructLayout(LayoutKind.Sequential, CharSet = CharSet.Unicode)]
  public struct DocInfo { public string Name; public string OutputFile; public string DataType; }

  [DllImport("winspool.Drv", EntryPoint = "OpenPrinterW", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern bool OpenPrinter(string name, out IntPtr printer, IntPtr defaults);
  [DllImport("winspool.Drv", EntryPoint = "StartDocPrinterW", CharSet = CharSet.Unicode, SetLastError = true)]
  static extern int StartDocPrinter(IntPtr printer, int level, ref DocInfo document);
  [DllImport("winspool.Drv", SetLastError = true)]
  static extern bool StartPagePrinter(IntPtr printer);
  [DllImport("winspool.Drv", SetLastError = true)]
  static extern bool WritePrinter(IntPtr printer, byte[] data, int length, out int written);
  [DllImport("winspool.Drv", SetLastError = true)]
  static extern bool EndPagePrinter(IntPtr printer);
  [DllImport("winspool.Drv", SetLastError = true)]
  static extern bool EndDocPrinter(IntPtr printer);
  [DllImport("winspool.Drv", SetLastError = true)]
  static extern bool ClosePrinter(IntPtr printer);

  static Exception Failure(string what) {
    return new Exception(what + " Win32=" + Marshal.GetLastWin32Error());
  }

  public static void SendRaw(string name, byte[] data) {
    IntPtr printer;
    if (!OpenPrinter(name, out printer, IntPtr.Zero)) throw Failure("تعذّر فتح الطابعة (" + name + ")");
    try {
      DocInfo document = new DocInfo { Name = "Vantu POS Receipt", OutputFile = null, DataType = "RAW" };
      if (StartDocPrinter(printer, 1, ref document) == 0) throw Failure("تعذّر بدء مهمة الطباعة الخام");
      try {
        StartPagePrinter(printer);
        try {
          int written;
          if (!WritePrinter(printer, data, data.Length, out written) || written != data.Length) {
            throw Failure("تعذّر إرسال البايتات إلى الطابعة");
          }
        } finally { EndPagePrinter(printer); }
      } finally { EndDocPrinter(printer); }
    } finally { ClosePrinter(printer); }
  }
}
'@
  [VantuRawPrinter]::SendRaw($name, $data)
  [Console]::Out.Write($name)
} catch {
  [Console]::Error.Write($_.Exception.GetBaseException().Message)
  exit 1
}
`

/** A flag goes before its environment variable. */
function parseArgs(words: string[], env: NodeJS.ProcessEnv): AgentOptions {
  const setting = (flag: string, variable: string) => {
    const at = words.indexOf(flag)
    return (at >= 0 && words[at + 1]) || env[variable] || undefined
  }
  const port = setting('--listen-port', 'PRINT_AGENT_PORT')
  return {
    listenHost: env.PRINT_AGENT_HOST,
    listenPort: port === undefined ? undefined : Number(port),
    printerName: setting('--printer-name', 'PRINTER_NAME'),
    printerHost: setting('--printer-host', 'PRINTER_HOST'),
    printerPort: Number(setting('--printer-port', 'PRINTER_PORT')),
    trustedOrigin: setting('--trusted-origin', 'TRUSTED_ORIGIN'),
    dryRun: words.includes('--dry-run') || /^(?:1|true)$/.test(env.DRY_RUN ?? ''),
  }
}

function main(): void {
  const options = parseArgs(process.argv.slice(2), process.env)
  const { server, config } = createPrintAgentServer(options)
  const { listenHost, listenPort, printerName, printerHost, printerPort, dryRun } = config
  const network = options.printerHost ? `tcp:${printerHost}:${printerPort}` : 'auto-default'
  const target = printerName ? `spooler:${printerName}` : network
  server.listen(listenPort, listenHost, () =>
    console.log(
      `[vantu-print-agent v1.2] listening on http://${listenHost}:${listenPort} -> ${target} (dryRun=${dryRun})`,
    ),
  )
}

const started = process.argv[1]
if (started && realpathSync(started) === fileURLToPath(import.meta.url)) main()
