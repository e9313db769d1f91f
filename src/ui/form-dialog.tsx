import { type FormEvent, type ReactNode, useEffect, useId, useRef } from 'react'
import type { IconName } from '#src/core/icon-names.ts'
import { Button } from './button.tsx'
import { confirmDialog } from './confirm.tsx'
import { firstUnread, goToField } from './first-unread.ts'
import { Modal, type ModalProps } from './modal.tsx'
import { loseChanges, useUnsaved } from './unsaved.ts'
import type { Form } from './use-form.ts'

export { type Form, type FormErrors, useForm } from './use-form.ts'

export interface FormDialogProps extends Pick<ModalProps, 'title' | 'size' | 'data-testid'> {
  onClose: () => void
  /** Checked before `onSubmit` is called. While it is changed, closing the dialog asks first. */
  form?: Pick<Form<object>, 'check' | 'changed'> & Partial<Pick<Form<object>, 'refusals'>>
  /** Close the dialog when the work has succeeded, and only then: `useAction` does so in `onDone`. */
  onSubmit: () => unknown
  busy?: boolean
  /** There is nothing to save yet. */
  disabled?: boolean
  submitLabel?: string
  /** Where "إلغاء" would sound like the work itself, as when an invoice is cancelled. */
  cancelLabel?: string
  submitIcon?: IconName
  danger?: boolean
  /** Further buttons, before the two that every form has. */
  actions?: ReactNode
  /** The fields. */
  children?: ReactNode
}

/**
 * A form in a dialog. Mount it only while it is open, so that every opening starts afresh:
 * `{dialog?.kind === 'edit' && <EditDialog … />}`
 */
export function FormDialog({
  onClose,
  form,
  onSubmit,
  busy = false,
  disabled = false,
  submitLabel = 'حفظ',
  cancelLabel = 'إلغاء',
  submitIcon,
  danger = false,
  actions,
  children,
  ...modal
}: FormDialogProps) {
  const id = useId()
  const fieldsRef = useRef<HTMLFormElement>(null)
  const refusals = form?.refusals ?? 0
  useUnsaved({ changed: form?.changed })

  useEffect(() => {
    if (refusals > 0) fieldsRef.current?.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus()
  }, [refusals])

  async function leave(): Promise<void> {
    if (!form?.changed || (await confirmDialog(loseChanges))) onClose()
  }

  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault()
    // A form in a dialog opened from here is inside this one for React, and sends its events up.
    event.stopPropagation()
    if (busy || disabled) return
    const fields = event.currentTarget
    const unchosen = firstUnread(fields, true)
    if (!unchosen && form && !form.check()) return
    const unread = unchosen ?? firstUnread(fields)
    if (unread) goToField(unread)
    else void onSubmit()
  }

  return (
    <Modal
      {...modal}
      open
      busy={busy}
      onClose={() => void leave()}
      // A slip of the finger beside the dialog must not cost what has been typed.
      closeOnBackdrop={!form?.changed}
      footer={
        <>
          {actions}
          <Button disabled={busy} onClick={() => void leave()}>
            {cancelLabel}
          </Button>
          <Button
            type="submit"
            form={id}
            variant={danger ? 'danger' : 'primary'}
            icon={submitIcon}
            loading={busy}
            disabled={disabled}
          >
            {submitLabel}
          </Button>
        </>
      }
    >
      <form ref={fieldsRef} id={id} noValidate onSubmit={submit} className="flex flex-col gap-4">
        {children}
      </form>
    </Modal>
  )
}
