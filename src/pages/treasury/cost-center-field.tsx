import type { ComponentProps } from 'react'
import { useCostCenters } from '#src/domain/accounting/use-accounts.ts'
import { SelectField } from '#src/ui/fields.tsx'

/** One of the ledger's cost centres; not there in a store that has none. */
export function CostCenterField(props: Omit<ComponentProps<typeof SelectField>, 'options'>) {
  const { data: centers = [] } = useCostCenters(true)
  if (centers.length === 0) return null
  const options = centers.map(({ id, code, name }) => ({ value: id, label: `${code} — ${name}` }))
  return <SelectField placeholder="بدون" names options={options} {...props} />
}
