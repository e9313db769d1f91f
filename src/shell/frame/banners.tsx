/*
 * Holds three notices that each decide from shared state whether to appear, and return null
 * otherwise. The support preview draws its own full-width bar, while the offline and platform
 * notices use the common Banner. Their buttons end the session, ask the sync engine to check at
 * once, or hide the notice.
 */
import { useState } from 'react'
import { isSupportPreview } from '#src/auth/support-preview.ts'
import { useAppStore, useOnline } from '#src/core/app-store.ts'
import { useBrand, useBrandStore } from '#src/core/brand/brand.ts'
import { getSyncEngine, useSyncStatus } from '#src/core/sync-status.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useCountdown } from '#src/ui/use-countdown.ts'
import { Banner } from './banner.tsx'
import { useShellSignOut } from './use-sign-out.ts'

/** Somebody of the support team looks at the store. */
export function ImpersonationBanner() {
  const session = useAppStore((state) => state.session)
  const shellSignOut = useShellSignOut()
  // The hooks above run in any case; the preview test comes after them so that their order stays
  // the same between renders.
  if (!isSupportPreview(session)) return null
  return (
    <div
      data-testid="pos-impersonation-banner"
      className="on-dark flex shrink-0 flex-wrap items-center justify-center gap-x-4 gap-y-1 bg-primary px-4 py-1.5 font-semibold text-on-primary text-sm print:hidden"
    >
      <Icon name="visibility" size={16} className="max-sm:hidden" />
      <p>وضع معاينة الدعم الفني (قراءة فقط) — الجلسة مؤقتة ولا تسمح بأي تعديل أو بيع</p>
      <Button size="sm" onClick={() => void shellSignOut()}>
        إنهاء المعاينة
      </Button>
    </div>
  )
}

export function OfflineBanner() {
  const online = useOnline()
  const status = useSyncStatus((state) => state.status)
  const pending = useSyncStatus((state) => state.counts.pending)
  // The countdown is undefined when there is nothing to count towards, and the text about the next
  // attempt is then left out.
  const secondsToProbe = useCountdown(useSyncStatus((state) => state.nextProbeAt))
  // Either sign is enough to show the banner. With online true and status 'offline' it still
  // appears; with online true and 'syncing' it does not.
  if (online && status !== 'offline') return null
  // The countdown is hidden from screen readers, since this is a live status region and a number
  // changing over and over would disturb them. The count of waiting invoices appears only above
  // zero.
  return (
    <Banner
      tone="warning"
      icon="cloud_off"
      role="status"
      data-testid="offline-banner"
      actions={
        <>
          {secondsToProbe !== undefined && (
            <span
              aria-hidden
              className="text-secondary text-xs max-sm:hidden"
            >{`إعادة المحاولة خلال ${secondsToProbe} ث`}</span>
          )}
          <Button
            size="sm"
            variant="ghost"
            icon="refresh"
            data-testid="offline-retry-now"
            onClick={() => void getSyncEngine()?.checkNow()}
          >
            إعادة المحاولة الآن
          </Button>
        </>
      }
    >
      <p>غير متصل بالخادم — تُعرض آخر البيانات المحفوظة وتُحدَّث تلقائياً عند العودة.</p>
      {pending > 0 && <p className="font-bold">{`${pending} فاتورة تنتظر الترحيل.`}</p>}
    </Banner>
  )
}

/** What the platform has to say to its own stores; a reseller's stores hear it from the reseller. */
export function PlatformNoticeBanner() {
  const { kind } = useBrand()
  const settings = useBrandStore((state) => state.platformSettings)
  const maintenance = settings.maintenance_notice?.trim()
  // Closing is remembered in this component alone and nothing is stored, so a fresh mount shows
  // the notice again.
  const [hidden, setHidden] = useState(false)
  // Maintenance goes before the announcement. Trimming turns a notice of mere spaces into an empty
  // string, and || then moves on to the announcement, where ?? would have stopped.
  const text = maintenance || settings.announcement?.trim()
  if (kind !== 'platform' || !text || hidden) return null
  return (
    <Banner
      tone={maintenance ? 'warning' : 'info'}
      icon={maintenance ? 'warning_amber' : 'campaign'}
      data-testid="platform-notice-banner"
      actions={<IconButton icon="close" title="إغلاق الإشعار" onClick={() => setHidden(true)} />}
    >
      <p dir="auto" className="whitespace-pre-line">
        {text}
      </p>
    </Banner>
  )
}
