import type { IconName } from '#src/core/icon-names.ts'
export type StatusTone = 'neutral' | 'primary' | 'danger' | 'success' | 'warning'

export interface StatusRow<Key extends string = string> {
  key: Key
  label: string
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
  return {
    rows,
    label,
    tone: (key: string | null | undefined): StatusTone => byKey.get(key ?? '')?.tone ?? 'neutral',
    icon: (key: string | null | undefined): string | undefined => byKey.get(key ?? '')?.icon,
    /** Properties of a `Badge`. */
    badge: (key: string | null | undefined) => ({
      tone: byKey.get(key ?? '')?.tone ?? ('neutral' as const),
      children: label(key),
    }),
    /** Entries of a `SelectField`. */
    options: rows.map((row) => ({ value: row.key, label: row.label })),
    /** Entries of `FilterChips`, led by the one that filters nothing. */
    filters: (all = 'الكل'): { value: Key | 'all'; label: string; icon?: IconName }[] => [
      { value: 'all', label: all },
      ...rows.map((row) => ({ value: row.key, label: row.label, ...(row.icon && { icon: row.icon }) })),
    ],
  }
}
