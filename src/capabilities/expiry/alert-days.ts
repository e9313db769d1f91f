import { useAppStore } from '#src/core/app-store.ts'

export type AlertDays = 30 | 60 | 90

export const alertDays: readonly { value: `${AlertDays}`; label: string }[] = [
  { value: '30', label: '30 يوماً' },
  { value: '60', label: '60 يوماً' },
  { value: '90', label: '90 يوماً' },
]

/** How far ahead the store wants to be warned; 30 days where it never said so. */
export function normalizeAlertDays(text: string | null | undefined): AlertDays {
  const days = Number.parseInt(text?.trim() ?? '', 10)
  return days === 60 || days === 90 ? days : 30
}

export const useAlertDays = (): AlertDays =>
  useAppStore(({ settings }) => normalizeAlertDays(settings.expiry_alert_days))
