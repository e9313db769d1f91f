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
    const isPinned = (productId: string) => keys.some((key) => key.product_id === productId)
    return {
      keys,
      canEdit,
      save,
      isPinned,
      async pin(productId: string, label?: string): Promise<void> {
        if (!isPinned(productId)) await save([...keys, { product_id: productId, ...(label && { label }) }])
      },
      unpin: (productId: string) => save(keys.filter((key) => key.product_id !== productId)),
      move: (productId: string, step: -1 | 1) => save(moveQuickKey(keys, productId, step)),
    }
  }, [api, setting, canEdit])
}
