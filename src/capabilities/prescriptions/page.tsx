/*
 * Shows the prescriptions list and, for those with the reports permission, a second tab with the
 * register of controlled drugs. The chosen tab is local state, which the permission can overrule.
 */
import { useState } from 'react'
import { useHasPermission } from '#src/access/use-access.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { ControlledDrugRegisterView } from './controlled-register.tsx'
import { PrescriptionsListView } from './prescriptions-list.tsx'

export default function PrescriptionsPage() {
  // Without this permission the tabs are not drawn at all.
  const mayRead = useHasPermission('reports')
  const [tab, setTab] = useState<'prescriptions' | 'register'>('prescriptions')
  // The permission is applied on every render, so if it goes while the register is open, the list
  // takes its place. Only the view shown is mounted, so the register's query hook doesn't run
  // behind the list.
  const shown = mayRead ? tab : 'prescriptions'
  return (
    <Page>
      <PageHeader title="الوصفات الطبية" />
      {mayRead && (
        <Tabs
          label="الوصفات الطبية"
          value={shown}
          onChange={setTab}
          tabs={[
            { value: 'prescriptions', label: withEnglish('الوصفات', 'Prescriptions'), icon: 'medication' },
            { value: 'register', label: 'سجل الأدوية المراقبة', icon: 'warning_amber' },
          ]}
        />
      )}
      {shown === 'register' ? <ControlledDrugRegisterView /> : <PrescriptionsListView />}
    </Page>
  )
}
