import type { StoredSettings } from '#src/core/settings/setting-kinds.ts'

// untranslated: stored with the batch, and listed as the store wrote them
export const defaultWasteReasons = ['محروق', 'عجينة فاسدة', 'سقط/تكسّر', 'منتهي الصلاحية', 'خطأ تحضير', 'أخرى']

/** One reason a line, each once. */
export const reasonsOfText = (text: string): string[] => [
  ...new Set(
    text
      .split('\n')
      .map((line) => line.trim())
      .filter(Boolean),
  ),
]

export function productionWasteReasons({ production_waste_reasons: stored }: StoredSettings): string[] {
  const reasons = readList(stored).map((reason) => String(reason ?? '').trim())
  return reasons.some(Boolean) ? reasons.filter(Boolean) : defaultWasteReasons
}

function readList(text: string | null | undefined): unknown[] {
  try {
    const value: unknown = JSON.parse(text ?? '')
    return Array.isArray(value) ? value : []
  } catch {
    // Somebody has written something else there: the store then has the usual reasons.
    return []
  }
}

// untranslated: stored with the batch
const mark = 'سبب الهالك: '

/** The reason is the first line of a batch's notes. */
export function splitWasteReason(notes: string | null): { reason: string | null; notes: string } {
  const text = notes ?? ''
  const [first = '', ...others] = text.split('\n')
  if (!first.startsWith(mark)) return { reason: null, notes: text.trim() }
  return { reason: first.slice(mark.length).trim() || null, notes: others.join('\n').trim() }
}

export function joinWasteReason(reason: string | null, notes: string): string | null {
  const lines = [reason?.trim() && `${mark}${reason.trim()}`, notes.trim()].filter(Boolean)
  return lines.length > 0 ? lines.join('\n') : null
}

/** The share of both together, as it has always been reported. */
export const wastePercent = (produced: number, waste: number): number =>
  produced + waste > 0 ? (waste / (produced + waste)) * 100 : 0

export const wasteTone = (percent: number): 'danger' | 'warning' | 'success' =>
  percent > 10 ? 'danger' : percent >= 5 ? 'warning' : 'success'

export const wasteText = (percent: number): string => `${percent.toFixed(1)}%`
