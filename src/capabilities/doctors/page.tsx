/*
 * Switches between the list of doctors and the commission report under one header, starting with
 * the list.
 */
import { useState } from 'react'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { DoctorCommissionsTab } from './commissions-tab.tsx'
import { DoctorsListTab } from './doctors-list.tsx'

/** The store's doctors, and what each of them has earned. */
export default function DoctorsPage() {
  // Just the chosen tab is mounted, so the report's date range is back at all dates after a switch
  // away and back.
  const [tab, setTab] = useState<'doctors' | 'commissions'>('doctors')
  return (
    <Page>
      <PageHeader title="الأطباء والعمولات" />
      <Tabs
        label="الأطباء والعمولات"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'doctors', label: 'الأطباء', icon: 'medical_services' },
          { value: 'commissions', label: 'العمولات', icon: 'payments' },
        ]}
      />
      {tab === 'doctors' ? <DoctorsListTab /> : <DoctorCommissionsTab />}
    </Page>
  )
}
