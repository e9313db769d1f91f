import { ApiError } from '#src/core/api-error.ts'
import type { Session } from '#src/core/session.ts'

/**
 * The support team looks at the store through this session: it can only read and ends with the page. Nothing that
 * writes by itself (sync engine, outbox, preference sync) may start under it.
 */
export const isSupportPreview = (session: Session | null): boolean => Boolean(session?.claims.impersonated_by)

/** In the server's words: without a connection it cannot say them itself, and nothing may be kept for later. */
export function assertMayKeep(session: Session | null): void {
  if (!isSupportPreview(session)) return
  throw new ApiError('هذه جلسة معاينة للدعم الفني: للقراءة فقط ولا تقبل أي تعديل', 403, '42501')
}
