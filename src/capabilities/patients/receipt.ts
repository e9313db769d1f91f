/*
 * Prints the patient and the doctor noted in a sale's `meta` after the receipt's header.
 */
import { withDoctorTitle } from '#src/domain/clinic/doctors.ts'
import type { ReceiptFunction } from '#src/extensions/receipt-contribution.ts'

/**
 * `meta` may hold anything: a number counts as no name, like blank text.
 */
const words = (value: unknown): string => (typeof value === 'string' ? value.trim() : '')

// untranslated: receipts are Arabic
const patientReceiptLines: ReceiptFunction = ({ meta }) => {
  const [patient, doctor] = [words(meta.patient_name), words(meta.doctor_name)]
  const lines = [patient && `المريض: ${patient}`, doctor && `الطبيب: ${withDoctorTitle(doctor)}`]
  // A missing name has left an empty string here.
  const known = lines.filter(Boolean)
  return known.length > 0 ? [{ place: 'afterHeader', lines: known }] : []
}

export default patientReceiptLines
