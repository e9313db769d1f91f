/*
 * Checks the limits of the doctor form and the fallbacks of the stored settings.
 */
import { expect, it } from 'vitest'
import { validateDoctorInput } from './doctors.ts'
import { readDoctorSettings } from './settings.ts'

// The first row breaks both rules and shows that the name is reported first; 0 and 100 themselves
// pass.
it.each([
  ['  ', 500, 'اسم الطبيب مطلوب'],
  ['ريم', Number.NaN, 'نسبة العمولة بين 0 و100'],
  ['ريم', 100.5, 'نسبة العمولة بين 0 و100'],
  ['ريم', 0, null],
  ['ريم', 100, null],
])('a doctor named %j with %s percent: %s', (name, commission_pct, fault) => {
  expect(validateDoctorInput({ name, commission_pct })).toBe(fault)
})

it('takes settings that make no sense for those that were never saved', () => {
  // 150 is out of range, GROSS fails on its capitals, yes isn't '1', and the scope is missing.
  const stored = {
    doctors_default_pct: '150',
    doctors_default_base: 'GROSS',
    doctors_require_at_checkout: 'yes',
  }
  const usual = { defaultBase: 'net', defaultScope: 'all', defaultPct: 0, warnAtCheckout: false }
  expect(readDoctorSettings(stored)).toEqual(usual)
})
