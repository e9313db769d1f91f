import { type SubmitEvent, useEffect, useEffectEvent, useRef, useState } from 'react'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { type BarcodeCamera, openBarcodeCamera } from './barcode-camera.ts'
import { hapticTap, playScanBeep } from './scan-feedback.ts'

export interface CameraBarcodeScannerProps {
  open: boolean
  onClose: () => void
  /** Called once for each opening. */
  onDetected: (code: string) => void
  title?: string
}

/** Reads one code with the camera; a code can also be typed, with or without a camera. */
export function CameraBarcodeScanner({ open, ...rest }: CameraBarcodeScannerProps) {
  return open ? <OpenScanner {...rest} /> : null
}

type Phase = { kind: 'starting' } | ({ kind: 'open' } & BarcodeCamera) | { kind: 'error'; message: string }

function OpenScanner({
  onClose,
  onDetected,
  title = 'مسح الباركود بالكاميرا',
}: Omit<CameraBarcodeScannerProps, 'open'>) {
  const video = useRef<HTMLVideoElement>(null)
  const closing = useRef<AbortController>(null)
  const isTaken = useRef(false)
  const [phase, setPhase] = useState<Phase>({ kind: 'starting' })
  const [isLit, setIsLit] = useState(false)
  const [typed, setTyped] = useState('')

  function take(text: string) {
    const code = text.trim()
    if (!code || isTaken.current) return
    isTaken.current = true
    playScanBeep()
    hapticTap()
    closing.current?.abort()
    onDetected(code)
    onClose()
  }

  const onCode = useEffectEvent(take)
  useEffect(() => {
    const opening = new AbortController()
    closing.current = opening
    const show = (next: Phase) => opening.signal.aborted || setPhase(next)
    openBarcodeCamera(video.current as HTMLVideoElement, opening.signal, (code) => onCode(code)).then(
      (camera) => show({ kind: 'open', ...camera }),
      ({ message }: Error) => show({ kind: 'error', message }),
    )
    return () => opening.abort()
  }, [])

  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    take(typed)
  }
  const camera = phase.kind === 'open' ? phase : null
  const setTorch = camera?.setTorch

  return (
    <Modal
      open
      onClose={onClose}
      title={title}
      footer={
        <>
          {setTorch && (
            <Button icon="bolt" onClick={async () => setIsLit(await setTorch(!isLit))}>
              {isLit ? 'إيقاف الفلاش' : 'تشغيل الفلاش'}
            </Button>
          )}
          {/* With the cursor in the field, a phone would lay its keyboard over the picture. */}
          <Button autoFocus onClick={onClose}>
            إغلاق
          </Button>
        </>
      }
    >
      <div data-testid="camera-barcode-dialog" className="flex flex-col gap-3">
        <div
          className={classNames(
            'relative aspect-16/10 overflow-hidden rounded-xl bg-black',
            phase.kind === 'error' && 'hidden',
          )}
        >
          <video ref={video} autoPlay muted playsInline className="size-full object-cover" />
          {phase.kind === 'starting' && (
            <p className="absolute inset-0 grid place-items-center px-4 text-center text-sm text-white">
              جارٍ تشغيل الكاميرا وطلب الإذن...
            </p>
          )}
          {camera?.reads && (
            <div className="absolute inset-x-[12%] inset-y-[22%] grid items-center rounded-lg border-2 border-white/80">
              <div className="h-0.5 animate-pulse bg-danger" />
            </div>
          )}
        </div>
        {phase.kind === 'error' && (
          <div
            className="flex flex-col items-center gap-2 py-4 text-center text-secondary text-sm"
            role="alert"
          >
            <Icon name="barcode" size={40} />
            <p>{phase.message}</p>
          </div>
        )}
        {camera && !camera.reads && (
          <NoticeBox tone="warning">
            محرك القراءة التلقائية غير مفعّل في هذا المتصفح — استخدم تطبيق فانتو للهاتف/الويندوز أو أدخل
            الباركود أدناه مباشرة.
          </NoticeBox>
        )}
        <form onSubmit={submit} className="flex items-center gap-2">
          <TextField
            // The placeholder is a sentence, the code a number.
            ltr={typed !== ''}
            aria-label="رقم الباركود"
            placeholder="أو اكتب / الصق رقم الباركود يدوياً..."
            value={typed}
            onChange={(event) => setTyped(event.target.value)}
            className="min-w-0 flex-1"
            data-testid="camera-manual-barcode-input"
          />
          <Button type="submit" variant="primary" disabled={!typed.trim()}>
            إدخال
          </Button>
        </form>
      </div>
    </Modal>
  )
}
