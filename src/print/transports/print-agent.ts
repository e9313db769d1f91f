/*
 * Sends raw printer bytes and drawer kicks either through the Android shell's own TCP printing or
 * as HTTP jobs to a print agent. The two kinds of request fail differently: questions about health
 * and printers go through askAgent, which turns failure into null, while jobs go through sendJob,
 * which throws a message fit to show. Errors from both routes pass through sayWhatIsWrong, so an
 * unreachable network printer reads the same either way.
 */
import { z } from 'zod'
import { bytesToBase64 } from '#src/auth/base64.ts'
import { defaultPrintBridgeUrl } from '#src/core/device-prefs.ts'
import { nativeHardware } from '#src/core/native-shell.ts'
import { hasNativeHardware } from './native-hardware.ts'

/** Where a job goes: an installed printer, `__default__` for the system's own, or else a network printer. */
export interface BridgeTarget {
  bridgeUrl: string
  printerName?: string | undefined
  printerHost?: string | undefined
  /**
   * Missing or 0 means 9100 in the shell; for the agent it is left out of the job.
   */
  printerPort?: number | undefined
  /**
   * Limits the HTTP request only; the shell isn't given it.
   */
  timeoutMs?: number
}

export interface BridgePrintOptions extends BridgeTarget {
  openDrawer?: boolean
  copies?: number
}

export interface BridgeKickOptions extends BridgeTarget {
  pin?: number
}

export interface BridgePrintResult {
  ok: true
  bytes: number
  mode: string
}

export interface PrintAgentHealth {
  ok: boolean
  service?: string
  version?: string
  mode?: string
  platform?: string
}

export interface AgentPrinter {
  name: string
  isDefault: boolean
  portName: string
  driverName: string
  offline: boolean
}

/**
 * Goes with questions and jobs alike. A header of one's own makes a browser ask for permission
 * before a request to another origin, so the agent has to allow it.
 */
const clientHeader = { 'X-Vantu-Print-Client': '1' }

/** The agent gives a printer up to ten seconds: whoever waits less would call a printed receipt failed. */
const jobLimitMs = 12_000

/**
 * Paths begin with a slash, so those at the end are cut off. Blank text, or nothing but slashes,
 * gives the default.
 */
export const normalizeBridgeUrl = (url: string): string =>
  url.trim().replace(/\/+$/, '') || defaultPrintBridgeUrl

/** Never fails: an agent that isn't there is not `ok`. */
export async function bridgeHealth(bridgeUrl: string, timeoutMs = 2500): Promise<PrintAgentHealth> {
  // Inside the shell no agent is asked. This answer doesn't tell whether a printer can be reached.
  if (hasNativeHardware()) {
    return {
      ok: true,
      service: 'vantu-native-tcp',
      version: '4.3.1',
      mode: 'native-lan',
      platform: 'android',
    }
  }
  const health = await askAgent(bridgeUrl, '/health', timeoutMs)
  // Spreading null adds nothing, so no answer becomes just `ok: false`. An `ok` that is anything
  // but true counts as false too.
  return { ...health, ok: health?.ok === true }
}

/**
 * A bad or missing detail falls back to its default; only an entry without a usable name is
 * refused.
 */
const agentPrinter: z.ZodType<AgentPrinter> = z.object({
  name: z.string().min(1),
  isDefault: z.boolean().catch(false),
  portName: z.string().catch(''),
  driverName: z.string().catch(''),
  offline: z.boolean().catch(false),
})

/** Empty when the agent doesn't say. It gives the system five seconds to list them. */
export async function bridgePrinters(bridgeUrl: string, timeoutMs = 6000): Promise<AgentPrinter[]> {
  if (hasNativeHardware()) return []
  const answer = await askAgent(bridgeUrl, '/printers', timeoutMs)
  const printers = Array.isArray(answer?.printers) ? answer.printers : []
  // One refused entry doesn't cost the others: it has no data and drops out, so three entries with
  // one nameless give two.
  return printers.map((printer) => agentPrinter.safeParse(printer)).flatMap(({ data }) => data ?? [])
}

async function askAgent(
  bridgeUrl: string,
  path: string,
  timeoutMs: number,
): Promise<Record<string, unknown> | null> {
  try {
    const answer = await fetch(normalizeBridgeUrl(bridgeUrl) + path, {
      headers: clientHeader,
      signal: AbortSignal.timeout(timeoutMs),
    })
    // The await keeps a broken JSON body inside the try; without it the rejection would reach the
    // caller.
    return answer.ok ? await answer.json() : null
  } catch {
    // Not started, or no agent at that address.
    return null
  }
}

export async function printRawViaBridge(
  bytes: Uint8Array,
  { openDrawer = false, copies = 1, ...target }: BridgePrintOptions,
): Promise<BridgePrintResult> {
  const dataBase64 = bytesToBase64(bytes)
  const hardware = nativeHardware()
  if (hardware?.printTcp) {
    // The shell needs an address: a printer name alone isn't enough here.
    const host = target.printerHost?.trim()
    if (!host) {
      throw new Error(
        'أدخل عنوان IP لطابعة الشبكة (مثل 192.168.1.200) أو اختر «بلوتوث» لطابعات الجوال المحمولة',
      )
    }
    await hardware
      .printTcp({ host, port: target.printerPort || 9100, dataBase64, openDrawer })
      .catch(sayWhatIsWrong(host))
    return { ok: true, bytes: bytes.length, mode: 'native-tcp' }
  }
  const answer = await sendJob(
    '/print',
    { dataBase64, openDrawer, copies },
    target,
    'فشل الاتصال بوكيل الطباعة',
  )
  // The agent's own count is taken if it is a number other than 0, else the length of what was
  // sent.
  return { ok: true, bytes: Number(answer.bytes) || bytes.length, mode: String(answer.mode || 'tcp') }
}

export async function kickDrawer({ pin = 0, ...target }: BridgeKickOptions): Promise<void> {
  const hardware = nativeHardware()
  const host = target.printerHost?.trim()
  // The return below keeps a drawer opened by the shell from being kicked by the agent as well.
  if (hardware?.printTcp && host) {
    await hardware
      .printTcp({ host, port: target.printerPort || 9100, dataBase64: '', openDrawer: true })
      .catch(sayWhatIsWrong(host))
    return
  }
  await sendJob('/kick', { pin }, target, 'تعذّر فتح درج النقدية')
}

async function sendJob(
  path: string,
  job: Record<string, unknown>,
  { bridgeUrl, printerName, printerHost, printerPort, timeoutMs = jobLimitMs }: BridgeTarget,
  failure: string,
): Promise<Record<string, unknown>> {
  // Blank values become undefined, which JSON.stringify leaves out, so the agent sees only the
  // targets that were filled in.
  const body = {
    ...job,
    printerName: printerName?.trim() || undefined,
    printerHost: printerHost?.trim() || undefined,
    printerPort: printerPort || undefined,
  }
  const answer = await fetch(normalizeBridgeUrl(bridgeUrl) + path, {
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...clientHeader },
    body: JSON.stringify(body),
    signal: AbortSignal.timeout(timeoutMs),
  }).catch((error: Error) => {
    // After a timeout the job may have been printed all the same, so that text asks for a look at
    // the printer first. Other failures here mean that no answer came.
    throw new Error(error.name === 'TimeoutError' ? lateText : absentText, { cause: error })
  })
  // A body that isn't JSON counts as empty, and the error then shows the status.
  const said = await answer.json().catch(() => ({}))
  // Both must agree: status 200 with `ok: false` is still a failure, told in the agent's words if
  // it gives any.
  if (answer.ok && said?.ok === true) return said
  return sayWhatIsWrong(body.printerHost ?? '')(new Error(said?.error || `${failure} (${answer.status})`))
}

/** A printer that is off comes back as the network's own word, such as `connect EHOSTUNREACH 192.168.1.200:9100`. */
const sayWhatIsWrong =
  (host: string) =>
  (failure: Error): never => {
    // Only network codes are reworded, and only when the host is known. Any other error is thrown
    // on unchanged.
    const isAway = /\bE(HOSTUNREACH|HOSTDOWN|NETUNREACH|CONNREFUSED|CONNRESET|TIMEDOUT|NOTFOUND|PIPE)\b/
    if (!host || !isAway.test(failure.message)) throw failure
    throw new Error(`الطابعة ${host} لا تردّ — تأكد أنها تعمل وموصولة بالشبكة وأن عنوانها صحيح`, {
      cause: failure,
    })
  }

const absentText =
  'وكيل الطباعة لا يردّ على هذا الجهاز — شغّله ثم أعد المحاولة، وإن سألك المتصفح عن الوصول إليه فاسمح به'
const lateText = 'لم يردّ وكيل الطباعة في الوقت المتوقّع — تحقّق من الطابعة قبل إعادة الطباعة'
