/*
 * Checks the pure helpers for ages, code prefixes, stored settings and receipt lines with tables
 * of input and expected result.
 */
import { expect, it } from 'vitest'
import { patientAge } from '#src/domain/clinic/patients.ts'
import patientReceiptLines from './receipt.ts'
import { cleanCodePrefix, readPatientSettings } from './settings.ts'

// Born on 2 March 1990, one is still 35 the day before the birthday. A future date gives 0, an
// unreadable one null.
it.each([
  ['1990-03-02', 35],
  ['1990-03-01', 36],
  ['2026-03-02', 0],
  ['2027-01-01', 0],
  ['', null],
  ['قديم', null],
])('who was born on %s is %s years old on the first of March 2026', (born, age) => {
  // Months count from zero in `Date`: 2 is March.
  expect(patientAge(born, new Date(2026, 2, 1))).toBe(age)
})

it.each([
  [' AB- ', 'AB'],
  ['-', null],
  ['ABCDE', null],
])('the code prefix %j is %j', (typed, prefix) => {
  expect(cleanCodePrefix(typed)).toBe(prefix)
})

// '45min' is read up to its first letter, '-5' falls back to 30, and only '1' would switch
// `requireDoctor` on.
it.each([
  [{}, { codePrefix: 'P', defaultMinutes: 30, requireDoctor: false }],
  [
    { patient_code_prefix: 'AB--', appointment_default_minutes: '45min', appointment_require_doctor: 'true' },
    { codePrefix: 'AB', defaultMinutes: 45, requireDoctor: false },
  ],
  [{ appointment_default_minutes: '-5' }, { codePrefix: 'P', defaultMinutes: 30, requireDoctor: false }],
])('reads the settings %j', (stored, settings) => {
  expect(readPatientSettings(stored)).toEqual(settings)
})

it.each([
  [{ patient_name: ' سالم ', doctor_name: 'ريم' }, ['المريض: سالم', 'الطبيب: د. ريم']],
  [{ patient_name: '  ', doctor_name: 'د. ريم' }, ['الطبيب: د. ريم']],
  [{ patient_name: 5 }, undefined],
])('prints of %j', (meta, lines) => {
  const sale = { createdAt: '', paymentMethod: 'cash', items: [], meta }
  expect(patientReceiptLines(sale, {} as never)[0]?.lines).toEqual(lines)
})
