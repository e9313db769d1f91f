/*
 * Shows the option groups as chips in the product form and lets the user switch each one on or
 * off. For a saved product a tap sends the link to the server at once; for one without an id the
 * taps only collect group ids in the form's own values. `chosen` hides that difference from the
 * markup, while `toggle` picks the way to write.
 */
import { Link } from 'react-router'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { FilterChip } from '#src/ui/chips.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  modifierGroupsService,
  modifierQueries,
  useModifierGroups,
  useProductModifierLinks,
} from '../groups.ts'

/**
 * Holds the ids chosen before the product has one of its own. The linking isn't done here, so
 * whoever does it must read the same key.
 */
const pendingKey = '__pending_modifier_groups'

/** Which groups are offered with the product. One that isn't saved yet remembers them until it is. */
export default function ProductModifierGroupsSection({ ctx }: SlotProps<'product.formExtra'>) {
  const { productId, values, onChange } = ctx
  const api = useApi()
  const groups = useModifierGroups()
  const links = useProductModifierLinks(productId)
  // Anything but an array counts as no choice, including the `null` that `toggle` writes.
  const pending = Array.isArray(values[pendingKey]) ? values[pendingKey].map(String).filter(Boolean) : []
  // Until its links have loaded, a saved product shows nothing as chosen. The fieldset stays
  // disabled meanwhile, because a tap would take a group that is already linked for a new one.
  const chosen = productId ? (links.data ?? []) : pending

  const change = useAction({
    call: ({ group_id, isOn }: { group_id: string; isOn: boolean }) => {
      // `toggle` runs this only with a `productId`; the fallback is there for the type.
      const link = [{ product_id: productId ?? '', group_id }]
      return modifierGroupsService.changeLinks(api, isOn ? { added: link } : { removed: link })
    },
    refresh: modifierQueries,
  })

  function toggle(id: string): void {
    const isOn = !chosen.includes(id)
    if (productId) return void change.run({ group_id: id, isOn })
    const next = isOn ? [...pending, id] : pending.filter((other) => other !== id)
    // An emptied choice is stored as `null`, not `[]`: with `['a']` pending, tapping `a` leaves
    // `next` empty.
    onChange({ [pendingKey]: next.length > 0 ? next : null })
  }

  return (
    <section className="flex flex-col gap-2 border-border border-t pt-3">
      <div className="flex items-center gap-2">
        <Icon name="tune" size={16} className="text-accent-ink" />
        <h3 className="flex-1 font-bold text-sm">إضافات الصنف</h3>
        <Link to="/modifiers" className="touch-target font-bold text-accent-ink text-xs hover:underline">
          إدارة المجموعات
        </Link>
      </div>
      <QueryBody query={groups}>
        {(all) =>
          all.length === 0 ? (
            <p className="text-hint text-sm">لا توجد مجموعات إضافات بعد — أنشئها من شاشة «إضافات الأصناف».</p>
          ) : (
            <fieldset
              disabled={change.busy || (productId !== null && !links.data)}
              className="flex flex-wrap gap-2"
            >
              <legend className="sr-only">إضافات الصنف</legend>
              {all.map(({ id, name, is_active, modifier_options }) => (
                <FilterChip
                  key={id}
                  active={chosen.includes(id)}
                  icon={chosen.includes(id) ? 'check' : 'add'}
                  onClick={() => toggle(id)}
                  label={
                    <span className={classNames('flex min-w-0 gap-1', !is_active && 'opacity-60')}>
                      <Name>{name}</Name> <span className="num">({modifier_options.length})</span>
                    </span>
                  }
                />
              ))}
            </fieldset>
          )
        }
      </QueryBody>
      {!productId && pending.length > 0 && (
        <p className="text-secondary text-xs">
          سيتم ربط المجموعات المحدّدة تلقائياً فور حفظ الصنف (أو كل أحجامه).
        </p>
      )}
    </section>
  )
}
