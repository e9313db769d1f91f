/*
 * Mounts the printer tab and the camera scanner on a bare page, with just the surroundings they
 * need: language, query client, runtime and toasts. The form lives in the state of the component
 * and starts from the app store, so the store has to be filled before the first render. Settings
 * that belong to the device are applied at each change, while the others stay in the form.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { useState } from 'react'
import { createRoot } from 'react-dom/client'
import '#src/styles.css'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { currencyByCode } from '#src/core/money.ts'
import { queryClient } from '#src/core/query-client.ts'
import { RuntimeContext } from '#src/core/runtime.tsx'
import type { SessionManager } from '#src/core/session-manager.ts'
import { isDeviceLocalSetting } from '#src/domain/settings/store-settings.ts'
import { applyDevicePrintSettings, type PrinterFields } from '#src/pages/settings/printer-settings.ts'
import { PrinterTab } from '#src/pages/settings/printer-tab.tsx'
import { settingsFormFromStore, settingsFormToStore } from '#src/pages/settings/settings-form.ts'
import { CameraBarcodeScanner } from '#src/print/camera-barcode-scanner.tsx'
import { Button } from '#src/ui/button.tsx'
import { ToastHost } from '#src/ui/toast.tsx'

/** The printer settings as the settings page holds them, and the camera scanner. */
function PrinterPage() {
  // The initializer runs once, on mounting; later changes of the store do not reach the form.
  const [form, setForm] = useState(() => settingsFormFromStore(useAppStore.getState().settings))
  const [isScanning, setScanning] = useState(false)
  const [code, setCode] = useState('')
  const set: PrinterFields['set'] = (key, value) => {
    // The merged form is built first because the state and the device settings must both get the
    // new value; form itself still holds the old one until the next render.
    const next = { ...form, [key]: value }
    setForm(next)
    // This is why a chosen printer survives a reload although nothing was saved.
    if (isDeviceLocalSetting(key)) applyDevicePrintSettings(next)
  }
  return (
    <main className="mx-auto flex max-w-5xl flex-col gap-4 p-4">
      <PrinterTab
        form={form}
        set={set}
        settings={{ ...settingsFormToStore(form), business_name: 'أسواق النور' }}
      />
      <Button icon="barcode" onClick={() => setScanning(true)}>
        مسح الباركود بالكاميرا
      </Button>
      <output>{code}</output>
      <CameraBarcodeScanner open={isScanning} onClose={() => setScanning(false)} onDetected={setCode} />
    </main>
  )
}

// Nobody answers there: the drawer opens all the same.
const cfg = { restUrl: '/rest/v1', authUrl: '/auth/v1', anonKey: 'anon', apiUrl: '' } as PlatformConfig
/**
 * The token is a constant, so no session is needed to build requests. The session manager passed
 * below is an empty object, and nothing rendered here may call its methods.
 */
const api = new ApiClient(cfg, () => 'token')

// Must come before render, as PrinterPage reads these settings while mounting.
useAppStore.setState({ settings: { country: 'SA' }, currency: currencyByCode('SAR') })
createRoot(document.getElementById('root') as HTMLElement).render(
  <LanguageRoot>
    <QueryClientProvider client={queryClient}>
      <RuntimeContext.Provider value={{ cfg, api, auth: {} as SessionManager }}>
        <PrinterPage />
        <ToastHost />
      </RuntimeContext.Provider>
    </QueryClientProvider>
  </LanguageRoot>,
)
