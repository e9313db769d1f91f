/*
 * Renders the foot of the login page from two sources: the brand in use gives the contacts, legal
 * links and credit line, and the platform settings give the maintenance notice. Each block appears
 * only when its value is there, so a brand with nothing filled in leaves an almost empty footer.
 */
import { useBrand, useBrandStore } from '#src/core/brand/brand.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { formatSupportWhatsapp } from './login-rules.ts'

/**
 * Shared by the links that open a new tab; `noreferrer` also keeps the opened page from reaching
 * this one through `window.opener`.
 */
const outside = { target: '_blank', rel: 'noreferrer' } as const

/** Whom to ask when signing in does not work. */
export function SupportFooter() {
  const { support, legal, showPoweredBy, poweredByText } = useBrand()
  // The platform's, and not the store's, whose settings leave with whoever signs out.
  const maintenance = useBrandStore(({ platformSettings }) => platformSettings.maintenance_notice?.trim())
  // A non-empty result must begin with one character that is not part of the number proper: the
  // link cuts it off with `slice(1)`, as wa.me takes digits alone, while the label shows the text
  // whole.
  const whatsapp = formatSupportWhatsapp(support.whatsapp)
  // A maintenance notice of mere spaces is trimmed to an empty text and hidden. The dot between
  // phone and e-mail needs both of them.
  return (
    <footer
      data-testid="login-support"
      className="mx-auto flex w-full max-w-sm flex-col gap-2 text-center text-secondary text-xs"
    >
      {maintenance && (
        <Notice kind="warning" className="mb-2 text-start">
          {maintenance}
        </Notice>
      )}
      {whatsapp && (
        <a
          {...outside}
          data-testid="login-whatsapp-support"
          href={`https://wa.me/${whatsapp.slice(1)}`}
          className="touch-target mx-auto inline-flex items-center gap-1.5 font-semibold text-accent-ink hover:underline"
        >
          <Icon name="whatsapp" size={16} />
          <span>واتساب الدعم الفني</span>
          <span className="num">{whatsapp}</span>
        </a>
      )}
      {(support.phone || support.email) && (
        <p className="flex flex-wrap justify-center gap-x-1.5">
          <span>الدعم الفني:</span>
          {support.phone && <span className="num">{support.phone}</span>}
          {support.phone && support.email && <span>·</span>}
          {support.email && <span dir="ltr">{support.email}</span>}
        </p>
      )}
      {(legal.termsUrl || legal.privacyUrl) && (
        <p className="flex justify-center gap-4">
          {legal.termsUrl && (
            <a {...outside} href={legal.termsUrl} className="hover:underline">
              الشروط والأحكام
            </a>
          )}
          {legal.privacyUrl && (
            <a {...outside} href={legal.privacyUrl} className="hover:underline">
              سياسة الخصوصية
            </a>
          )}
        </p>
      )}
      {showPoweredBy && (
        <p data-testid="powered-by" className="text-hint">
          {poweredByText}
        </p>
      )}
    </footer>
  )
}
