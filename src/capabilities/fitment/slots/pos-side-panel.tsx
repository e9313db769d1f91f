import { useState } from 'react'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Tabs } from '#src/ui/segmented.tsx'
import { PartNumberSearch } from '../part-number-search.tsx'
import { VehicleSearch } from '../vehicle-search.tsx'

/** Finds parts by the customer's vehicle or by one of their numbers, and puts them into the cart. */
export default function FitmentSidePanel({ ctx }: SlotProps<'pos.sidePanel'>) {
  const [tab, setTab] = useState<'vehicle' | 'number'>('vehicle')
  return (
    <div className="flex flex-col gap-3">
      <Tabs
        label="طريقة البحث"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'vehicle', label: 'المركبة', icon: 'car_repair' },
          { value: 'number', label: 'رقم القطعة', icon: 'numbers' },
        ]}
      />
      {/* Both stay: each keeps what it has found. */}
      <div hidden={tab !== 'vehicle'}>
        <VehicleSearch ctx={ctx} />
      </div>
      <div hidden={tab !== 'number'}>
        <PartNumberSearch ctx={ctx} />
      </div>
    </div>
  )
}
