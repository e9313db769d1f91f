/** A request to the sign-in service that carries the store, and the device where a session comes of it. */
export type SignInCall = (
  path: string,
  body: Record<string, unknown>,
  options?: { withDevice?: boolean; timeoutMs?: number },
) => Promise<unknown>
