/*
 * Adds a button to the till that opens the orders page; compact makes it smaller and gives it a
 * title longer than its visible label.
 */
import { useNavigate } from 'react-router'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'

export default function DineInPosAction({ ctx: { compact } }: SlotProps<'pos.actions'>) {
  const navigate = useNavigate()
  return (
    <Button
      icon="table_restaurant"
      title={compact ? 'الطاولات والطلبات' : undefined}
      onClick={() => void navigate('/orders')}
      className={compact ? 'min-h-10 px-2.5 text-xs' : 'min-h-13 flex-col gap-0.5 px-1.5 text-xs'}
    >
      الطاولات
    </Button>
  )
}
