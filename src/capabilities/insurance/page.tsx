/*
 * Lays out the medical insurance screen as two tabs and keeps which one is chosen.
 */
import { useState } from 'react'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { ClaimsTab } from './claims-tab.tsx'
import { InsurersTab } from './insurers-tab.tsx'

/** The store's insurers with what they owe, and the claims against them. */
export default function InsurancePage() {
  // Only the chosen tab is mounted. Switching away unmounts the other, and state it holds itself,
  // such as an open dialog, is gone on return.
  const [tab, setTab] = useState<'insurers' | 'claims'>('insurers')
  return (
    <Page>
      <PageHeader title="التأمين الطبي" />
      <Tabs
        label="التأمين الطبي"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'insurers', label: 'شركات التأمين', icon: 'verified_user' },
          { value: 'claims', label: 'المطالبات', icon: 'receipt_long' },
        ]}
      />
      {tab === 'insurers' ? <InsurersTab /> : <ClaimsTab />}
    </Page>
  )
}
