/*
 * Lets a signed-in person replace the account's password, or set a first one. One state flag
 * decides whether the current password is asked for, and the first field, its validation, the
 * wording and the call all follow it. Submitting proves the current password where asked, writes
 * the new one, then hands it to the auth object. A failure that says a password is needed turns
 * the flag on, so the open dialog gains the missing field and can be submitted again.
 */
import { useState } from 'react'
import { minPasswordLength, updatePassword } from '#src/auth/own-password.ts'
import { needsPassword, useCheckPassword } from '#src/auth/password-proof.tsx'
import { useRuntime } from '#src/core/runtime.tsx'
import { activityQueries } from '#src/domain/activity/activity-log.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface ChangePasswordDialogProps {
  /** The account has a password already. */
  requireCurrent?: boolean
  /**
   * Called on dismissal and also once the change has gone through.
   */
  onClose: () => void
}

export function ChangePasswordDialog({ requireCurrent = true, onClose }: ChangePasswordDialogProps) {
  const { api, auth } = useRuntime()
  const checkPassword = useCheckPassword()
  // Seeded from the prop once; afterwards only onError moves it, from false to true.
  const [asksCurrent, setAsksCurrent] = useState(requireCurrent)
  const [isShown, setIsShown] = useState(false)
  // A rule that yields false passes. Lengths are taken untrimmed, so spaces count towards the
  // minimum.
  const form = useForm({ current: '', next: '', again: '' }, ({ current, next, again }) => ({
    current: asksCurrent && !current && 'أدخل كلمة المرور',
    next: next.length < minPasswordLength && `الحد الأدنى ${minPasswordLength} أحرف`,
    again: again !== next && 'غير متطابقة',
  }))

  const change = useAction({
    async call() {
      const { current, next } = form.values
      // Comes first so that a rejected check throws before anything is written. The token below is
      // read after this wait, not before it.
      if (asksCurrent) await checkPassword(current)
      await updatePassword(api, auth.accessToken ?? '', next)
      await auth.keepNewPassword(next)
    },
    success: asksCurrent
      ? 'تم تغيير كلمة المرور بنجاح'
      : 'تم تعيين كلمة المرور بنجاح — يمكنك الدخول بها الآن أيضاً',
    // A password may have been set in this very session, which doesn't know of it yet.
    onError: (failure) => needsPassword(failure) && setAsksCurrent(true),
    refresh: activityQueries,
    onDone: onClose,
  })

  // Spread into all the password fields, so the tick box unmasks them together.
  const masked = { type: isShown ? 'text' : 'password', ltr: true } as const
  return (
    <FormDialog
      title={asksCurrent ? 'تغيير كلمة المرور' : 'تعيين كلمة مرور للحساب'}
      size="sm"
      submitLabel={asksCurrent ? 'تغيير' : 'حفظ كلمة المرور'}
      form={form}
      busy={change.busy}
      onSubmit={() => change.run()}
      onClose={onClose}
    >
      {asksCurrent && (
        <TextField
          {...masked}
          {...form.field('current')}
          label="كلمة المرور الحالية"
          autoComplete="current-password"
          autoFocus
        />
      )}
      <TextField
        {...masked}
        {...form.field('next')}
        label="كلمة المرور الجديدة"
        autoComplete="new-password"
        autoFocus={!asksCurrent}
      />
      <TextField
        {...masked}
        {...form.field('again')}
        label="تأكيد كلمة المرور الجديدة"
        autoComplete="new-password"
      />
      <CheckRow label="إظهار كلمات المرور" checked={isShown} onChange={setIsShown} />
    </FormDialog>
  )
}
