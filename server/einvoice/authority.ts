import { z } from 'zod'
import { Refusal } from '../refusal.ts'

export type Environment = 'mock' | 'sandbox' | 'simulation' | 'production'

/** What the authority gives a unit: its certificate, twice in base64, and the password that belongs to it. */
export interface Credentials {
  token: string
  password: string
}

/** A signed document as it travels. */
export interface Sent {
  xml: string
  hash: string
  uuid: string
  isStandard: boolean
}

export interface Remark {
  code: string | null
  message: string
}

export interface Verdict {
  status: 'cleared' | 'reported' | 'warning' | 'rejected' | 'pending'
  errors: Remark[]
  warnings: Remark[]
  /** The invoice with the authority's own stamp and QR code. */
  clearedXml?: string
  /** It takes nothing under this certificate any more. */
  isUnknownUnit?: boolean
}

/** The one way to the tax authority's gateway. `address` is a setting: each environment is a folder below it. */
export interface Authority {
  /** The certificate for the trial documents, in exchange for the one-time code. */
  requestTrialCertificate(request: string, code: string): Promise<Credentials & { requestId: string }>
  checkTrialDocument(credentials: Credentials, document: Sent): Promise<void>
  requestCertificate(trial: Credentials & { requestId: string }): Promise<Credentials>
  /** Never fails: a document that the authority did not answer for stays pending. */
  submit(credentials: Credentials, document: Sent): Promise<Verdict>
}

interface Reply {
  status: number
  answer: unknown
}

const folders = { sandbox: 'developer-portal', simulation: 'simulation', production: 'core' }

export function authorityAt(address: string, environment: Exclude<Environment, 'mock'>): Authority {
  const base = `${address}/${folders[environment]}`
  const call = async (path: string, body: object, headers: Record<string, string>): Promise<Reply> => {
    const response = await fetch(`${base}${path}`, {
      method: 'POST',
      headers: {
        Accept: 'application/json',
        'Accept-Language': 'ar',
        'Accept-Version': 'V2',
        'Content-Type': 'application/json',
        ...headers,
      },
      body: JSON.stringify(body),
      redirect: 'manual',
      signal: AbortSignal.timeout(15_000),
    })
    return { status: response.status, answer: await response.json().catch(() => ({})) }
  }
  /** For the steps of a registration, which somebody waits for. */
  const ask = async (path: string, body: object, headers: Record<string, string>): Promise<unknown> => {
    const { status, answer } = await call(path, body, headers).catch(() => ({ status: 0, answer: {} }))
    if (status >= 200 && status < 300) return answer
    if (status === 0 || status === 429 || status >= 500) throw unreachable()
    const said = remarksOf(answer).map(({ message }) => message)
    throw refused(said.join(' · ') || String(status))
  }
  return {
    async requestTrialCertificate(request, code) {
      const csr = Buffer.from(request).toString('base64')
      const issued = issuedCertificate(await ask('/compliance', { csr }, { OTP: code }))
      return { token: issued.binarySecurityToken, password: issued.secret, requestId: issued.requestID }
    },
    async checkTrialDocument(credentials, document) {
      const answer = readAnswer(await ask('/compliance/invoices', bodyOf(document), basic(credentials)))
      if (!isVerdict(answer)) throw unreachable()
      const [fault] = plain(answer?.validationResults?.errorMessages)
      if (fault) throw refused(fault.message)
    },
    async requestCertificate(trial) {
      const body = { compliance_request_id: trial.requestId }
      const issued = issuedCertificate(await ask('/production/csids', body, basic(trial)))
      return { token: issued.binarySecurityToken, password: issued.secret }
    },
    async submit(credentials, document) {
      const send = (path: string, clearance: string) =>
        call(path, bodyOf(document), { ...basic(credentials), 'Clearance-Status': clearance })
      const report = () => send('/invoices/reporting/single', '0')
      try {
        if (!document.isStandard) return verdictOf(await report(), document)
        const cleared = await send('/invoices/clearance/single', '1')
        // While the authority has switched clearance off, it is told of these invoices like of all others.
        return verdictOf(cleared.status === 303 ? await report() : cleared, document)
      } catch {
        return waiting([{ code: null, message: outOfReach }])
      }
    },
  }
}

/** For a store that tries e-invoicing out: takes every document at once and reaches nobody. */
export const acceptEverything = ({ isStandard }: Sent): Verdict => ({
  status: isStandard ? 'cleared' : 'reported',
  errors: [],
  warnings: [],
})

const unreachable = () =>
  new Refusal('تعذّر الوصول إلى منصة «فاتورة» — حاول بعد قليل', { status: 424, code: 'authority_unreachable' })

/** Of documents, which go again by themselves. */
const outOfReach = 'منصة «فاتورة» لا تستجيب'
const unknownUnit = 'لم تعد الهيئة تقبل شهادة المتجر — جدّدها في الإعدادات'

const refused = (said: string) =>
  new Refusal(`رفضت هيئة الزكاة والضريبة والجمارك الطلب: ${said}`, { status: 422, code: 'authority_refused' })

const bodyOf = ({ xml, hash, uuid }: Sent) => ({
  invoiceHash: hash,
  uuid,
  invoice: Buffer.from(xml).toString('base64'),
})

const basic = ({ token, password }: Credentials) => ({
  Authorization: `Basic ${Buffer.from(`${token}:${password}`).toString('base64')}`,
})

const issued = z.object({
  requestID: z.coerce.string(),
  binarySecurityToken: z.string().min(1),
  secret: z.string().min(1),
})

function issuedCertificate(answer: unknown): z.output<typeof issued> {
  const parsed = issued.safeParse(answer)
  if (parsed.success) return parsed.data
  throw refused(remarksOf(answer)[0]?.message ?? 'لم تُصدر شهادة')
}

const words = z
  .unknown()
  .transform((said) => (typeof said === 'string' ? said : (JSON.stringify(said) ?? '')))
const remark = z.union([
  z.string().transform((message) => ({ code: null, message })),
  z.object({ code: z.coerce.string().nullish(), message: words }),
])
const listed = z.array(remark).nullish().catch(null)
const said = z.string().nullish().catch(null)
const answered = z.object({
  validationResults: z.object({ errorMessages: listed, warningMessages: listed }).nullish().catch(null),
  reportingStatus: said,
  clearanceStatus: said,
  errors: listed,
  message: said,
  clearedInvoice: said,
})

const readAnswer = (answer: unknown) => answered.safeParse(answer).data
/** A provider's web page, which can come with any status, has none of these. */
const isVerdict = (read: ReturnType<typeof readAnswer>) =>
  Boolean(read?.validationResults || read?.reportingStatus || read?.clearanceStatus)
const plain = (list: z.output<typeof listed>): Remark[] =>
  (list ?? []).map(({ code, message }) => ({ code: code ?? null, message }))

/** Why it said no, in whichever place it put that. */
function remarksOf(answer: unknown): Remark[] {
  const read = readAnswer(answer)
  const all = [...plain(read?.validationResults?.errorMessages), ...plain(read?.errors)]
  return all.length === 0 && read?.message ? [{ code: null, message: read.message }] : all
}

const waiting = (errors: Remark[]): Verdict => ({ status: 'pending', errors, warnings: [] })

function verdictOf({ status, answer }: Reply, { isStandard }: Sent): Verdict {
  const read = readAnswer(answer)
  const warnings = plain(read?.validationResults?.warningMessages)
  // Known to it already: the answer to an earlier try was lost.
  const isRepeat = status === 208 || status === 409
  if ((status >= 200 && status < 300 && isVerdict(read)) || isRepeat) {
    const clearedXml = read?.clearedInvoice && Buffer.from(read.clearedInvoice, 'base64').toString('utf8')
    const accepted = isStandard ? 'cleared' : 'reported'
    return {
      status: status === 202 || warnings.length > 0 ? 'warning' : accepted,
      errors: plain(read?.validationResults?.errorMessages),
      warnings,
      ...(clearedXml && { clearedXml }),
    }
  }
  const errors = remarksOf(answer)
  // Only its own word about the document is final. A certificate that it does not know, too many requests or a fault of
  // its own say nothing about the document.
  const isAboutIt = status === 413 || ((status === 400 || status === 422) && errors.length > 0)
  if (isAboutIt) return { status: 'rejected', errors, warnings }
  const code = String(status)
  if (status === 401) return { ...waiting([{ code, message: unknownUnit }, ...errors]), isUnknownUnit: true }
  return waiting(errors.length > 0 ? errors : [{ code, message: outOfReach }])
}
