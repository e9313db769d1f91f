import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

/** As it stands before the number; null for one that is empty or too long. */
export function cleanCodePrefix(text: string): string | null {
  const prefix = text.trim().replace(/-+$/, '')
  return prefix.length >= 1 && prefix.length <= 4 ? prefix : null
}

export function readPatientSettings(stored: StoredSettings) {
  const minutes = Number.parseInt(stored.appointment_default_minutes ?? '', 10)
  return {
    codePrefix: (stored.patient_code_prefix ?? '').trim().replace(/-+$/, '') || 'P',
    defaultMinutes: minutes > 0 ? minutes : 30,
    requireDoctor: stored.appointment_require_doctor === '1',
  }
}
