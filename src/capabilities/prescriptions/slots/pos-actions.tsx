/*
 * Gives the till a button that opens `/prescriptions`, and reads the drafts on the device while
 * that button is on screen.
 */
import { useQuery } from '@tanstack/react-query'
import { useNavigate } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { draftsOnDevice } from '../prescriptions.ts'

/**
 * Access is asked in this outer component so that the inner one, and the read it starts, is not
 * mounted for a user without it.
 */
export default function RxPosAction(props: SlotProps<'pos.actions'>) {
  return useCanAccess('/prescriptions').allowed && <PrescriptionsButton {...props} />
}

/**
 * The query's result goes unused here: it runs to fill the cache, where it counts as fresh for
 * five minutes (300,000 ms).
 */
function PrescriptionsButton({ ctx: { compact } }: SlotProps<'pos.actions'>) {
  const api = useApi()
  const navigate = useNavigate()
  // Kept for the time without a line.
  useQuery({ ...draftsOnDevice, queryFn: () => draftsOnDevice.read(api), staleTime: 300_000 })
  return (
    <Button
      icon="medication"
      title={compact ? 'الوصفات الطبية' : undefined}
      onClick={() => void navigate('/prescriptions')}
      className={compact ? 'min-h-10 px-2.5 text-xs' : 'min-h-13 flex-col gap-0.5 px-1.5 text-xs'}
    >
      {withEnglish('الوصفات', 'Prescriptions')}
    </Button>
  )
}
