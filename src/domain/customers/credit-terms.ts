/** Days until a credit sale to this customer is due; `fallback` are the store's own. */
export function customerTermsDays(
  attrs: Readonly<Record<string, unknown>> | null | undefined,
  fallback: number,
): number {
  const own = attrs?.terms_days
  const days = typeof own === 'number' || typeof own === 'string' ? Number(own) : Number.NaN
  return Number.isFinite(days) && days > 0 ? Math.round(days) : fallback
}

/** Whoever is late by more days than the store puts up with gets no new debt; a limit of 0 holds nobody back. */
export const isHeld = (daysLate: number | null, holdDays: number): boolean =>
  holdDays > 0 && (daysLate ?? 0) > holdDays
