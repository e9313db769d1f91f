import type { Session } from '#src/core/session.ts'

/**
 * The support team looks at the store through this session: it can only read and ends with the page. Nothing that
 * writes by itself (sync engine, outbox, preference sync) may start under it.
 */
export const isSupportPreview = (session: Session | null): boolean => Boolean(session?.claims.impersonated_by)
