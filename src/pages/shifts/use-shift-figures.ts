import { useQuery } from '@tanstack/react-query'
import type { ApiClient } from '#src/core/api-client.ts'
import { useOnline } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { localShiftStats, readQueuedWork, shiftStatsWithQueues } from '#src/domain/shifts/queued-figures.ts'
import { isShiftOpen, type Shift } from '#src/domain/shifts/shift.ts'
import { shiftsApi } from '#src/domain/shifts/shifts.ts'

/** What is in the drawer of an open shift at this moment; nothing while it is being counted. */
export function useShiftFigures(shift: Shift) {
  const api = useApi()
  const online = useOnline()
  const { data } = useQuery({
    queryKey: ['shifts', 'figures', shift.id, { online }],
    queryFn: () => (online ? liveFigures(api, shift) : localShiftStats(shift)),
    enabled: isShiftOpen(shift),
    networkMode: 'always',
    // Figures of an earlier look would be compared with the money of now.
    gcTime: 0,
    staleTime: 0,
  })
  // Who looks at a shift while somebody else closes it reads the figures of its closing.
  return isShiftOpen(shift) ? data : undefined
}

async function liveFigures(api: ApiClient, shift: Shift) {
  try {
    const [live, work] = await Promise.all([shiftsApi.liveStats(api, shift.id), readQueuedWork()])
    return shiftStatsWithQueues(shift, work.sales, work.ops, live)
  } catch {
    return localShiftStats(shift) // The shift can be closed without the server too.
  }
}
