import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'

export type SignInLink = {
  kind: 'impersonate' | 'sso_ticket' | 'oauth_ticket' | 'oauth_error'
  value: string
}

/** A sign-in that the page's address carries behind its `#`. */
export function readSignInLink(fragment: string): SignInLink | null {
  const [, kind, text = ''] =
    /^#(impersonate|sso_ticket|oauth_ticket|oauth_error)=(.*)$/s.exec(fragment) ?? []
  if (!kind) return null
  return { kind: kind as SignInLink['kind'], value: decode(text).trim() }
}

function decode(text: string): string {
  try {
    return decodeURIComponent(text)
  } catch {
    return text
  }
}

/** Reads the link and takes it out of the address at once, so that it neither stays in the history nor runs again. */
export function takeSignInLink(): SignInLink | null {
  const page = globalThis.location
  const link = readSignInLink(page?.hash ?? '')
  if (link) globalThis.history.replaceState(globalThis.history.state, '', page.pathname + page.search)
  return link
}

const pendingEnrolment = 'vantu_pending_bio_enroll'

/** While a sign-in with Google or Microsoft is on its way: it is to end with a fingerprint key. The page may be left for it. */
export const awaitEnrolment = (wanted: boolean): boolean =>
  writeStoredText(pendingEnrolment, wanted ? '1' : null, 'session')

export function takePendingEnrolment(): boolean {
  const pending = readStoredText(pendingEnrolment, 'session') === '1'
  awaitEnrolment(false)
  return pending
}
