import { requestHardwarePermissions } from './transports/native-hardware.ts'

/** What of the browser's barcode reader is used here. */
interface BarcodeDetector {
  detect(picture: HTMLVideoElement): Promise<{ rawValue: string }[]>
}

type BarcodeWindow = {
  BarcodeDetector?: new (options: { formats: string[] }) => BarcodeDetector
}

const barcodeFormats = ['ean_13', 'ean_8', 'upc_a', 'upc_e', 'code_128', 'code_39', 'itf', 'qr_code']

export interface BarcodeCamera {
  /** False where the browser has no barcode reader: the picture is all there is. */
  reads: boolean
  /** Answers whether the light is on. */
  setTorch?: (on: boolean) => Promise<boolean>
}

/**
 * Shows the rear camera in the given element and calls back for every code it sees, until `closing` is aborted. Fails
 * with a message for the user.
 */
export async function openBarcodeCamera(
  video: HTMLVideoElement,
  closing: AbortSignal,
  onCode: (code: string) => void,
): Promise<BarcodeCamera> {
  // The shell's refusal shows itself when the camera is asked for.
  await requestHardwarePermissions('camera').catch(() => undefined)
  const devices = navigator.mediaDevices as MediaDevices | undefined
  if (!devices?.getUserMedia) {
    throw new Error('الكاميرا غير مدعومة في هذا المتصفح أو تتطلب اتصالاً آمناً (HTTPS).')
  }
  const wanted = { facingMode: { ideal: 'environment' }, width: { ideal: 1280 }, height: { ideal: 720 } }
  const stream = await devices.getUserMedia({ audio: false, video: wanted }).catch((error: Error) => {
    throw new Error(error.name === 'NotAllowedError' ? refusedText : brokenText, { cause: error })
  })
  const stop = () => {
    for (const track of stream.getTracks()) track.stop()
  }
  if (closing.aborted) stop()
  closing.addEventListener('abort', stop)

  video.srcObject = stream
  // Interrupted when the dialog closes at once.
  video.play().catch(() => undefined)
  const reader = (globalThis as BarcodeWindow).BarcodeDetector
  if (reader) watch(new reader({ formats: barcodeFormats }), video, closing, onCode)
  return { reads: reader !== undefined, ...torchOf(stream) }
}

const refusedText =
  'تم رفض إذن الكاميرا — يرجى السماح بالكاميرا من إعدادات التطبيق أو المتصفح ثم المحاولة مجدداً.'
const brokenText = 'تعذّر تشغيل الكاميرا على هذا الجهاز — يمكنك إدخال رقم الباركود أدناه مباشرة.'

function watch(
  reader: BarcodeDetector,
  video: HTMLVideoElement,
  closing: AbortSignal,
  onCode: (code: string) => void,
): void {
  let lastLook = -Infinity
  const look = async (now: number) => {
    if (now - lastLook >= 140 && video.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA) {
      lastLook = now
      // A picture that can't be read is followed by the next one.
      const codes = await reader.detect(video).catch(() => [])
      const found = codes.find(({ rawValue }) => rawValue.trim())
      if (found && !closing.aborted) onCode(found.rawValue)
    }
    if (!closing.aborted) requestAnimationFrame(look)
  }
  requestAnimationFrame(look)
}

function torchOf(stream: MediaStream): Pick<BarcodeCamera, 'setTorch'> {
  const [track] = stream.getVideoTracks()
  const abilities = track?.getCapabilities?.() as { torch?: boolean } | undefined
  if (!track || !abilities?.torch) return {}
  return {
    setTorch: (on) =>
      track.applyConstraints({ advanced: [{ torch: on } as MediaTrackConstraintSet] }).then(
        () => on,
        () => !on,
      ),
  }
}
