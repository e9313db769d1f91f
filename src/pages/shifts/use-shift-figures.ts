import { useQuery } from '@tanstack/react-query'
import { useOnline } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isShiftOpen, type Shift } from '#src/domain/shifts/shift.ts'
import { readShiftFigures } from '#src/domain/shifts/shift-figures.ts'

/** What is in the drawer at this moment, or was at its closing; null where only the sum is known, undefined while it is read. */
export function useShiftFigures(shift: Shift) {
  const api = useApi()
  const online = useOnline()
  const { data } = useQuery({
    // Who looks at a shift while somebody else closes it reads the figures of its closing.
    queryKey: ['shifts', 'figures', shift.id, { online, isOpen: isShiftOpen(shift) }],
    queryFn: () => readShiftFigures(api, shift, online),
    networkMode: 'always',
    // Figures of an earlier look would be compared with the money of now.
    gcTime: 0,
    staleTime: 0,
  })
  return data
}
