/*
 * Renders the shifts screen inside the shell against a replaced `fetch` that answers from an array
 * of generated shifts. A request goes through `ApiClient` to that `fetch`, which takes the
 * function's name from the path and runs the entry of `replies` under it. Opening and closing a
 * shift change the shared array, so a list fetched later shows them. The replacement, the session
 * and the line's state are all set before the first render, since the screen reads them from then
 * on.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { createRoot } from 'react-dom/client'
import { MemoryRouter, Route, Routes } from 'react-router'
import '#src/styles.css'
import { ApiClient } from '#src/core/api-client.ts'
import { useAppStore } from '#src/core/app-store.ts'
import type { PlatformConfig } from '#src/core/config.ts'
import { LanguageRoot } from '#src/core/language/language-root.ts'
import { queryClient } from '#src/core/query-client.ts'
import { RuntimeContext } from '#src/core/runtime.tsx'
import type { SessionManager } from '#src/core/session-manager.ts'
import { useSyncStatus } from '#src/core/sync-status.ts'
import { noCash, type Shift } from '#src/domain/shifts/shift.ts'
import ShiftRegistersScreen from '#src/pages/shifts/shifts-page.tsx'
import { Shell } from '#src/shell/frame/shell.tsx'
import { ConfirmDialogHost } from '#src/ui/confirm.tsx'
import { ToastHost } from '#src/ui/toast.tsx'

/**
 * The shifts page in its frame, over a stand-in for the server. `?face=loading|offline|stale|failed|empty|long` shows the list in that
 * state, `?role=cashier` what a cashier sees.
 */
const address = new URLSearchParams(location.search)
const face = address.get('face')

const hour = 3_600_000
const names = ['سارة العتيبي', 'أحمد عبد الرحمن السالم', 'Maria Santos']

/**
 * Only the times depend on the clock; the amounts follow from the index. Index 3 has sales of
 * 23757 / 7 + 120 = 3513.86 and refunds of 45, so 200 + 2108.31 - 45 = 2263.31 is expected, and a
 * difference of 35 makes the count 2298.31.
 */
function makeShift(index: number): Shift {
  const isOpen = index < 2
  // Shifts start 11 hours apart, the newest 2.2 hours ago. Index 2, the first closed one, opened
  // 24.2 hours ago and lasted 8, so no closing time lies in the future.
  const opened = Date.now() - index * 11 * hour - 2.2 * hour
  const sales = ((index * 7919) % 90_000) / 7 + 120
  const refunds = index % 3 === 0 ? 45 : 0
  const expected = 200 + sales * 0.6 - refunds
  // Null while the shift is open, as nothing has been counted yet. The closed ones take turns at
  // exact, short and over.
  const difference = isOpen ? null : ([0, -12.4, 0.6, 35, 0][index % 5] ?? 0)
  return {
    id: `00000000-0000-4000-8000-${String(index).padStart(12, '0')}`,
    user_id: `u${index % 3}`,
    user_name: names[index % 3] ?? null,
    opening_balance: 200,
    closing_balance: difference === null ? null : expected + difference,
    total_sales: sales,
    total_refunds: refunds,
    total_expenses: index % 4 === 1 ? 80 : 0,
    expected_balance: expected,
    actual_balance: difference === null ? null : expected + difference,
    difference,
    ...noCash,
    status: isOpen ? 'open' : 'closed',
    opened_at: new Date(opened).toISOString(),
    closed_at: isOpen ? null : new Date(opened + 8 * hour).toISOString(),
    notes: index === 6 ? 'أُعطي زبون باقي أكثر من حقه' : null,
  }
}

/**
 * Newest first. The handlers below change this array in place.
 */
const shifts =
  face === 'empty' ? [] : Array.from({ length: face === 'long' ? 200 : 40 }, (_, at) => makeShift(at))

type Args = Record<string, unknown>
/**
 * Keyed by the function's name in the address. A handler that gives undefined is answered as a
 * 404.
 */
const replies: Record<string, (args: Args) => unknown> = {
  shifts_list: () => shifts,
  open_shift: ({ p_opening }) => {
    const opened = { ...makeShift(0), id: crypto.randomUUID(), opening_balance: Number(p_opening) }
    // Goes to the front to keep the newest first. With nothing sold yet, the drawer is expected to
    // hold just the opening amount.
    shifts.unshift({
      ...opened,
      opened_at: new Date().toISOString(),
      total_sales: 0,
      expected_balance: Number(p_opening),
    })
    return shifts[0]
  },
  shift_live_stats: ({ p_shift_id }) => {
    const shift = shifts.find((each) => each.id === p_shift_id)
    // Cash is the same 0.6 of sales that `makeShift` counts on: index 0 has sales of 120, so 200 +
    // 72 - 45 = 227 is expected.
    return {
      ...shift,
      cash_sales: (shift?.total_sales ?? 0) * 0.6,
      cash_refunds: shift?.total_refunds,
      expected_cash: shift?.expected_balance,
    }
  },
  close_shift: ({ p_shift_id, p_closing, p_notes }) => {
    const index = shifts.findIndex((each) => each.id === p_shift_id)
    // The id has to be one from the list: the cast hides the undefined that an unknown one would
    // give.
    const shift = shifts[index] as Shift
    const counted = p_closing as number | null
    // A shift closed without a count keeps a null difference, which is not the same as 0. Counting
    // 220 where 227 is expected gives -7.
    const difference = counted === null ? null : counted - (shift.expected_balance ?? 0)
    const closed = { closing_balance: counted, difference, notes: p_notes as string | null, status: 'closed' }
    shifts[index] = { ...shift, ...closed, closed_at: new Date().toISOString() }
    return shifts[index]
  },
  my_today_attendance: () => ({ is_checked_in: true }),
}

const realFetch = globalThis.fetch
globalThis.fetch = async (input, init) => {
  const name = /\/rest\/v1\/rpc\/(\w+)/.exec(String(input))?.[1]
  // Answered before the delay and the faces, so notifications are an empty list in every state,
  // offline too.
  if (String(input).includes('/rest/v1/merchant_notifications')) return Response.json([])
  if (!name) return realFetch(input, init)
  // 1e8 ms is more than 27 hours, so the loading state stays for as long as anyone looks at it.
  await new Promise((resolve) => setTimeout(resolve, face === 'loading' ? 1e8 : 250))
  if (face === 'offline') throw new TypeError('Failed to fetch')
  // The failed face never runs the handler, so a refused opening or closing leaves the array as it
  // was.
  const reply = face === 'failed' ? undefined : replies[name]?.(JSON.parse(String(init?.body ?? '{}')))
  return reply === undefined
    ? Response.json({ message: 'تعذّر الوصول إلى قاعدة البيانات' }, { status: face === 'failed' ? 500 : 404 })
    : Response.json(reply)
}

const store = useAppStore.getState()
store.setTenant({
  id: 'store',
  slug: 'noor',
  name: 'أسواق النور',
  businessType: 'grocery',
  country: 'SA',
  currency: 'SAR',
  logoUrl: null,
})
// `u0` also owns the generated shift 0, which is open, so whoever is signed in starts with an open
// shift.
store.setSession({
  accessToken: 'token',
  refreshToken: '',
  expiresAt: Date.now() + hour,
  user: { id: 'u0', user_metadata: { display_name: names[0] } },
  claims: { app_metadata: { role: address.get('role') ?? 'owner', tenant_id: 'store' } },
})
store.setProfile({
  businessType: 'grocery',
  baseKind: 'retail',
  nameAr: 'بقالة',
  descriptionAr: '',
  icon: 'storefront',
  grp: 'store',
  features: {},
  featureValues: {},
  overrides: {},
  starterCategories: [],
})
const loseLine = () => {
  store.setOnline(false)
  useSyncStatus.setState({ status: 'offline', nextProbeAt: Date.now() + 16_000 })
}
if (face === 'offline') loseLine()
// 900 ms is well past the 250 ms of a reply, so the list can arrive before the line goes. The
// offline face loses it before the first render instead.
if (face === 'stale') setTimeout(loseLine, 900)
useAppStore.setState({ bootstrapped: true })

const cfg = { restUrl: '/rest/v1', authUrl: '/auth/v1', anonKey: 'anon', apiUrl: '' } as PlatformConfig
const api = new ApiClient(cfg, () => 'token')

// The star path shows this screen wherever a link in the shell leads. `auth` is an empty object
// behind a cast, so calling a method on it would throw.
createRoot(document.getElementById('root') as HTMLElement).render(
  <LanguageRoot>
    <QueryClientProvider client={queryClient}>
      <RuntimeContext.Provider value={{ cfg, api, auth: {} as SessionManager }}>
        <MemoryRouter initialEntries={['/shifts']}>
          <Routes>
            <Route element={<Shell />}>
              <Route path="*" element={<ShiftRegistersScreen />} />
            </Route>
          </Routes>
        </MemoryRouter>
        <ToastHost />
        <ConfirmDialogHost />
      </RuntimeContext.Provider>
    </QueryClientProvider>
  </LanguageRoot>,
)
