import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'

export type StatusTone = 'neutral' | 'primary' | 'danger' | 'success' | 'warning'

export interface StatusRow<Key extends string = string> {
  key: Key
  label: string
  /** Where the same word means something else on other screens. */
  english?: string
  tone?: StatusTone
  icon?: IconName
}

/**
 * The words, colours and icons of a set of states, written once and used by badges, selects, chips and exports:
 *
 *     const statuses = statusTable([{ key: 'open', label: 'مفتوحة', tone: 'success' }, …])
 *     <Badge {...statuses.badge(shift.status)} />
 *     <FilterChips options={statuses.filters()} … />
 *
 * A state that the table lacks, from a newer server say, goes by its own name.
 */
export function statusTable<const Key extends string>(rows: readonly StatusRow<Key>[]) {
  const byKey = new Map<string, StatusRow<Key>>(rows.map((row) => [row.key, row]))
  const label = (key: string | null | undefined) => byKey.get(key ?? '')?.label ?? (key || '—')
  const onScreen = (row: StatusRow) => (row.english ? withEnglish(row.label, row.english) : row.label)
  const shown = (key: string | null | undefined) => {
    const row = byKey.get(key ?? '')
    return row ? onScreen(row) : label(key)
  }
  return {
    rows,
    /** As it stands in exports and on paper. */
    label,
    /** As a screen says it, in either language. */
    shown,
    tone: (key: string | null | undefined): StatusTone => byKey.get(key ?? '')?.tone ?? 'neutral',
    icon: (key: string | null | undefined): string | undefined => byKey.get(key ?? '')?.icon,
    /** Properties of a `Badge`. */
    badge: (key: string | null | undefined) => ({
      tone: byKey.get(key ?? '')?.tone ?? ('neutral' as const),
      children: shown(key),
    }),
    /** Entries of a `SelectField`. */
    options: rows.map((row) => ({ value: row.key, label: row.label })),
    /** Entries of `FilterChips`, led by the one that filters nothing. */
    filters: (all = 'الكل'): { value: Key | 'all'; label: string; icon?: IconName }[] => [
      { value: 'all', label: all },
      ...rows.map((row) => ({ value: row.key, label: onScreen(row), ...(row.icon && { icon: row.icon }) })),
    ],
  }
}
