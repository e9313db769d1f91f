/*
 * Adds a button to the till that leads to the patients screen, for those who have access to it.
 */
import { useNavigate } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'

export default function AppointmentsPosAction({ ctx: { compact } }: SlotProps<'pos.actions'>) {
  // Stands above the early return, since hooks must run in the same order on every render.
  const navigate = useNavigate()
  if (!useCanAccess('/patients').allowed) return null
  return (
    <Button
      icon="event"
      title={compact ? 'المرضى والمواعيد' : undefined}
      onClick={() => void navigate('/patients')}
      className={compact ? 'min-h-10 px-2.5 text-xs' : 'min-h-13 flex-col gap-0.5 px-1.5 text-xs'}
    >
      المواعيد
    </Button>
  )
}
