/*
 * Shows a dialog that asks for the device permissions, unless the stored answer or the shell's
 * device info makes it needless. `NativePermissionsSheet` decides once after mounting; `Sheet`
 * then stays open until one of its two buttons is pressed. Granting and skipping both end in
 * `finish`, which stores the answer, tells the shell and has the parent take the dialog away.
 */
import { useEffect, useRef, useState } from 'react'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { nativeHardware } from '#src/core/native-shell.ts'
import { Button } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { invokeQuietly } from './native-binding.ts'

const answeredKey = 'vantu_native_permissions_onboarded_v1'

/** Asks once on a device for camera and Bluetooth, before the first sale needs them. */
export function NativePermissionsSheet() {
  const [shown, setShown] = useState(false)
  useEffect(() => {
    const hardware = nativeHardware()
    // A stored answer spares the call to the shell, and a shell that cannot report its permissions
    // leads to no dialog.
    if (!hardware?.getDeviceInfo || readStoredText(answeredKey) === '1') return
    let mounted = true
    hardware.getDeviceInfo().then(
      ({ permissionsOnboarded, cameraGranted, bluetoothGranted }) => {
        // With both permissions granted there is nothing to ask, so that counts as answered.
        // Camera granted but Bluetooth not, and not yet onboarded, still shows the sheet. The note
        // may be written after unmounting; only the state needs `mounted`.
        if (permissionsOnboarded || (cameraGranted && bluetoothGranted)) writeStoredText(answeredKey, '1')
        else if (mounted) setShown(true)
      },
      () => undefined, // A shell that does not answer is not asked for permissions either.
    )
    return () => {
      mounted = false
    }
  }, [])
  return shown ? <Sheet onDone={() => setShown(false)} /> : null
}

function Sheet({ onDone }: { onDone: () => void }) {
  const dialogRef = useRef<HTMLDialogElement>(null)
  const [asking, setAsking] = useState(false)

  useEffect(() => {
    // The element exists only after the first drawing, hence the effect. `showModal` puts the
    // dialog above the page and makes the rest inert, which the `open` attribute alone would not
    // do.
    dialogRef.current?.showModal()
  }, [])

  const finish = () => {
    // Written before the shell is told, so that a shell that fails or lacks the method does not
    // undo the answer.
    writeStoredText(answeredKey, '1')
    invokeQuietly(() => nativeHardware()?.markPermissionsOnboarded?.())
    onDone()
  }

  const grant = async () => {
    setAsking(true)
    try {
      await nativeHardware()?.requestHardwarePermissions?.({ target: 'all' })
    } catch (failure) {
      console.warn('The permissions were not granted', failure)
    }
    // Reached after a refusal or a failure too: the question counts as answered whatever the
    // outcome. `asking` stays true because `onDone` removes the sheet.
    finish()
  }

  return (
    <dialog
      ref={dialogRef}
      closedby="none"
      onCancel={(event) => event.preventDefault()}
      aria-labelledby="permissions-title"
      data-testid="native-permissions-sheet"
      className="fixed inset-x-0 top-auto bottom-0 m-0 flex w-full max-w-none animate-rise-in flex-col gap-4 rounded-t-2xl bg-surface p-5 pb-[max(20px,env(safe-area-inset-bottom))] text-ink shadow-xl backdrop:bg-black/40 sm:inset-0 sm:m-auto sm:h-fit sm:max-w-md sm:rounded-2xl"
    >
      <header className="flex items-center gap-3">
        <span className="inline-flex size-12 shrink-0 items-center justify-center rounded-full bg-accent-light text-accent-ink">
          <Icon name="verified_user" size={24} />
        </span>
        <div>
          <h2 id="permissions-title" className="font-extrabold text-lg text-primary-ink">
            تهيئة أذونات التطبيق لمرة واحدة
          </h2>
          <p className="text-secondary text-sm">لتشغيل كافة أدوات الكاشير والطباعة بسلاسة دون سؤال متكرر</p>
        </div>
      </header>
      <ul className="flex flex-col gap-3">
        <Permission
          icon="qr_code_scanner"
          title="إذن الكاميرا (مسح الباركود)"
          text="لقراءة باركود الأصناف والفواتير مباشرةً بكاميرا الهاتف أو التابلت."
        />
        <Permission
          icon="print"
          title="إذن البلوتوث والإشعارات (الطباعة الصامتة)"
          text="للاتصال الفوري بالطابعات الحرارية المحمولة وإشعارات المزامنة التلقائية."
        />
      </ul>
      <div className="flex flex-col gap-2">
        <Button
          variant="primary"
          loading={asking}
          data-testid="grant-native-permissions-btn"
          onClick={() => void grant()}
        >
          منح الأذونات لمرة واحدة والمتابعة
        </Button>
        <Button variant="ghost" disabled={asking} data-testid="skip-native-permissions-btn" onClick={finish}>
          تخطّي الآن (يمكن تفعيلها لاحقاً من الإعدادات)
        </Button>
      </div>
    </dialog>
  )
}

function Permission({ icon, title, text }: { icon: IconName; title: string; text: string }) {
  return (
    <li className="flex items-start gap-3">
      <Icon name={icon} size={20} className="mt-0.5 text-accent-ink" />
      <div>
        <h3 className="font-bold text-sm">{title}</h3>
        <p className="text-secondary text-sm">{text}</p>
      </div>
    </li>
  )
}
