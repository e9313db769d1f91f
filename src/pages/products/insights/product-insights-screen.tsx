/*
 * Shows one of two product reports under a common date range. The range is held here and handed to
 * whichever report is open, so it survives a change of tab. Permission and product features decide
 * which tabs exist.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useHasPermission } from '#src/access/use-access.ts'
import { allDatesRange } from '#src/core/date-presets.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { type Choice, Tabs } from '#src/ui/segmented.tsx'
import { TesterCostReport } from './tester-cost-report.tsx'
import { VariantSalesReport } from './variant-sales-report.tsx'

type Tab = 'variants' | 'testers'

const variantsTab: Choice<Tab> = { value: 'variants', label: 'المبيعات حسب المقاس/اللون', icon: 'straighten' }
const testersTab: Choice<Tab> = { value: 'testers', label: 'العيّنات والتسترات', icon: 'water_drop' }

/** What sells by size and colour, and what was given away. */
export function ProductInsightsScreen() {
  const navigate = useNavigate()
  const maySeeSales = useHasPermission('reports')
  const { variants } = useProductFeatures()
  // The sales tab needs both the variants feature and the `reports` permission; the testers tab is
  // there regardless.
  const tabs = variants && maySeeSales ? [variantsTab, testersTab] : [testersTab]
  const [chosen, setChosen] = useState<Tab>('variants')
  const [range, setRange] = useState(allDatesRange)
  // The choice starts at 'variants' even where that tab is not offered, and both conditions can
  // change later, so a choice without a tab falls back to 'testers'.
  const tab = tabs.some(({ value }) => value === chosen) ? chosen : 'testers'
  return (
    <Page>
      <PageHeader
        title="تقارير الأصناف"
        onBack={() => void navigate('/products')}
        actions={<DateRangePicker dense value={range} onChange={setRange} />}
      />
      <Tabs label="تبويبات تقارير الأصناف" value={tab} onChange={setChosen} tabs={tabs} />
      {tab === 'variants' ? <VariantSalesReport range={range} /> : <TesterCostReport range={range} />}
    </Page>
  )
}
