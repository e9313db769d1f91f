import { type FormEvent, type ReactNode, useId } from 'react'
import { Button } from './button.tsx'
import { Modal, type ModalProps } from './modal.tsx'
import type { Form } from './use-form.ts'

export { type Form, type FormErrors, useForm } from './use-form.ts'

export interface FormDialogProps extends Pick<ModalProps, 'title' | 'size' | 'data-testid'> {
  onClose: () => void
  /** Checked before `onSubmit` is called. */
  form?: Pick<Form<object>, 'check' | 'changed'>
  /** Close the dialog when the work has succeeded, and only then: `useAction` does so in `onDone`. */
  onSubmit: () => unknown
  busy?: boolean
  /** There is nothing to save yet. */
  disabled?: boolean
  submitLabel?: string
  submitIcon?: string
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
  submitIcon,
  danger = false,
  actions,
  children,
  ...modal
}: FormDialogProps) {
  const id = useId()

  function submit(event: FormEvent<HTMLFormElement>): void {
    event.preventDefault()
    // A form in a dialog opened from here is inside this one for React, and sends its events up.
    event.stopPropagation()
    if (busy || disabled) return
    const fields = event.currentTarget
    if (form && !form.check()) {
      requestAnimationFrame(() => fields.querySelector<HTMLElement>('[aria-invalid="true"]')?.focus())
      return
    }
    void onSubmit()
  }

  return (
    <Modal
      {...modal}
      open
      onClose={onClose}
      // A slip of the finger beside the dialog must not cost what has been typed.
      closeOnBackdrop={!form?.changed}
      footer={
        <>
          {actions}
          <Button onClick={onClose}>إلغاء</Button>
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
      <form id={id} noValidate onSubmit={submit} className="flex flex-col gap-4">
        {children}
      </form>
    </Modal>
  )
}
