// untranslated file: a place-holder that people never see
import { Modal } from '#src/ui/modal.tsx'

export const PriceEnquiryDialog = ({ open, onClose }: { open: boolean; onClose: () => void }) => (
  <Modal open={open} onClose={onClose} title="استعلام سعر ورصيد (F8)" />
)
