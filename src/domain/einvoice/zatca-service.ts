import { z } from 'zod'
import { answerWithin } from '#src/core/answer-within.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { currentCountry } from '#src/core/current-country.ts'
import { rpcObject, rpcRows } from '#src/core/rpc.ts'
import type { ZatcaConfig, ZatcaDocumentStatus } from './unit.ts'

const count = z.number().catch(0)
const text = z
  .string()
  .nullish()
  .transform((value) => value ?? '')
const zatcaCounts = z.object({
  total: count,
  cleared: count,
  reported: count,
  warning: count,
  pending: count,
  rejected: count,
})
export type ZatcaCounts = z.output<typeof zatcaCounts>

const address = z.object({
  city: text,
  district: text,
  street: text,
  building_no: text,
  additional_no: text,
  postal_code: text,
})

const zatcaDevice = z.object({
  organization_name: text,
  organization_unit: text,
  vat_number: text,
  cr_number: text,
  invoice_type_flag: text,
  environment: text,
  national_address: address,
  egs_serial: text,
  last_icv: count,
  onboarded_at: text,
  common_name: text,
  has_compliance_csid: z.boolean().catch(false),
  has_production_csid: z.boolean().catch(false),
  last_pih: text,
})
export type ZatcaDevice = z.output<typeof zatcaDevice>

const zatcaStatusSummary = z.object({
  onboarded: z.boolean().catch(false),
  counts: zatcaCounts,
  device: zatcaDevice.nullable().catch(null),
})
export type ZatcaStatusSummary = z.output<typeof zatcaStatusSummary>

const zatcaDocumentRow = z.object({
  id: z.string(),
  status: z.string(),
  doc_type: z.string(),
  subtype: z.string(),
  icv: z.number(),
  invoice_number: text,
  invoice_hash: text,
  created_at: text,
})
export type ZatcaDocumentRow = z.output<typeof zatcaDocumentRow>

const remarks = z.array(z.object({ code: text, message: text })).catch([])
export type ZatcaRemark = z.output<typeof remarks>[number]

const zatcaDocumentDetail = z.object({
  invoice_number: text,
  signed_xml: text,
  qr: text,
  uuid: text,
  icv: z.number(),
  invoice_hash: text,
  pih: text,
  errors: remarks,
  warnings: remarks,
})
export type ZatcaDocumentDetail = z.output<typeof zatcaDocumentDetail>

const zatcaSignResult = z.object({
  status: z.string(),
  already_signed: z.boolean().catch(false),
  /** Null while the authority has not cleared the invoice of a business. */
  qr: z.string().nullable().catch(null),
})
export type ZatcaSignResult = z.output<typeof zatcaSignResult>

const zatcaRetryResult = z.object({ retried: count, succeeded: count })
export type ZatcaRetryResult = z.output<typeof zatcaRetryResult>

/** How long a till trusts what it knows of the store's registration. */
export const zatcaOnboardedTtlMs = 60_000
/** The receipt waits this long for its QR code; then it prints with the till's own. */
const receiptPatienceMs = 2000
/** The authority answers some eight questions during a registration. */
const longCallMs = 90_000

interface Onboarded {
  onboarded: boolean
  expiresAt: number
  rev: number
}

const zatcaOnboardedCache = new WeakMap<ApiClient, Onboarded>()
/** Raised before every change of the registration: what was known before it counts no more. */
let zatcaCacheRevision = 0

function remember(api: ApiClient, { onboarded }: ZatcaStatusSummary, since = Date.now()): Onboarded {
  const known = { onboarded, expiresAt: since + zatcaOnboardedTtlMs, rev: zatcaCacheRevision }
  zatcaOnboardedCache.set(api, known)
  return known
}

const readSummary = rpcObject('zatca_status_summary', zatcaStatusSummary)
const saveConfig = rpcObject('zatca_save_config', zatcaStatusSummary)
const resetOnboarding = rpcObject('zatca_reset_onboarding', zatcaStatusSummary)
const listInvoices = rpcRows('zatca_list_invoices', zatcaDocumentRow)
const getInvoiceXml = rpcObject('zatca_get_invoice_xml', zatcaDocumentDetail)

async function call<T>(
  api: ApiClient,
  path: string,
  body: object,
  schema: z.ZodType<T>,
  timeoutMs?: number,
): Promise<T> {
  const parsed = schema.safeParse(await api.auth(`/zatca${path}`, body, timeoutMs ? { timeoutMs } : {}))
  if (parsed.success) return parsed.data
  throw new ApiError('رد غير متوقع من الخادم', 500, 'bad_response', parsed.error.issues)
}

type Kind = 'sale' | 'refund'

/** The store's registration with the tax authority and its signed documents. */
export const zatcaService = {
  async statusSummary(api: ApiClient): Promise<ZatcaStatusSummary> {
    const summary = await readSummary(api)
    remember(api, summary)
    return summary
  },

  async saveConfig(api: ApiClient, config: ZatcaConfig): Promise<ZatcaStatusSummary> {
    zatcaCacheRevision += 1
    const summary = await saveConfig(api, { p: config })
    remember(api, summary)
    return summary
  },

  listInvoices: (
    api: ApiClient,
    { status = null, limit = 50 }: { status?: ZatcaDocumentStatus | null; limit?: number } = {},
  ): Promise<ZatcaDocumentRow[]> => listInvoices(api, { p_status: status, p_limit: limit }),

  getInvoiceXml: (api: ApiClient, id: string): Promise<ZatcaDocumentDetail> =>
    getInvoiceXml(api, { p_id: id }),

  async resetOnboarding(
    api: ApiClient,
    environment: ZatcaConfig['environment'] | null = null,
  ): Promise<ZatcaStatusSummary> {
    zatcaCacheRevision += 1
    const summary = await resetOnboarding(api, { p_environment: environment })
    remember(api, summary)
    return summary
  },

  async onboard(api: ApiClient, otp: string): Promise<ZatcaStatusSummary> {
    zatcaCacheRevision += 1
    const answer = await api.auth('/zatca/onboard', { otp: otp.trim() }, { timeoutMs: longCallMs })
    const parsed = zatcaStatusSummary.extend({ onboarded: z.boolean() }).safeParse(answer)
    if (!parsed.success) return this.statusSummary(api)
    remember(api, parsed.data)
    return parsed.data
  },

  /** With `refusedId`, the document that the authority has refused is followed by another, made anew. */
  sign: (api: ApiClient, kind: Kind, id: string, refusedId?: string): Promise<ZatcaSignResult> =>
    call(api, '/sign', { kind, id, refused_id: refusedId }, zatcaSignResult),

  /** For a document that was just posted. Never fails and never keeps a receipt waiting: the server signs it anyway. */
  async signSafe(api: ApiClient, kind: Kind, id: string): Promise<ZatcaSignResult | null> {
    if (!currentCountry().isSaudi) return null
    const signed = async () => ((await isOnboarded(api)) ? this.sign(api, kind, id) : null)
    return answerWithin(
      receiptPatienceMs,
      signed().catch(() => null),
      null,
    )
  },

  retryPending: (api: ApiClient): Promise<ZatcaRetryResult> =>
    call(api, '/retry', {}, zatcaRetryResult, longCallMs),
}

async function isOnboarded(api: ApiClient): Promise<boolean> {
  const known = zatcaOnboardedCache.get(api)
  const now = Date.now()
  if (known && known.rev === zatcaCacheRevision && known.expiresAt > now) return known.onboarded
  return remember(api, await readSummary(api), now).onboarded
}
