// untranslated file: a place-holder that people never see
import { Modal } from '#src/ui/modal.tsx'

export interface RefundExchangeDialogProps {
  open: boolean
  onClose: () => void
  variant: 'quick' | 'new'
  onDone: () => void
}

export const RefundExchangeDialog = ({ open, onClose }: RefundExchangeDialogProps) => (
  <Modal open={open} onClose={onClose} title="مرتجع سريع" />
)
