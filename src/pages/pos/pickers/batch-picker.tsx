// untranslated file: a place-holder that people never see
import type { BatchPick } from '#src/domain/cart/line.ts'
import { Modal } from '#src/ui/modal.tsx'

export interface BatchPickerDialogProps {
  open: boolean
  onClose: () => void
  productId: string
  productName: string
  /** What the picks must cover. */
  qty: number
  onPicked: (picks: BatchPick[]) => void
}

export const BatchPickerDialog = ({ open, onClose, productName }: BatchPickerDialogProps) => (
  <Modal open={open} onClose={onClose} title={`اختيار دفعات — ${productName}`} />
)
