/*
 * Switches between the list of patients and the list of appointments with two tabs.
 */
import { useState } from 'react'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { Tabs } from '#src/ui/segmented.tsx'
import { AppointmentsList } from './appointments-list.tsx'
import { PatientsList } from './patients-list.tsx'

/** The clinic's patients and their visits: `?patient=<id>` opens a patient's file. */
export default function PatientsPage() {
  // Kept in the component, so coming back to the page starts with the patients again. Only the
  // list of the chosen tab is mounted.
  const [tab, setTab] = useState<'patients' | 'appointments'>('patients')
  return (
    <Page>
      <PageHeader title="المرضى والمواعيد" />
      <Tabs
        label="المرضى والمواعيد"
        value={tab}
        onChange={setTab}
        tabs={[
          { value: 'patients', label: 'المرضى', icon: 'medical_information' },
          { value: 'appointments', label: 'المواعيد', icon: 'event' },
        ]}
      />
      {tab === 'patients' ? <PatientsList /> : <AppointmentsList />}
    </Page>
  )
}
