/*
 * Condenses a patient's code, phone, gender and age into one clipped line; on a small viewport the
 * gender and the caller's children give way.
 */
import type { ReactNode } from 'react'
import { useViewport } from '#src/core/use-viewport.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { genderLabel, type PatientFace, patientAge } from './patients.ts'

export interface PatientFactsProps {
  patient: PatientFace
  children?: ReactNode
}

/** By what a patient is told from others of the same name, in one line. */
export function PatientFacts({ patient, children }: PatientFactsProps) {
  const { code, phone, gender, birth_date } = patient
  // Null means no readable birth date. An infant's 0 is a real age, so the line tests against null
  // and not for truth.
  const age = patientAge(birth_date)
  const { phone: isSmall } = useViewport()
  return (
    <div className="min-w-0 overflow-hidden">
      <DotLine>
        {code && <span className="num">{code}</span>}
        {phone && <span className="num">{phone}</span>}
        {!isSmall && genderLabel(gender)}
        {age !== null && `${age} سنة`}
        {!isSmall && children}
      </DotLine>
    </div>
  )
}
