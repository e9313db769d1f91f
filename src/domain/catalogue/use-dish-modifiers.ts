import { useQuery } from '@tanstack/react-query'
import { useFeatures, useOnline } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { type DishModifierMap, dishModifierMap, readDishModifiers } from './modifiers.ts'

const noModifiers: DishModifierMap = new Map()

/** What is asked when a dish is sold. Offline it is what was read last. */
export function useDishModifiers(): DishModifierMap {
  const api = useApi()
  const isOffered = useFeatures().modifiers === true
  const online = useOnline()
  const { data } = useQuery({
    queryKey: queryKeys.list('pos-dish-modifier-links'),
    queryFn: () => readDishModifiers(api),
    select: dishModifierMap,
    enabled: isOffered && online,
    staleTime: 30_000,
    // Whoever comes back to the till without a line still needs it.
    gcTime: Number.POSITIVE_INFINITY,
  })
  return (isOffered && data) || noModifiers
}
