// untranslated file: a place-holder that people never see
import { Modal } from '#src/ui/modal.tsx'

export interface CameraBarcodeScannerProps {
  open: boolean
  onClose: () => void
  onDetected: (code: string) => void
  title?: string
}

export const CameraBarcodeScanner = ({ open, onClose }: CameraBarcodeScannerProps) => (
  <Modal open={open} onClose={onClose} title="مسح الباركود بالكاميرا" />
)
