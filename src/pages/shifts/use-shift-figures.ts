import { useQuery } from '@tanstack/react-query'
import { useOnline } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { isShiftOpen, type Shift } from '#src/domain/shifts/shift.ts'
import { readShiftFigures } from '#src/domain/shifts/shift-figures.ts'

/** What is in the drawer of an open shift at this moment; nothing while it is being counted. */
export function useShiftFigures(shift: Shift) {
  const api = useApi()
  const online = useOnline()
  const { data } = useQuery({
    queryKey: ['shifts', 'figures', shift.id, { online }],
    queryFn: () => readShiftFigures(api, shift, online),
    enabled: isShiftOpen(shift),
    networkMode: 'always',
    // Figures of an earlier look would be compared with the money of now.
    gcTime: 0,
    staleTime: 0,
  })
  // Who looks at a shift while somebody else closes it reads the figures of its closing.
  return isShiftOpen(shift) ? data : undefined
}
