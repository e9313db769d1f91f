import { refreshNativeDeviceInfo } from '#src/core/device.ts'
import { androidPlugins, desktopBridge } from '#src/core/native-shell.ts'
import { toast } from '#src/ui/toast.tsx'
import { isRootScreen, layerSelector } from './back-button.ts'

/**
 * Joins the page to the native shell round it, once. A shell that hears nothing of the start takes an update back;
 * what an older shell does not offer is left out.
 */
export function bindNativeShell(): void {
  const page = globalThis as { __vantuNativeBridgeBound?: boolean }
  if (page.__vantuNativeBridgeBound) return
  page.__vantuNativeBridgeBound = true
  invokeQuietly(refreshNativeDeviceInfo)
  bindDesktop()
  bindAndroid()
}

function bindDesktop(): void {
  const desktop = desktopBridge()
  invokeQuietly(() => desktop?.notifyAppReady?.())
  invokeQuietly(() =>
    desktop?.onOtaReady?.((version) => {
      if (!version) return
      toast.info(`تم تجهيز التحديث الجديد (v${version}) في الخلفية — سيُطبَّق تلقائياً عند إعادة التحميل`)
    }),
  )
}

function bindAndroid(): void {
  const { CapacitorUpdater, EdgeToEdge, App } = androidPlugins() ?? {}
  invokeQuietly(() => CapacitorUpdater?.notifyAppReady?.())
  invokeQuietly(() => EdgeToEdge?.setBackgroundColor?.({ color: '#FFFFFF' }))
  invokeQuietly(() =>
    CapacitorUpdater?.addListener('downloadComplete', ({ bundle }) => {
      const version = bundle?.version ? ` (v${bundle.version})` : ''
      toast.success(`تم تنزيل تحديث جديد للنظام${version} — سيُفعَّل تلقائياً عند الفتح القادم`)
    }),
  )
  invokeQuietly(() => App?.addListener('backButton', goBack))
}

/** The Android back button closes what lies on top, then goes back, and leaves the application from its first screens. */
function goBack(): void {
  if (document.querySelector(layerSelector)) {
    document.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }))
  } else if (!isRootScreen(window.location.pathname) && window.history.length > 1) {
    window.history.back()
  } else {
    invokeQuietly(() => androidPlugins()?.App?.minimizeApp?.())
  }
}

/** The application works the same whether the shell answers or not. */
export function invokeQuietly(call: () => unknown): void {
  const ignore = (failure: unknown) => console.warn('The native shell did not answer', failure)
  try {
    Promise.resolve(call()).catch(ignore)
  } catch (failure) {
    ignore(failure)
  }
}
