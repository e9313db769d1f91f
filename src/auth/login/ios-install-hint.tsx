/*
 * Shows iPhone and iPad users how to add the page to their home screen, until they close the hint.
 * The choice is kept in browser storage, so it holds for later visits too.
 */
import { useState } from 'react'
import { readStoredText, writeStoredText } from '#src/core/browser-storage.ts'
import { isNativeShell } from '#src/core/config.ts'
import { isStandaloneApp } from '#src/core/device.ts'
import { IconButton } from '#src/ui/button.tsx'

const dismissedKey = 'vantu_ios_pwa_dismissed'

function isWorthShowing(): boolean {
  // Inside a native shell or an installed application there is nothing left to install.
  if (isNativeShell() || isStandaloneApp() || readStoredText(dismissedKey) === '1') return false
  const { userAgent, platform, maxTouchPoints } = navigator
  // Newer iPads say that they are Macs; no Mac has a touch screen.
  return /iPhone|iPad|iPod/.test(userAgent) || (platform === 'MacIntel' && maxTouchPoints > 1)
}

/** Apple's devices never offer to install a page by themselves. */
export function IosInstallHint() {
  // Passed as a function, so React runs the check for the first render and not again on later
  // ones.
  const [shown, setShown] = useState(isWorthShowing)
  if (!shown) return null
  return (
    <aside
      data-testid="ios-pwa-install-hint"
      className="flex gap-2 rounded-xl border border-border bg-surface-variant/60 py-2.5 ps-3.5 pe-1.5"
    >
      <div className="min-w-0 flex-1 text-xs">
        <h2 className="font-bold text-sm">تثبيت تطبيق الكاشير على الآيفون / الآيباد</h2>
        <p className="text-secondary">
          <span>اضغط زر المشاركة</span> <b>(↑)</b> <span>في Safari ثم اختر</span>{' '}
          <b>«إضافة إلى الشاشة الرئيسية»</b> <span>ليعمل بملء الشاشة وبدون إنترنت.</span>
        </p>
      </div>
      <IconButton
        icon="close"
        title="إغلاق"
        onClick={() => {
          // Hides the hint at once; the stored 1 is what isWorthShowing looks for at the next
          // mount.
          setShown(false)
          writeStoredText(dismissedKey, '1')
        }}
      />
    </aside>
  )
}
