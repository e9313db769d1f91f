/** What a stand-in for the sign-in service answers to a path: a status with a body, or nothing at all (no line). */
export type Answer = { status?: number; body?: unknown } | 'unreachable'

export type SentRequest = { path: string; body: Record<string, unknown>; bearer: string }

/** A sign-in service that says what the test wants, for failures that the real one cannot be brought to. */
export function signInService(answers: Record<string, Answer | ((sent: SentRequest) => Answer)>) {
  const requests: SentRequest[] = []
  return {
    answers,
    requests,
    async fetch(input: string | URL | Request, init: RequestInit = {}): Promise<Response> {
      const { pathname, search } = new URL(String(input), 'http://till.test')
      const path = pathname.replace('/auth/v1', '') + search
      const bearer = new Headers(init.headers).get('Authorization')?.replace('Bearer ', '') ?? ''
      const sent = { path, body: JSON.parse(String(init.body ?? '{}')), bearer }
      requests.push(sent)
      const rule = answers[path]
      const answer = typeof rule === 'function' ? rule(sent) : (rule ?? { status: 404 })
      if (answer === 'unreachable') throw new TypeError('Failed to fetch')
      return new Response(JSON.stringify(answer.body ?? {}), { status: answer.status ?? 200 })
    },
  }
}

const encode = (value: unknown) =>
  btoa(String.fromCharCode(...new TextEncoder().encode(JSON.stringify(value))))
    .replaceAll('+', '-')
    .replaceAll('/', '_')
    .replaceAll('=', '')

/** Unsigned: only the page reads it. */
export const accessToken = (claims: object): string =>
  `${encode({ alg: 'none' })}.${encode(claims)}.signature`

/** A session of somebody of the store `s1`, as the service gives it. */
export function tokenAnswer(person: {
  id: string
  email?: string
  name?: string
  role?: string
  storeId?: string
}) {
  const { id, email = `${id}@noor.test`, name = id, role = 'cashier', storeId = 's1' } = person
  const app_metadata = { role, tenant_id: storeId, tenant_slug: 'noor', display_name: name }
  return {
    access_token: accessToken({ sub: id, email, app_metadata, session_id: `session-${id}`, iat: Date.now() }),
    refresh_token: `refresh-${id}`,
    expires_in: 3600,
    user: { id, email, user_metadata: {} },
  }
}
