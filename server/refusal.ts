/** How the server says no: an Arabic sentence for the person, a code for the program, always a 4xx. */
export class Refusal extends Error {
  readonly status: number
  readonly code: string
  readonly details: unknown

  constructor(message: string, options: { status?: number; code?: string; details?: unknown } = {}) {
    super(message)
    this.name = 'Refusal'
    this.status = options.status ?? 400
    this.code = options.code ?? 'refused'
    this.details = options.details ?? null
  }
}

export const forbidden = (message = 'ليس لديك صلاحية لهذه العملية') =>
  new Refusal(message, { status: 403, code: '42501' })

export const readOnlyPreview = () => forbidden('هذه جلسة معاينة للدعم الفني: للقراءة فقط ولا تقبل أي تعديل')

export const notFound = (message = 'السجل غير موجود') =>
  new Refusal(message, { status: 404, code: 'PGRST116' })
