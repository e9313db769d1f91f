import { create } from 'zustand'
import { type Currency, currencyByCode, MoneyFormatter } from './money.ts'
import type { Session } from './session.ts'
import type { BusinessProfile, TenantInfo } from './tenant.ts'

/** The cashier's open shift. */
export type CurrentShift = { id: string; openedAt: string; openingCash: number }

export type AddonsState = { enabled: ReadonlySet<string> }

export type AppState = {
  session: Session | null
  tenant: TenantInfo | null
  profile: BusinessProfile | null
  addons: AddonsState
  currency: Currency
  /** Always of `currency`. */
  money: MoneyFormatter
  /** The store's settings, over the public ones of the platform. */
  settings: Record<string, string>
  /** The server is believed to be within reach. */
  online: boolean
  posFullscreen: boolean
  shift: CurrentShift | null
  /** The store's data has been loaded for the signed-in user. */
  bootstrapped: boolean

  setSession(session: Session | null): void
  setTenant(tenant: TenantInfo | null): void
  setProfile(profile: BusinessProfile | null): void
  setAddons(addons: AddonsState): void
  setCurrency(code: string): void
  setSettings(settings: Record<string, string>): void
  /** In memory only; the settings services write to the server. */
  patchSetting(key: string, value: string): void
  setOnline(online: boolean): void
  setPosFullscreen(on: boolean): void
  /** What this device knows of its shifts outlives the page elsewhere: the till sells into this one. */
  setShift(shift: CurrentShift | null): void
  setBootstrapped(done: boolean): void
  /** Forgets the user. The store and its currency stay. */
  reset(): void
}

const noAddons: AddonsState = { enabled: new Set() }

const inCurrency = (code: string) => {
  const currency = currencyByCode(code)
  return { currency, money: new MoneyFormatter(currency) }
}

export const useAppStore = create<AppState>()((set) => ({
  session: null,
  tenant: null,
  profile: null,
  addons: noAddons,
  ...inCurrency('SAR'),
  settings: {},
  online: globalThis.navigator?.onLine ?? true,
  posFullscreen: false,
  shift: null,
  bootstrapped: false,

  setSession: (session) =>
    set((state) => ({
      session,
      bootstrapped: state.bootstrapped && session !== null && session.user.id === state.session?.user.id,
    })),
  setTenant: (tenant) => set({ tenant, ...(tenant && inCurrency(tenant.currency)) }),
  setProfile: (profile) => set({ profile }),
  setAddons: (addons) => set({ addons }),
  setCurrency: (code) => set(inCurrency(code)),
  setSettings: (settings) => set({ settings }),
  patchSetting: (key, value) => set((state) => ({ settings: { ...state.settings, [key]: value } })),
  setOnline: (online) => set({ online }),
  setPosFullscreen: (posFullscreen) => set({ posFullscreen }),
  setShift: (shift) => set({ shift }),
  setBootstrapped: (bootstrapped) => set({ bootstrapped }),
  reset: () =>
    set({
      session: null,
      profile: null,
      settings: {},
      addons: noAddons,
      shift: null,
      bootstrapped: false,
      posFullscreen: false,
    }),
}))

export const useTenant = (): TenantInfo | null => useAppStore((state) => state.tenant)

export const useMoney = (): MoneyFormatter => useAppStore((state) => state.money)

// One object for all, so that readers are not drawn again while there is no profile.
const noFeatures: Record<string, boolean> = {}

export const useFeatures = (): Record<string, boolean> =>
  useAppStore((state) => state.profile?.features ?? noFeatures)

export const useSetting = (key: string, fallback = ''): string =>
  useAppStore((state) => state.settings[key] ?? fallback)

export const useOnline = (): boolean => useAppStore((state) => state.online)
