import { ApiError, offlineOperationMessage } from '#src/core/api-error.ts'
import type { Host } from './host.ts'

/** The server was not reached at all: a document may be queued. */
export function isConnectivityError(error: unknown): boolean {
  return error instanceof ApiError && (error.status === null || error.code === 'offline')
}

/** Transient: the same posting may succeed later. Rejection: the server has looked at it and said no. */
export function classifySyncError(error: unknown): 'transient' | 'rejection' {
  if (!(error instanceof ApiError) || error.status === null) return 'transient'
  return error.status >= 500 || [401, 408, 429].includes(error.status) ? 'transient' : 'rejection'
}

export function failureCode(error: unknown): string {
  if (!(error instanceof ApiError)) return 'unexpected'
  return error.code || (error.status === null ? 'network' : String(error.status))
}

export const failureMessage = (error: unknown, unnamed = 'خطأ غير متوقع أثناء الترحيل'): string =>
  (error instanceof Error ? error.message : typeof error === 'string' ? error : '') || unnamed

/** What a failure of the browser's own database means to whoever stands at the till, and what to do about it. */
export function storageFailure(error: unknown): ApiError {
  if (error instanceof ApiError) return error
  const isFull = /quota/i.test(`${error} ${(error as { inner?: unknown } | null)?.inner}`)
  return new ApiError(
    isFull
      ? 'امتلأت مساحة التخزين في هذا الجهاز — احذف ما لا تحتاجه من ملفاته ثم أعد المحاولة'
      : 'تعذّر الحفظ على هذا الجهاز — أغلق المتصفح وافتحه من جديد، ولا تستخدم نافذة التصفح الخاص',
    507,
    'storage',
    error,
  )
}

/** For what has to be written on this device while somebody waits. */
export const onDevice = <T>(host: Host, writing: Promise<T>): Promise<T> =>
  withinTime(host, writing, 10_000, new Error('The local database does not answer')).catch((failure) => {
    throw storageFailure(failure)
  })

/** An answer that breaks off in the middle may never end, and must not hold up everything behind it. */
export function withinTime<T>(
  host: Host,
  work: Promise<T>,
  ms = 60_000,
  tooLate: Error = new ApiError(offlineOperationMessage, null, 'network'),
): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = host.after(ms, () => reject(tooLate))
    work.then(resolve, reject).finally(cancel)
  })
}
