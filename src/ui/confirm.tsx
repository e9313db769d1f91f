import { create } from 'zustand'
import { Button } from './button.tsx'
import { Modal } from './modal.tsx'

export interface ConfirmRequest {
  title: string
  body?: string
  /** What follows from it beside that, in a paragraph of its own. */
  also?: string | undefined
  /** "تأكيد" unless given. */
  confirmLabel?: string
  /** "إلغاء" unless given. */
  cancelLabel?: string
  /** For what can't be undone: the confirm button is red, and Enter presses the other one. */
  danger?: boolean
  /** Only to be read: nothing can be cancelled. */
  notice?: boolean
}

interface ConfirmState extends Required<Omit<ConfirmRequest, 'body' | 'also'>> {
  open: boolean
  /** Counts the questions: each begins with the focus on its own button. */
  asked: number
  body?: string
  also?: string | undefined
  answer?: (confirmed: boolean) => void
  ask: (request: ConfirmRequest) => Promise<boolean>
  close: (confirmed: boolean) => void
}

export const confirmStore = create<ConfirmState>()((set, get) => ({
  open: false,
  asked: 0,
  title: '',
  confirmLabel: 'تأكيد',
  cancelLabel: 'إلغاء',
  danger: false,
  notice: false,
  ask: (request) =>
    new Promise((answer) => {
      const { title, body, also, danger = false, notice = false } = request
      const { confirmLabel = 'تأكيد', cancelLabel = 'إلغاء' } = request
      // A question that is pushed aside was not confirmed: whoever waits for it must not wait for ever.
      const { answer: earlier, asked } = get()
      earlier?.(false)
      set({
        open: true,
        asked: asked + 1,
        title,
        body,
        also,
        confirmLabel,
        cancelLabel,
        danger,
        notice,
        answer,
      })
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
  const { open, asked, title, body, also, confirmLabel, cancelLabel, danger, notice, close } = confirmStore()
  return (
    <Modal
      key={asked}
      open={open}
      size="sm"
      title={title}
      onClose={() => close(false)}
      footer={
        <>
          {!notice && (
            <Button autoFocus={danger} onClick={() => close(false)}>
              {cancelLabel}
            </Button>
          )}
          <Button autoFocus={!danger} variant={danger ? 'danger' : 'primary'} onClick={() => close(true)}>
            {confirmLabel}
          </Button>
        </>
      }
    >
      {body && <p className="whitespace-pre-line text-secondary text-sm">{body}</p>}
      {also && <p className="mt-2 font-semibold text-sm">{also}</p>}
    </Modal>
  )
}
