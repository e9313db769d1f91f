import { z } from 'zod'

export const emailSchema = z.email('أدخل بريداً إلكترونياً صحيحاً')

/** The number as people dial it; empty for a text without digits. */
export function formatSupportWhatsapp(text: string): string {
  const digits = text.replace(/\D/g, '')
  return digits && `+${digits}`
}

type Surroundings = {
  /** The cloud that a native shell talks to; null in a browser. */
  nativeOrigin: string | null
  page: Pick<Location, 'protocol' | 'hostname' | 'port'>
  siteDomain: string
  sitePort: number | null
  cloudOrigin: string
}

/** Where the platform's account pages are, from which Google and Microsoft sign-ins start. */
export function portalOrigin(input: Surroundings): string {
  const { nativeOrigin, page, siteDomain, sitePort, cloudOrigin } = input
  if (nativeOrigin !== null) return nativeOrigin
  if (/^(localhost|127\.0\.0\.1|.*\.localhost)$/.test(page.hostname)) {
    const port = sitePort ?? page.port
    return `${page.protocol}//localhost${port ? `:${port}` : ''}`
  }
  const domain = siteDomain.split(':')[0] || new URL(cloudOrigin).hostname
  return sitePort ? `${page.protocol}//${domain}:${sitePort}` : `https://${domain}`
}

export function forgotPasswordAddress(portal: string, email: string): string {
  const typed = email.trim()
  const known = emailSchema.safeParse(typed).success
  return `${portal}/forgot${known ? `?email=${encodeURIComponent(typed)}` : ''}`
}

/** Keeps an address or a name of mixed direction together, and apart from the sentence round it. */
export const isolated = (text: string): string => `\u2068${text.replaceAll(' ', '\u00a0')}\u2069`

/** What stands in a person's round badge. */
export function staffInitial({ displayName, email }: { displayName: string; email: string }): string {
  // untranslated: the initial of the Arabic word for staff member
  return ([...displayName.trim()][0] ?? [...email][0] ?? 'م').toUpperCase()
}
