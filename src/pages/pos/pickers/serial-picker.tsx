// untranslated file: replaced by the real picker
import type { SerialNumber } from '#src/domain/catalogue/stock-records.ts'
import { Modal } from '#src/ui/modal.tsx'

export interface SerialPickerDialogProps {
  open: boolean
  onClose: () => void
  productId: string
  productName: string
  /** How many have to be picked. */
  qty: number
  onPicked: (serials: SerialNumber[]) => void
}

export const SerialPickerDialog = ({ open, onClose, productName }: SerialPickerDialogProps) => (
  <Modal open={open} onClose={onClose} title={`اختيار أرقام تسلسلية — ${productName}`} />
)
