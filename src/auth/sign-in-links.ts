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
