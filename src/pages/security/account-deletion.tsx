/*
 * Lets the owner of a store send a request to close the account. The card decides whether the
 * offer is shown at all and holds the typed reason and the open state; the dialog does the
 * sending. The card's button only opens the dialog, and the request goes out when that is
 * submitted. Success clears the reason and closes the dialog.
 */
import { useState } from 'react'
import { isSupportPreview } from '#src/auth/support-preview.ts'
import { useAppStore, useSetting } from '#src/core/app-store.ts'
import { accountPortalUrl, useBrand } from '#src/core/brand/brand.ts'
import { defaultSiteDomain } from '#src/core/build-settings.ts'
import { useApi, useConfig } from '#src/core/runtime.tsx'
import { type Session, sessionEmail, sessionRole } from '#src/core/session.ts'
import { activityQueries } from '#src/domain/activity/activity-log.ts'
import { Button } from '#src/ui/button.tsx'
import { Card } from '#src/ui/card.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { useAction } from '#src/ui/use-action.ts'

/** For the store's owner alone: asks the platform to close the account. Nothing is deleted by it. */
export function AccountDeletion() {
  const session = useAppStore((state) => state.session)
  const setting = useSetting('auth_self_account_deletion_enabled')
  const brand = useBrand()
  const { portalUrl } = useConfig()
  const [reason, setReason] = useState('')
  const [isOpen, setIsOpen] = useState(false)
  // The setting is compared as text and switches the offer off only with false or 0. A store where
  // it was never set still gets the card.
  const isOffered = setting !== 'false' && setting !== '0'
  // This return has to stay below the hooks, since React needs the same hooks in the same order on
  // every render, also when session or setting changes.
  if (!session || sessionRole(session) !== 'owner' || isSupportPreview(session) || !isOffered) return null
  // An ending /account is cut off so that the path of the deletion policy can follow the root: a
  // portal at host/account leads to host/legal/data-deletion. Without a portal address the default
  // site domain is used.
  const portal =
    accountPortalUrl(brand, { portalUrl })?.replace(/\/account$/, '') ?? `https://${defaultSiteDomain}`
  return (
    <Card className="flex flex-col items-start gap-3 border-danger p-5">
      <h2 className="flex items-center gap-2 font-bold text-danger">
        <Icon name="trash" className="shrink-0" />
        إغلاق الحساب وحذف البيانات (خاص بمالك المتجر)
      </h2>
      <p className="text-secondary text-sm">
        بصفتك مالك المتجر الأصلي، يمكنك طلب إغلاق المنشأة وحذف بيانات الحساب نهائياً بعد المراجعة الأمنية
        وتصدير نسخك الاحتياطية.
      </p>
      <div className="flex flex-wrap items-center gap-4">
        <Button variant="danger" onClick={() => setIsOpen(true)}>
          طلب حذف الحساب
        </Button>
        <a
          href={`${portal}/legal/data-deletion`}
          target="_blank"
          rel="noopener noreferrer"
          className="text-accent-ink text-sm underline"
        >
          سياسة حذف البيانات
        </a>
      </div>
      {isOpen && (
        <DeletionDialog
          session={session}
          reason={reason}
          onReason={setReason}
          onClose={() => setIsOpen(false)}
        />
      )}
    </Card>
  )
}

interface DeletionDialogProps {
  session: Session
  /** Kept by the card: closing the dialog loses nothing. */
  reason: string
  onReason: (reason: string) => void
  onClose: () => void
}

/**
 * The state of the text lives in the parent, so this dialog can be unmounted on closing and still
 * show the same reason when it is opened again.
 */
function DeletionDialog({ session, reason, onReason, onClose }: DeletionDialogProps) {
  const api = useApi()
  // A reason that is empty or only blanks is sent as null, so the request is valid without one.
  const send = useAction({
    call: () => api.rpc('request_account_deletion', { p_reason: reason.trim() || null }),
    success: 'تم إرسال طلب إغلاق الحساب رسمياً إلى إدارة المنصة وفتح تذكرة متابعة لبريدك.',
    refresh: activityQueries,
    // The reason has to be cleared here because the card outlives the dialog: otherwise the text
    // already sent would be waiting at the next opening.
    onDone() {
      onReason('')
      onClose()
    },
  })
  // The owner's email is shown in the text so that it is plain in whose name the request goes out.
  // It sits in its own left-to-right element, as the Arabic around it could otherwise reorder its
  // parts.
  return (
    <FormDialog
      title="تأكيد طلب إغلاق الحساب وحذف البيانات"
      size="sm"
      submitLabel="تأكيد إرسال طلب الحذف"
      danger
      busy={send.busy}
      onSubmit={() => send.run()}
      onClose={onClose}
    >
      <p className="text-sm">
        سيتم رفع طلب رسمي من مالك المتجر (
        <bdi dir="ltr" className="font-bold">
          {sessionEmail(session)}
        </bdi>
        ) لإغلاق المنشأة وحذف البيانات المرتبطة بها نهائياً بعد التحقق الأمني خلال ١٤ يوم عمل.
      </p>
      <TextAreaField
        label="سبب إغلاق الحساب (اختياري)"
        placeholder="مثال: إغلاق النشاط التجاري أو نقل المتجر…"
        maxLength={2000}
        value={reason}
        onChange={(event) => onReason(event.target.value)}
      />
      <p className="text-hint text-xs">
        ننصح بتصدير نسخة احتياطية من التقارير والفواتير بصيغة Excel/CSV قبل إتمام الإغلاق النهائي.
      </p>
    </FormDialog>
  )
}
