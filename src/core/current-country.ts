/*
 * Turns the app state into the store's country profile, through one selector shared by a plain
 * function and a hook.
 */
import { useMemo } from 'react'
import { type AppState, useAppStore } from './app-store.ts'
import { type CountryProfile, countryProfile, resolveCountryCode } from './countries.ts'

const storeCountryCode = (state: AppState) =>
  resolveCountryCode(state.tenant?.country, state.settings.country)

/** The store's country, for code outside screens. */
export function currentCountry(): CountryProfile {
  return countryProfile(storeCountryCode(useAppStore.getState()))
}

export function useCountry(): CountryProfile {
  const code = useAppStore(storeCountryCode)
  // Keeps the profile's identity between renders, since an unlisted code would otherwise give a
  // new object each time.
  return useMemo(() => countryProfile(code), [code])
}
