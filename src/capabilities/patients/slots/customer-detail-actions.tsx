/*
 * Puts a button on a customer's details that opens the matching patient's file, by way of the
 * `patient` parameter that the patients list reads.
 */
import { useNavigate } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { usePatientOfCustomer } from '../use-patients.ts'

/** Leads from a customer to the patient that they are. */
export default function PatientFileAction(props: SlotProps<'customer.detailActions'>) {
  return useCanAccess('/patients').allowed && <FileOfCustomer {...props} />
}

/**
 * A component of its own, so that the patient is looked up only after access is granted.
 */
function FileOfCustomer({ ctx: { customer } }: SlotProps<'customer.detailActions'>) {
  const navigate = useNavigate()
  const patient = usePatientOfCustomer(customer.id).data
  return (
    patient && (
      <Button
        icon="medical_information"
        onClick={() => void navigate(`/patients?patient=${encodeURIComponent(patient.id)}`)}
      >
        ملف المريض
      </Button>
    )
  )
}
