/*
 * Changes the store's features and menu pages at once, without waiting for a settings form to be
 * saved. Apart from the interface mode, each action goes through `change`, which marks it busy,
 * queues the work, and reports the outcome in a toast. The work reads the app store only when its
 * turn comes, so it builds on the result of the press before it. Feature changes come back from
 * the server as a full profile that replaces the one in the store, while menu changes are written
 * as two settings.
 */
import { useState } from 'react'
import type { FeatureFlag } from '#src/access/features.ts'
import {
  enabledPathsSetting,
  hiddenPathsSetting,
  parsePathSet,
  serializePathSet,
  togglePathVisibility,
  type UiMode,
} from '#src/access/modes.ts'
import { managerRoles, normalizeRole } from '#src/access/roles.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useAccessUser, useBusinessType } from '#src/access/use-access.ts'
import type { ApiClient } from '#src/core/api-client.ts'
import { ApiError } from '#src/core/api-error.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { serial } from '#src/core/single-flight.ts'
import { parseBusinessProfile } from '#src/core/tenant.ts'
import { saveUiMode } from '#src/domain/settings/save-ui-mode.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { bootExtensions } from '#src/extensions/boot.ts'
import { toast } from '#src/ui/toast.tsx'

/** Each change starts from what the one before it has left, however fast they are pressed. */
const inTurn = serial((work: () => Promise<void>) => work())

/** Marks of the two resets, beside features and menu keys. */
export const featuresReset = 'reset:features'
export const menusReset = 'reset:menus'

/** The features tab's changes of the store. Each is saved as it is made; `busy` holds what is being changed. */
export function useStoreShape() {
  const api = useApi()
  const type = useBusinessType()
  const role = useAccessUser()?.role
  // An unknown role counts as not allowed. This gates the two feature actions only; menu pages and
  // the interface mode are not checked against it here.
  const mayEditFeatures = role !== undefined && managerRoles.has(normalizeRole(role))
  const [busy, setBusy] = useState<ReadonlySet<string>>(new Set())

  async function change(
    mark: string,
    work: () => Promise<void>,
    success: string,
    failure: (message: string) => string,
  ): Promise<void> {
    // State is replaced by a new set because React ignores an update that hands back the same
    // object. The mark is set before the work gets its turn, so a press that is still waiting
    // shows as busy too.
    setBusy((marks) => new Set(marks).add(mark))
    try {
      await inTurn(work)
      toast.success(success)
    } catch (error) {
      // Only an `ApiError` brings its own text into the toast; after other errors the fixed
      // wording stands alone. The error is not thrown on, which is why callers may drop the
      // promise with `void`.
      toast.error(failure(error instanceof ApiError ? error.message : ''))
    } finally {
      setBusy((marks) => new Set([...marks].filter((other) => other !== mark)))
    }
  }

  return {
    busy,
    mayEditFeatures,

    toggleStoreFeature(flag: FeatureFlag, on: boolean): void {
      if (!mayEditFeatures) {
        toast.warning('تعديل ميزات المتجر متاح للمالك أو المدير فقط')
        return
      }
      // The profile is read inside the work and not when the button is pressed. Read earlier, a
      // second quick press would compute its partner flags from features that the first press was
      // about to change.
      void change(
        flag,
        () => setFeatures(api, featureChanges(flag, on, useAppStore.getState().profile?.features ?? {})),
        on ? 'تم تفعيل الميزة في متجرك فوراً' : 'تم إيقاف الميزة وتبسيط الواجهة',
        (message) => `تعذّر تحديث الميزة: ${message}`,
      )
    },

    resetStoreFeatures(businessName: string): void {
      if (!mayEditFeatures) return
      void change(
        featuresReset,
        () => {
          // Sends null for each flag that the store has overridden, and leaves the others unnamed.
          // Overrides { dine_in: false, expiry: true } become { dine_in: null, expiry: null }.
          const own = Object.keys(useAppStore.getState().profile?.overrides ?? {})
          return setFeatures(api, Object.fromEntries(own.map((flag) => [flag, null])))
        },
        `تمت استعادة الميزات الافتراضية لنشاط «${businessName}»`,
        (message) => `تعذّر استعادة الافتراضيات: ${message}`,
      )
    },

    setMenuPageVisible(key: string, visible: boolean): void {
      void change(
        key,
        async () => {
          // Somebody else may have shown or hidden other pages a moment ago.
          await storeSettings.reload(api)
          // Must be read after the reload above. Both path sets are rewritten in full, so sets
          // taken from older settings would undo what others have just saved.
          const { settings, profile } = useAppStore.getState()
          await saveMenus(
            api,
            togglePathVisibility({
              key,
              visible,
              mode: uiModeStore.getState().uiMode,
              ctx: { businessType: type.id, baseKind: type.baseKind, features: profile?.features ?? {} },
              enabledPaths: parsePathSet(settings[enabledPathsSetting]),
              hiddenPaths: parsePathSet(settings[hiddenPathsSetting]),
            }),
          )
        },
        visible ? 'أُضيفت الصفحة إلى شريط القوائم' : 'أُخفيت الصفحة من شريط القوائم',
        (message) => `تعذّر حفظ تخصيص القائمة: ${message}`,
      )
    },

    resetMenuPages(): void {
      void change(
        menusReset,
        () => saveMenus(api, { enabledPaths: new Set(), hiddenPaths: new Set() }),
        'تمت استعادة القوائم الافتراضية المبسّطة',
        (message) => `تعذّر استعادة القوائم: ${message}`,
      )
    },

    // Stands outside `change`: the mode switches on screen first and is then handed on to be
    // saved, with no busy mark and no toast from here.
    setStoreUiMode(mode: UiMode): void {
      uiModeStore.getState().setUiMode(mode)
      saveUiMode(api, mode)
    },
  }
}

/** What must change together: colours stand on sizes, and sessions by the hour on tables. */
export function featureChanges(
  flag: FeatureFlag,
  on: boolean,
  features: Readonly<Record<string, boolean>>,
): Record<string, boolean> {
  // Starts with the pressed flag and adds a partner only if it has to move. Turning `variants` off
  // while `variant_colors` is on gives { variants: false, variant_colors: false }; turning
  // `variant_colors` off leaves `variants` alone.
  const changes = { [flag]: on }
  for (const [upper, base] of standsOn) {
    if (flag === upper && on && !features[base]) changes[base] = true
    if (flag === base && !on && features[upper]) changes[upper] = false
  }
  return changes
}

/**
 * Pairs of a feature and the one it needs. The loop compares with the pressed flag only, so a
 * chain of three would not be followed from end to end.
 */
const standsOn: readonly [FeatureFlag, FeatureFlag][] = [
  ['variant_colors', 'variants'],
  ['sessions', 'dine_in'],
]

async function setFeatures(api: ApiClient, p: Record<string, boolean | null>): Promise<void> {
  // The answer becomes the profile in force before the extensions are booted. If the call fails,
  // the store keeps the profile it had.
  const profile = parseBusinessProfile(await api.rpc('console_set_features', { p }))
  useAppStore.getState().setProfile(profile)
  await bootExtensions(api)
}

/**
 * Both settings are written in one call, since a page's visibility is worked out from the two sets
 * together. Empty sets restore the default menus.
 */
const saveMenus = (api: ApiClient, paths: Record<'enabledPaths' | 'hiddenPaths', Set<string>>) =>
  storeSettings.setMany(api, {
    [enabledPathsSetting]: serializePathSet(paths.enabledPaths),
    [hiddenPathsSetting]: serializePathSet(paths.hiddenPaths),
  })
