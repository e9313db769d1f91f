/*
 * Lists the groups of options as cards and opens the dialogs that change them. One piece of state
 * says which dialog is open and for which group, so two can't be open together. A card edits
 * nothing itself: it asks the page to open the editor or the product links, but it switches and
 * deletes its group directly through the service. Those actions name the shared group queries to
 * refresh, which is how the list comes to show the result.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { ModifierGroup, ModifierOption } from '#src/domain/catalogue/modifiers.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { RefreshButton } from '#src/ui/refresh-button.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { ModifierGroupEditor } from './group-editor.tsx'
import { GroupProductsDialog } from './group-products-dialog.tsx'
import { modifierGroupsService, modifierQueries, useModifierGroups } from './groups.ts'

/**
 * A group comes with editing and with products but not with a new one; null means that no dialog
 * is open. The type makes an edit without its group impossible to write.
 */
type OpenDialog = { kind: 'new' } | { kind: 'edit' | 'products'; group: ModifierGroup } | null

/** The options that dishes are offered with. */
export default function ModifiersPage() {
  const query = useModifierGroups()
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  const add = () => setDialog({ kind: 'new' })
  // Each dialog is mounted just while its kind is set, so closing it throws away what was typed
  // and the next opening starts afresh. Making and editing share one editor, told apart by a null
  // group. The header and the empty list both offer the same way to add.
  return (
    <Page>
      <PageHeader
        title="إضافات الأصناف"
        subtitle="مجموعات الإضافات والمعدِّلات بفرق سعر — تظهر في الكاشير وورقة الطلب والمطبخ والإيصال"
        actions={
          <>
            <RefreshButton query={query} />
            <Button size="sm" variant="primary" icon="add" onClick={add}>
              مجموعة جديدة
            </Button>
          </>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        cardsClassName="items-start md:grid-cols-2 xl:grid-cols-3"
        card={(group) => (
          <GroupCard
            group={group}
            onEdit={() => setDialog({ kind: 'edit', group })}
            onProducts={() => setDialog({ kind: 'products', group })}
          />
        )}
        empty={{
          icon: 'tune',
          title: 'لا توجد مجموعات إضافات بعد',
          hint: 'مثال: «الإضافات» (جبن +3، بلا بصل) أو «الحجم» (صغير، وسط +2، كبير +4) — ثم اربطها بالأصناف',
          action: (
            <Button variant="primary" icon="add" onClick={add}>
              إنشاء أول مجموعة
            </Button>
          ),
        }}
      />
      {dialog?.kind === 'new' && <ModifierGroupEditor group={null} onClose={close} />}
      {dialog?.kind === 'edit' && <ModifierGroupEditor group={dialog.group} onClose={close} />}
      {dialog?.kind === 'products' && <GroupProductsDialog group={dialog.group} onClose={close} />}
    </Page>
  )
}

/**
 * The card reports what was asked for; the page, which owns the dialog state, decides what opens.
 */
interface GroupCardProps {
  group: ModifierGroup
  onEdit: () => void
  onProducts: () => void
}

/**
 * Each card has its own two actions, so a busy button on one card doesn't show on the others.
 */
function GroupCard({ group, onEdit, onProducts }: GroupCardProps) {
  const api = useApi()
  const { beforeTax } = useTaxWords()
  const { id, name, min_select: least, max_select: most, is_active: isActive, modifier_options } = group
  const toggle = useAction({
    // Sends the opposite of the state the card shows. The card keeps no copy of the flag, so it
    // changes when the refreshed groups arrive.
    call: () => modifierGroupsService.setActive(api, id, !isActive),
    refresh: modifierQueries,
  })
  // Asks first, because deletion takes the options and links along, as the question says.
  // Switching a group off needs no question, since the same button turns it on again.
  const remove = useAction({
    call: () => modifierGroupsService.deleteGroup(api, id),
    confirm: () => ({
      title: 'حذف المجموعة',
      body: `هل تريد حذف مجموعة «${name}» بخياراتها وروابطها؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف المجموعة',
    refresh: modifierQueries,
  })
  // An inactive group has its heading and options dimmed but not its buttons, as one of them
  // switches it on again. A lower limit of 0 is shown as optional; a limit of 2 is shown as
  // required with its number. The note on prices before tax appears just when some option has a
  // price other than 0, since a tax note says nothing about a list of zeros.
  return (
    <article className="flex flex-col gap-2">
      <header className={classNames('flex items-center gap-2', !isActive && 'opacity-60')}>
        <h2 className="flex min-w-0 flex-1 font-bold">
          <Name>{name}</Name>
        </h2>
        <Badge tone={isActive ? 'primary' : 'neutral'}>{isActive ? 'نشطة' : 'معطّلة'}</Badge>
      </header>
      <p className="flex flex-wrap gap-x-1.5 text-secondary text-xs">
        <span>{least > 0 ? `مطلوب ${least}` : 'اختياري'}</span>
        <span>{`· حتى ${most}`}</span>
        <span>{`· ${modifier_options.length} خيار`}</span>
        {beforeTax && modifier_options.some(({ price_delta }) => price_delta) && (
          <span>· الأسعار قبل الضريبة</span>
        )}
      </p>
      <ul className={classNames('divide-y divide-border text-sm', !isActive && 'opacity-60')}>
        {modifier_options.map((option) => (
          <OptionRow key={option.id} option={option} />
        ))}
      </ul>
      <footer className="mt-1 flex flex-wrap gap-1.5">
        <Button size="sm" icon="edit" onClick={onEdit}>
          تعديل
        </Button>
        <Button size="sm" icon="inventory" onClick={onProducts}>
          الأصناف
        </Button>
        <Button size="sm" loading={toggle.busy} onClick={() => void toggle.run()}>
          {isActive ? 'تعطيل' : 'تفعيل'}
        </Button>
        <Button
          size="sm"
          variant="ghost"
          icon="delete"
          className="ms-auto text-danger"
          loading={remove.busy}
          onClick={() => void remove.run()}
        >
          حذف
        </Button>
      </footer>
    </article>
  )
}

/**
 * One option with its signed price, and an icon when choosing it takes a component from stock.
 */
function OptionRow({ option }: { option: ModifierOption }) {
  const money = useMoney()
  const { name, price_delta: delta, component_product_id: component, is_active: isActive } = option
  // The order of the tests matters: an inactive option is grey whatever its price, and so is a
  // price of 0. Of the rest, a surcharge gets the accent colour and a reduction the danger colour.
  const ink = !isActive || delta === 0 ? 'text-hint' : delta > 0 ? 'text-accent-ink' : 'text-danger'
  // The sign is written by hand and the number formatted without it, so a surcharge shows its plus
  // as well: 3 is drawn as + and 3, -2 as − and 2. Zero stands alone without a sign.
  return (
    <li className="flex items-center gap-2 py-1">
      <span className={classNames('flex min-w-0 flex-1', !isActive && 'text-hint line-through')}>
        <Name>{name}</Name>
      </span>
      {component && (
        <span role="img" title="يخصم مكوّناً من المخزون" aria-label="يخصم مكوّناً من المخزون">
          <Icon name="inventory_2" size={14} className="text-secondary" />
        </span>
      )}
      <span className={classNames('num', ink)}>
        {delta === 0 ? '0' : `${delta > 0 ? '+' : '−'}${money.number(Math.abs(delta))}`}
      </span>
    </li>
  )
}
