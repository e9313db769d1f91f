/** What a failure says of itself. The native shells throw plain records with a message. */
export function failureMessage(failure: unknown, otherwise: string): string {
  const message = (failure as { message?: unknown } | null | undefined)?.message
  return (typeof message === 'string' && message) || otherwise
}
