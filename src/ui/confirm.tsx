import { create } from 'zustand'
import { Button } from './button.tsx'
import { Modal } from './modal.tsx'

export interface ConfirmRequest {
  title: string
  body?: string
  /** "تأكيد" unless given. */
  confirmLabel?: string
  /** For what can't be undone: the confirm button is red. */
  danger?: boolean
  /** Only to be read: nothing can be cancelled. */
  notice?: boolean
}

interface ConfirmState extends Required<Omit<ConfirmRequest, 'body'>> {
  open: boolean
  body?: string
  answer?: (confirmed: boolean) => void
  ask: (request: ConfirmRequest) => Promise<boolean>
  close: (confirmed: boolean) => void
}

export const confirmStore = create<ConfirmState>()((set, get) => ({
  open: false,
  title: '',
  confirmLabel: 'تأكيد',
  danger: false,
  notice: false,
  ask: ({ title, body, confirmLabel = 'تأكيد', danger = false, notice = false }) =>
    new Promise((answer) => {
      // A question that is pushed aside was not confirmed: whoever waits for it must not wait for ever.
      get().answer?.(false)
      set({ open: true, title, body, confirmLabel, danger, notice, answer })
    }),
  close: (confirmed) => {
    get().answer?.(confirmed)
    set({ open: false, answer: undefined })
  },
}))

/** Asks before an irreversible step; false when the user leaves the question in any other way. */
export function confirmDialog(request: ConfirmRequest): Promise<boolean> {
  return confirmStore.getState().ask(request)
}

/** Draws the question; mounted once beside the router. */
export function ConfirmDialogHost() {
  const { open, title, body, confirmLabel, danger, notice, close } = confirmStore()
  return (
    <Modal
      open={open}
      size="sm"
      title={title}
      onClose={() => close(false)}
      footer={
        <>
          {!notice && <Button onClick={() => close(false)}>إلغاء</Button>}
          <Button variant={danger ? 'danger' : 'primary'} onClick={() => close(true)}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {body && <p className="text-secondary text-sm">{body}</p>}
    </Modal>
  )
}
