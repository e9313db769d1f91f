import { useCallback, useMemo } from 'react'
import { useAppStore, useFeatures, useSetting } from '#src/core/app-store.ts'
import { sessionPermissions, sessionRole } from '#src/core/session.ts'
import { type BusinessTerm, type BusinessType, resolveBusinessType } from './business-types.ts'
import { enabledPathsSetting, hiddenPathsSetting, parsePathSet } from './modes.ts'
import type { PermissionKey } from './permissions.ts'
import { type AccessUser, hasPermission, managerRoles, normalizeRole } from './roles.ts'
import { type AccessContext, type AccessDecision, checkRouteAccess, landingPath } from './routes.ts'

/** The signed-in person as the access rules see them; null when nobody is signed in. */
export function useAccessUser(): AccessUser | null {
  const session = useAppStore((state) => state.session)
  return useMemo(
    () => session && { role: sessionRole(session), permissions: sessionPermissions(session) },
    [session],
  )
}

export function useHasPermission(key: PermissionKey): boolean {
  const user = useAccessUser()
  return user !== null && hasPermission(user, key)
}

export function useIsAdmin(): boolean {
  const user = useAccessUser()
  return user !== null && normalizeRole(user.role) === 'admin'
}

export function useIsManager(): boolean {
  const user = useAccessUser()
  return user !== null && managerRoles.has(normalizeRole(user.role))
}

export function useAccessContext(): AccessContext {
  const user = useAccessUser()
  const profile = useAppStore((state) => state.profile)
  const features = useFeatures()
  return useMemo(
    () => ({
      user,
      features,
      businessType: profile?.businessType ?? 'general',
      businessKind: profile?.baseKind ?? 'retail',
      cloud: true,
    }),
    [user, features, profile],
  )
}

/** Answers `can(path)`; the function stays the same until the session or the business profile changes. */
export function useRouteAccess(): (path: string) => AccessDecision {
  const context = useAccessContext()
  return useCallback((location) => checkRouteAccess({ ...context, location }), [context])
}

export function useCanAccess(path: string): AccessDecision {
  return useRouteAccess()(path)
}

export function useLandingPath(): string {
  return landingPath(useAccessContext())
}

export function useBusinessType(): BusinessType {
  const profile = useAppStore((state) => state.profile)
  return useMemo(() => resolveBusinessType(profile), [profile])
}

/** Answers `label(term, fallback)`: the business type's own word for a thing, or the caller's. */
export function useBusinessLabel(): (term: BusinessTerm, fallback: string) => string {
  const { labels } = useBusinessType()
  return useCallback((term, fallback) => labels[term] ?? fallback, [labels])
}

/** What the business calls one of its goods, for sentences that bring the article themselves: «اسم الـطبق», «3 طبق». */
export const useProductWord = (): string => useBusinessLabel()('product', 'صنف').replace(/(^|[\s/])ال/g, '$1')

/** The pages that this store shows or hides against the interface mode. */
export function useUiPathOverrides(): { enabledPaths: Set<string>; hiddenPaths: Set<string> } {
  const enabled = useSetting(enabledPathsSetting)
  const hidden = useSetting(hiddenPathsSetting)
  return useMemo(
    () => ({ enabledPaths: parsePathSet(enabled), hiddenPaths: parsePathSet(hidden) }),
    [enabled, hidden],
  )
}
