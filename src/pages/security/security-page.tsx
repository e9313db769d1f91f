/*
 * Puts together the security page: the current session with its password button, the devices, the
 * passkeys, the authenticator panel, a fixed list of protections, recent events, support and
 * account deletion. The page itself holds no state and passes nothing down; its sections look
 * after their own data. Only the session card is written out here, and it reads the session from
 * the app store and opens the password dialog.
 */
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { sessionDisplayName, sessionEmail, sessionRole } from '#src/core/session.ts'
import { SupportCard } from '#src/domain/support/support-card.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader, SectionCard } from '#src/ui/card.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { AccountDeletion } from './account-deletion.tsx'
import { ChangePasswordDialog } from './change-password-dialog.tsx'
import { DevicesPanel } from './devices-panel.tsx'
import { PasskeysPanel } from './passkeys-panel.tsx'
import { SecurityEvents } from './security-events.tsx'
import { TotpPanel } from './totp-panel.tsx'

/** Everybody's own way in, and the store's devices for those who look after them. */
export default function SecurityPage() {
  // The sections don't depend on each other's results, so one that is still loading or has failed
  // leaves the others usable.
  return (
    <Page>
      <PageHeader title="الأمان" />
      <SectionCard icon="badge" title="الجلسة الحالية">
        <CurrentSession />
      </SectionCard>
      <SectionCard icon="devices" title="الأجهزة">
        <DevicesPanel />
      </SectionCard>
      <SectionCard icon="fingerprint" title="مفاتيح المرور (بصمة / وجه)">
        <PasskeysPanel />
      </SectionCard>
      <SectionCard icon="shield" title="التحقق الثنائي (تطبيق المصادقة)">
        <TotpPanel />
      </SectionCard>
      <SectionCard icon="security" title="الحماية المفعّلة">
        <ul className="flex flex-col gap-3">
          {protections.map(({ icon, text }) => (
            <li key={icon} className="flex gap-3 text-sm">
              <Icon name={icon} size={18} className="mt-0.5 shrink-0 text-accent-ink" />
              {text}
            </li>
          ))}
        </ul>
      </SectionCard>
      <SecurityEvents />
      <SupportCard />
      <AccountDeletion />
    </Page>
  )
}

/**
 * Plain text for display; nothing here is read from a setting or switches anything on. Declared
 * below the page that uses it, which works because the page reads it only when it renders, after
 * the module has run. The icon is also the React key, so each entry needs a different one.
 */
const protections: readonly { icon: IconName; text: string }[] = [
  {
    icon: 'lock',
    text: 'كلمات المرور مجزّأة داخل القاعدة (scrypt) — لا تُخزَّن نصاً أبداً، والدخول عبر خادم الهوية بجلسات موقّعة (JWT)',
  },
  { icon: 'shield', text: 'عزل المتجر على مستوى الصفوف (RLS): كل استعلام مقيَّد بمتجرك تلقائياً' },
  {
    icon: 'history',
    text: 'سجل النشاط محفوظ داخل قاعدة المتجر السحابية — لا يُعدَّل ولا يُحذف من المتصفح',
  },
]

function CurrentSession() {
  // Can be empty, and the card still draws: the name becomes a dash and the line with the email
  // and role is left out.
  const session = useAppStore((state) => state.session)
  const [isOpen, setIsOpen] = useState(false)
  const name = session ? sessionDisplayName(session) : '-'
  // An account that signs in through a provider or a key alone has none.
  const hasPassword = session?.user.has_password !== false
  // Only an explicit false counts as having no password. If the session is missing or doesn't say,
  // the dialog asks for the current one. The first letter is taken by spreading the trimmed name,
  // which splits by code point, so a character made of two UTF-16 units isn't cut in half; a blank
  // name gives the question mark. The dialog is mounted only while open, so each opening starts
  // with empty fields and takes hasPassword afresh.
  return (
    <div className="flex flex-wrap items-center gap-3">
      <span
        aria-hidden
        translate="no"
        className="flex size-11 shrink-0 items-center justify-center rounded-full bg-primary font-bold text-lg text-on-primary"
      >
        {[...name.trim()][0] ?? '؟'}
      </span>
      <div className="min-w-0 flex-1 basis-52">
        <p className="font-bold">
          <Name>{name}</Name>
        </p>
        {session && (
          <p className="truncate text-secondary text-xs">
            <bdi dir="ltr">{sessionEmail(session)}</bdi> • {roleLabel(sessionRole(session))}
          </p>
        )}
      </div>
      <Button icon="lock" onClick={() => setIsOpen(true)}>
        {hasPassword ? 'تغيير كلمة المرور' : 'تعيين كلمة مرور للحساب'}
      </Button>
      {isOpen && <ChangePasswordDialog requireCurrent={hasPassword} onClose={() => setIsOpen(false)} />}
    </div>
  )
}
