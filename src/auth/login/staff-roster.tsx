/*
 * Shows a sign-in button for each visible staff card, and lets cards be hidden and brought back. A
 * press on a card goes to signIn.withCard. Hiding and restoring change the stored cards first,
 * then schedule a vault save and call readCards, through which quick gets its new lists. Only the
 * managing switch is kept here, and while signIn.busy is set the buttons are disabled.
 */
import { useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { useOnline } from '#src/core/app-store.ts'
import type { BiometricStaffRecord } from '#src/core/session-manager.ts'
import { scheduleVaultSave } from '#src/offline/recovery-vault.ts'
import { Spinner } from '#src/ui/button.tsx'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { toast } from '#src/ui/toast.tsx'
import { hideBiometricStaff, unhideBiometricStaff } from '../biometric-staff.ts'
import { cardsWithoutLine } from '../offline-ways.ts'
import { isolated, staffInitial } from './login-rules.ts'
import type { QuickSignIn } from './use-quick-sign-in.ts'
import type { SignIn } from './use-sign-in.ts'

export interface StaffRosterProps {
  slug: string
  quick: QuickSignIn
  signIn: SignIn
}

/** The staff who sign in on this device with one touch. */
export function StaffRoster({ slug, quick, signIn }: StaffRosterProps) {
  const { visible, hidden, readCards } = quick
  const online = useOnline()
  // Adds a hide button beside each card; the cards themselves can still be used to sign in
  // meanwhile.
  const [managing, setManaging] = useState(false)
  const blocked = signIn.busy !== null

  // Hides one card, found by its credentialId, after the person has agreed. A refusal leaves both
  // the stored cards and the managing mode as they were.
  async function hide(card: BiometricStaffRecord) {
    const confirmed = await confirmDialog({
      title: 'إخفاء اختصار الموظف من شاشة الدخول',
      body: `سيُخفى اختصار «${card.displayName}» من الشاشة مؤقتاً ولن تُحذف بصمته المسجّلة — يمكنك إظهاره مجدداً بضغطة زر دون إعادة تسجيل البصمة.`,
      confirmLabel: 'إخفاء مؤقت',
    })
    if (!confirmed) return
    hideBiometricStaff(card.credentialId)
    // visible is still the list from before the hiding, so a length of 1 means that the last card
    // has just gone. The button that ends managing disappears with it, and without this reset
    // restored cards would come back with their hide buttons showing.
    if (visible.length === 1) setManaging(false)
    scheduleVaultSave()
    // Has to follow the change: the lists in quick were read before it and would go on showing the
    // hidden card.
    readCards()
  }

  function showHidden() {
    // Works by slug and not by card, which is why one button serves the whole hidden list.
    unhideBiometricStaff(slug)
    scheduleVaultSave()
    readCards()
    toast.success('تمت استعادة بطاقات البصمة المخفية فوراً دون الحاجة لإعادة التسجيل')
  }

  return (
    <section
      data-testid="biometric-staff-roster"
      aria-label="الدخول السريع بالبصمة"
      className="overflow-hidden rounded-xl border border-border"
    >
      <header className="flex items-center gap-3 bg-surface-variant/60 px-3.5 py-2.5">
        <Icon name="fingerprint" size={24} className="text-accent-ink" />
        <div className="min-w-0 flex-1">
          <h2 className="font-bold text-sm">الدخول السريع بالبصمة</h2>
          <p className="text-secondary text-xs">{rosterHint(visible, online)}</p>
        </div>
        {visible.length > 0 && (
          <button
            type="button"
            data-testid="biometric-manage-toggle"
            aria-pressed={managing}
            disabled={blocked}
            onClick={() => setManaging(!managing)}
            className="btn btn-ghost btn-sm touch-target"
          >
            {managing ? 'تم' : 'إدارة'}
          </button>
        )}
      </header>
      {visible.length > 0 && (
        <ul className="max-h-72 divide-y divide-border/70 overflow-y-auto border-border border-t">
          {visible.map((card) => (
            <li key={card.credentialId} className="flex items-center">
              <StaffCard card={card} signIn={signIn} />
              {managing && (
                <button
                  type="button"
                  data-testid={`biometric-staff-hide-${card.credentialId}`}
                  disabled={blocked}
                  onClick={() => void hide(card)}
                  className="btn btn-outline btn-sm touch-target me-3"
                >
                  إخفاء
                </button>
              )}
            </li>
          ))}
        </ul>
      )}
      {hidden.length > 0 && (
        <button
          type="button"
          data-testid="biometric-unhide-btn"
          disabled={blocked}
          onClick={showHidden}
          className="flex min-h-10 w-full items-center justify-center gap-2 border-border border-t px-3.5 font-bold text-accent-ink text-xs hover:bg-surface-variant disabled:opacity-55"
        >
          <Icon name="fingerprint" size={16} />
          <span>{`إظهار الحسابات المخفية (${hidden.length})`}</span>
        </button>
      )}
    </section>
  )
}

/**
 * Picks the line under the heading, and the order of the cases matters. An empty list has no cards
 * that work offline either, so without the first case a device whose cards are all hidden would be
 * told that it needs a connection.
 */
function rosterHint(visible: readonly BiometricStaffRecord[], online: boolean): string {
  if (visible.length === 0)
    return 'اختصارات الموظفين مخفية مؤقتاً — يمكنك إظهارها بضغطة زر دون إعادة تسجيل البصمة'
  // Applies only when not one visible card works without a line. With 1 usable card out of 3 the
  // usual invitation to choose remains.
  if (!online && cardsWithoutLine(visible).length === 0) return 'البصمة تحتاج اتصالاً على هذا الجهاز'
  return visible.length > 1
    ? 'اختر حسابك المسجّل للمتابعة فوراً بالبصمة'
    : 'المس حسابك للدخول فوراً بالبصمة بلا كلمة مرور'
}

function StaffCard({ card, signIn }: { card: BiometricStaffRecord; signIn: SignIn }) {
  // Only the card being checked turns its icon into a spinner, while signIn.busy disables them
  // all. The comparison uses credentialId, the same value that keys the list, and not userId.
  const checking = signIn.busyCard === card.credentialId
  return (
    <button
      type="button"
      data-testid={`biometric-staff-card-${card.userId}`}
      disabled={signIn.busy !== null}
      onClick={() => void signIn.withCard(card)}
      className="group flex min-h-15 min-w-0 flex-1 items-center gap-3 px-3.5 py-2.5 text-start transition-colors hover:bg-accent-light/50 focus-visible:outline-offset-[-2px]"
    >
      <span className="flex size-10 shrink-0 items-center justify-center rounded-full bg-primary font-bold text-on-primary">
        {isolated(staffInitial(card))}
      </span>
      <span className="min-w-0 flex-1">
        <Name className="block font-bold">{card.displayName}</Name>
        <span className="flex gap-1.5 text-secondary text-xs">
          <span className="shrink-0">{roleLabel(card.role)}</span>
          {card.email && (
            <span dir="ltr" className="truncate text-hint">
              {card.email}
            </span>
          )}
        </span>
      </span>
      <span className="inline-flex h-8 shrink-0 items-center gap-1.5 rounded-full bg-accent-light px-3 font-bold text-accent-ink text-xs transition-colors group-enabled:group-hover:bg-accent group-enabled:group-hover:text-on-accent">
        {checking ? <Spinner className="size-3.5" /> : <Icon name="fingerprint" size={16} />}
        <span>{checking ? 'تحقّق…' : 'دخول'}</span>
      </span>
    </button>
  )
}
