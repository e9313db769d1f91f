/*
 * Asks the signed-in person for their password in the middle of other work and gives that work the
 * outcome as a promise of true or false. `askPassword` keeps the promise's resolver in a ref and
 * opens the dialog; a right password settles it with true, closing the dialog with false. The work
 * learns from `needsPassword` whether a failure calls for this at all. `proofDialog` has to be
 * drawn by the component that uses the hook, or nobody can answer.
 */
import { type ReactNode, useEffect, useRef, useState } from 'react'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useConfig, useRuntime } from '#src/core/runtime.tsx'
import { sessionEmail } from '#src/core/session.ts'
import { confirmDialog } from '#src/ui/confirm.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import type { AskPassword } from './call-proven.ts'
import { verifyPassword } from './verify-password.ts'

/** Has the service check the signed-in person's password; for the next minutes it then takes what decides who gets in. */
export function useCheckPassword(): (password: string) => Promise<void> {
  const { api } = useRuntime()
  const { tenantSlug } = useConfig()
  const session = useAppStore((state) => state.session)
  return async (password) => {
    const email = session ? sessionEmail(session) : ''
    if (!(await verifyPassword(api, email, password, tenantSlug))) {
      // A plain false becomes a throw, so that a wrong password reaches the caller as a rejected
      // promise, like a failed request.
      throw new Error('كلمة المرور الحالية غير صحيحة')
    }
  }
}

/** True for a refusal that the person's password would lift. What asks for a new sign-in is explained here. */
export function needsPassword(failure: unknown): boolean {
  // A failure of another kind gets the code null, passes both checks and ends as a toast.
  const { code, message } = failure instanceof ApiError ? failure : { code: null, message: '' }
  if (code === 'password_needed') return true
  if (code === 'sign_in_needed') {
    // Not awaited: the caller gets its false while the notice is still open.
    void confirmDialog({ title: 'يلزم دخول جديد', body: message, confirmLabel: 'حسناً', notice: true })
  } else toast.error(failure)
  return false
}

export interface PasswordProofDialogProps {
  onClose: () => void
  /** The password was right. */
  onProven: () => void
}

export function PasswordProofDialog({ onClose, onProven }: PasswordProofDialogProps) {
  const form = useForm({ password: '' }, ({ password }) => ({ password: !password && 'أدخل كلمة المرور' }))
  const checkPassword = useCheckPassword()
  const check = useAction({
    call: () => checkPassword(form.values.password),
    onDone: onProven,
    failure: 'تعذّر التحقق من كلمة المرور',
  })
  return (
    <FormDialog
      title="تأكيد هويتك"
      size="sm"
      submitLabel="متابعة"
      form={{ ...form, changed: false }}
      busy={check.busy}
      onSubmit={() => check.run()}
      onClose={onClose}
    >
      <p className="text-secondary text-sm">أدخل كلمة مرور حسابك قبل تغيير طريقة الدخول إليه.</p>
      <TextField
        {...form.field('password')}
        label="كلمة المرور الحالية"
        type="password"
        autoComplete="current-password"
        ltr
        autoFocus
      />
    </FormDialog>
  )
}

/** For work that may need the password midway: draw `proofDialog`, and give the work `askPassword`. */
export function usePasswordProof(): { askPassword: AskPassword; proofDialog: ReactNode } {
  const [isOpen, setIsOpen] = useState(false)
  // A ref keeps the resolver across renders without causing one.
  const waiting = useRef<((isProven: boolean) => void) | null>(null)
  // If the component goes while the question is open, the work gets false and does not wait for
  // ever.
  useEffect(() => () => waiting.current?.(false), [])

  const askPassword = () =>
    new Promise<boolean>((answer) => {
      waiting.current = answer
      setIsOpen(true)
    })
  const settle = (isProven: boolean) => {
    // The resolver stays in the ref, which does no harm: a promise that was settled with true
    // ignores the later false of the unmount.
    waiting.current?.(isProven)
    setIsOpen(false)
  }
  const proofDialog = isOpen && (
    <PasswordProofDialog onClose={() => settle(false)} onProven={() => settle(true)} />
  )
  return { askPassword, proofDialog }
}
