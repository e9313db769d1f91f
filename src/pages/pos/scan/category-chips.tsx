/*
 * Draws a scrolling row of category buttons, led by one for all categories. The selection belongs
 * to the caller: the chips only compare ids and report clicks.
 */
import type { Category } from '#src/domain/catalogue/records.ts'
import { classNames } from '#src/ui/class-names.ts'
import { Name } from '#src/ui/name.tsx'

export interface CategoryChipsProps {
  categories: readonly Category[] | undefined
  selectedId: string | null
  onSelect: (categoryId: string | null) => void
  dense?: boolean
  touch?: boolean
}

export function CategoryChips({ categories, selectedId, onSelect, dense, touch }: CategoryChipsProps) {
  // Undefined and an empty list are treated alike, so the button for all never stands alone.
  if (!categories?.length) return null
  // Builds the props of one chip. Null stands for all categories, so that chip is pressed when
  // selectedId is null. Touch outranks dense in the choice of height.
  const chip = (id: string | null) => ({
    type: 'button' as const,
    'aria-pressed': id === selectedId,
    onClick: () => onSelect(id),
    className: classNames(
      'touch-target inline-flex max-w-40 shrink-0 items-center rounded-lg border px-3 font-bold text-xs transition-colors',
      touch ? 'h-10' : dense ? 'h-7' : 'h-8',
      id === selectedId
        ? 'border-primary bg-primary text-on-primary'
        : 'border-border bg-surface text-secondary hover:border-accent-ink hover:text-primary-ink',
    ),
  })
  return (
    <div className="scroll-hidden -m-0.5 flex shrink-0 gap-1.5 overflow-x-auto p-0.5">
      <button {...chip(null)}>الكل</button>
      {categories.map(({ id, name }) => (
        <button key={id} {...chip(id)}>
          <Name>{name}</Name>
        </button>
      ))}
    </div>
  )
}
