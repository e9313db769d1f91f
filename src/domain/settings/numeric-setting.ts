type Settings = Readonly<Record<string, string | undefined>>

/** A setting as a number; the fallback when it is absent, empty or no number. */
export function numericSetting(settings: Settings, key: string, fallback: number): number {
  const text = settings[key]
  const value = text?.trim() ? Number(text) : Number.NaN
  return Number.isFinite(value) ? value : fallback
}
