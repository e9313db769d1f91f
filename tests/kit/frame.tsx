/*
 * Renders the application's shell around an empty card, in a state taken from the page's query.
 * The shared stores are filled first, with tenant, profile, session, shift, sync status and
 * preferences, and only then is the tree mounted, so its first drawing already finds them.
 * Requests to the server's paths are answered at fetch with empty results. An extension of its own
 * shows in the toolbar what the shell tells it.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { MemoryRouter, Route, Routes } from 'react-router'
import '#src/styles.css'
import { businessTypeById } from '#src/access/business-types.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { setBrandPlatformSettings } from '#src/core/brand/brand.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { queryClient } from '#src/core/query-client.ts'
import { RuntimeContext } from '#src/core/runtime.tsx'
import type { SessionManager } from '#src/core/session-manager.ts'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { registerExtensionSource } from '#src/extensions/registry.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Shell } from '#src/shell/frame/shell.tsx'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { ToastHost } from '#src/ui/toast.tsx'

/**
 * The frame by itself, over a stand-in for the server. `?type=restaurant&role=cashier&page=/sales&layout=top&mode=full`
 * chooses what it is drawn for; `pending=3` cuts the line with so many sales waiting, `notice=…` and `preview` show
 * their banners.
 */
const address = new URLSearchParams(location.search)
const hour = 3_600_000

// Always enabled, so its contribution can be looked for in either layout.
registerExtensionSource({
  id: 'frame',
  isEnabled: () => true,
  manifests: [
    {
      key: 'frame',
      name: 'تجربة',
      description: '',
      icon: 'extension',
      offline: { mode: 'partial', note: '' },
      routes: {},
      nav: [],
      slots: {
        'shell.toolbar': async () => ({
          // Writes the shell's compact flag out as text, which makes the decision visible from
          // outside.
          default: ({ ctx }: SlotProps<'shell.toolbar'>) => (
            <span data-testid="contribution">{ctx.compact ? 'compact' : 'full'}</span>
          ),
        }),
      },
    },
  ],
})

const realFetch = globalThis.fetch
globalThis.fetch = async (input, init) => {
  // Takes what follows the version in a rest or auth address; anything else, such as the page's
  // own modules, goes to the real fetch.
  const path = /\/(rest|auth)\/v1\/(.+)/.exec(String(input))?.[2]
  if (!path) return realFetch(input, init)
  // Procedures give null and the rest an empty list, so rpc/x answers null and sales answers [].
  return Response.json(path.startsWith('rpc/') ? null : [])
}

const type = businessTypeById(address.get('type') ?? 'grocery')
// A mistyped type stops the page here instead of drawing a frame without a profile.
if (!type) throw new Error('No such business type')
const store = useAppStore.getState()
store.setTenant({
  id: 'store',
  slug: 'noor',
  name: address.get('name') ?? 'أسواق النور',
  businessType: type.id,
  country: 'SA',
  currency: 'SAR',
  logoUrl: null,
})
// The profile is derived from the business type, with its default features copied so that the
// type's own object is not shared.
store.setProfile({
  businessType: type.id,
  baseKind: type.baseKind,
  nameAr: type.nameAr,
  descriptionAr: '',
  icon: type.icon,
  grp: type.group,
  features: { ...type.defaultFeatures } as Record<string, boolean>,
  featureValues: {},
  overrides: {},
  starterCategories: [],
})
// The session lasts an hour from loading. The role defaults to owner, and the preview claim is
// added when the parameter is present, whatever its value.
store.setSession({
  accessToken: 'token',
  refreshToken: '',
  expiresAt: Date.now() + hour,
  user: { id: 'u0', email: 'sara@noor.test', user_metadata: { display_name: 'سارة العتيبي' } },
  claims: {
    app_metadata: { role: address.get('role') ?? 'owner', tenant_id: 'store' },
    ...(address.has('preview') && { impersonated_by: 'support' }),
  },
})
// The shift was opened 2.1 hours ago, that is 2 hours and 6 minutes.
useAppStore.setState({
  bootstrapped: true,
  shift: { id: 's1', openedAt: new Date(Date.now() - 2.1 * hour).toISOString(), openingCash: 0 },
})
// With pending=3 the status is offline, three sales wait, and the next probe is due 16 seconds
// after loading.
if (address.has('pending')) {
  const counts = { pending: Number(address.get('pending')), failed: 0, synced: 0 }
  useSyncStatus.setState({ status: 'offline', counts, nextProbeAt: Date.now() + 16_000 })
}
setBrandPlatformSettings({ announcement: address.get('notice') ?? '' })
// Any value but top gives the sidebar, and below any mode but full gives the simple one.
useDevicePrefs.setState({ navLayout: address.get('layout') === 'top' ? 'top' : 'sidebar' })
uiModeStore.setState({ uiMode: address.get('mode') === 'full' ? 'full' : 'simple' })

const cfg = {
  restUrl: '/rest/v1',
  authUrl: '/auth/v1',
  anonKey: 'anon',
  siteDomain: 'localhost',
} as PlatformConfig
const api = new ApiClient(cfg, () => 'token')

// The router keeps its path in memory, since the browser's address is that of this page; the page
// parameter sets where it starts. The catch-all route draws the same card for every path inside
// the shell.
createRoot(document.getElementById('root') as HTMLElement).render(
  <LanguageRoot>
    <QueryClientProvider client={queryClient}>
      <RuntimeContext.Provider value={{ cfg, api, auth: {} as SessionManager }}>
        <MemoryRouter initialEntries={[address.get('page') ?? '/sales']}>
          <Routes>
            <Route element={<Shell />}>
              <Route path="*" element={<div className="card h-96" />} />
            </Route>
          </Routes>
          <ConfirmDialogHost />
        </MemoryRouter>
        <ToastHost />
      </RuntimeContext.Provider>
    </QueryClientProvider>
  </LanguageRoot>,
)
