/*
 * Mounts the e-invoicing tab alone, with an API client aimed at the server and token named in the
 * page's address. The store's settings are loaded before the first render, and later changes to
 * them show in the document's title, where a test can read them.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { MemoryRouter } from 'react-router'
import '#src/styles.css'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { queryClient } from '#src/core/query-client.ts'
import { RuntimeContext } from '#src/core/runtime.tsx'
import type { SessionManager } from '#src/core/session-manager.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { ZatcaTab } from '#src/pages/settings/zatca-tab.tsx'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { ToastHost } from '#src/ui/toast.tsx'

/** The e-invoicing tab by itself, over the real server: `?server=` is its origin, `?token=` who has signed in. */
const address = new URLSearchParams(location.search)
/**
 * Without it the addresses become relative, so calls go to whoever serves this page.
 */
const server = address.get('server') ?? ''
const cfg = {
  restUrl: `${server}/rest/v1`,
  authUrl: `${server}/auth/v1`,
  anonKey: 'anon',
  apiUrl: server,
} as PlatformConfig
const api = new ApiClient(cfg, () => address.get('token'))

useAppStore.getState().setOnline(true)
// Rendering waits for this. A failed load is swallowed, so the tab still appears, without fresh
// settings.
await storeSettings.reload(api).catch(() => undefined)

// The page round the tab shows what the server has written into the store's settings.
useAppStore.subscribe(({ settings }) => {
  // Runs on changes after this point, not for the settings just loaded.
  document.title = settings.tax_number ?? ''
})

// The draft is always empty and changes to it are dropped, so the tab has no unsaved edits from
// outside.
createRoot(document.getElementById('root') as HTMLElement).render(
  <LanguageRoot>
    <QueryClientProvider client={queryClient}>
      <RuntimeContext.Provider value={{ cfg, api, auth: {} as SessionManager }}>
        <MemoryRouter>
          <main className="mx-auto max-w-6xl p-4">
            <ZatcaTab draft={{}} onDraft={() => undefined} />
          </main>
        </MemoryRouter>
        <ToastHost />
        <ConfirmDialogHost />
      </RuntimeContext.Provider>
    </QueryClientProvider>
  </LanguageRoot>,
)
