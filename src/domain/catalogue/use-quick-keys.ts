import { useMemo } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { useSetting } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSettings } from '../settings/store-settings.ts'
import {
  moveQuickKey,
  parseQuickKeys,
  type QuickKey,
  quickKeysKey,
  serializeQuickKeys,
} from './quick-keys.ts'

/** The pinned products of the store, and their changes; each change resolves once the server has it. */
export function useQuickKeys() {
  const api = useApi()
  const setting = useSetting(quickKeysKey)
  const canEdit = useHasPermission('settings')
  return useMemo(() => {
    const keys = parseQuickKeys(setting)
    const save = (list: readonly QuickKey[]) => storeSettings.set(api, quickKeysKey, serializeQuickKeys(list))
    const change = async (patch: (keys: readonly QuickKey[]) => readonly QuickKey[]) => {
      // Somebody may have pinned another product since this page read the list. Without a line, saving says so.
      await storeSettings.reload(api).catch(() => undefined)
      await save(patch(parseQuickKeys(storeSettings.get(quickKeysKey))))
    }
    const isPinned = (productId: string) => keys.some((key) => key.product_id === productId)
    return {
      keys,
      canEdit,
      save,
      isPinned,
      pin: (productId: string, label?: string) =>
        change((now) =>
          now.some((key) => key.product_id === productId)
            ? now
            : [...now, { product_id: productId, ...(label && { label }) }],
        ),
      unpin: (productId: string) => change((now) => now.filter((key) => key.product_id !== productId)),
      move: (productId: string, step: -1 | 1) => change((now) => moveQuickKey(now, productId, step)),
    }
  }, [api, setting, canEdit])
}
