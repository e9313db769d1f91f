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

/** An answer that breaks off in the middle may never end, and must not hold up everything behind it. */
export function withinTime<T>(host: Host, work: Promise<T>, ms = 60_000): Promise<T> {
  return new Promise((resolve, reject) => {
    const cancel = host.after(ms, () => reject(new ApiError(offlineOperationMessage, null, 'network')))
    work.then(resolve, reject).finally(cancel)
  })
}
