/*
 * Shows the vehicle tied to the sale at checkout and offers it to the checkout as the value
 * `vehicle`. It reads the same current vehicle as the side panel's search, and its close button
 * unties the vehicle by saving null.
 */
import type { SlotProps } from '#src/extensions/slots.ts'
import { useCheckoutValues } from '#src/extensions/use-checkout-values.ts'
import { IconButton } from '#src/ui/button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { saveFitmentVehicle, useFitmentVehicle } from '../current-vehicle.ts'
import { vehicleLabel } from '../vehicles.ts'

/** The vehicle that the invoice will name. */
export default function CheckoutVehicleChip({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  const vehicle = useFitmentVehicle()
  // Stands before the early return because hooks must run in the same order on each render, also
  // on those that draw no chip.
  useCheckoutValues(ctx, () => ({ vehicle }))
  if (!vehicle) return null
  return (
    <div className="flex items-center gap-2 rounded-xl border border-accent/35 bg-accent-light px-4 py-1.5 text-sm">
      <Icon name="directions_car" size={18} className="shrink-0 text-accent-ink" />
      <span className="shrink-0">المركبة:</span>
      <Name className="min-w-0 font-semibold">{vehicleLabel(vehicle)}</Name>
      <IconButton
        icon="close"
        title="فكّ ربط المركبة بالفاتورة"
        className="ms-auto"
        onClick={() => saveFitmentVehicle(null)}
      />
    </div>
  )
}
