/*
 * Lists the store's price lists as cards, with buttons to edit, make default, switch on or off and
 * delete. The lists and the customer counts come from the parent, while the line counts are
 * queried here. The buttons for switching and deleting first go through a check that may answer
 * with an error toast instead of running the action. Each action names the price list queries for
 * refresh, and the editor dialog is driven by a small state of its own.
 */
import { useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { priceListsApi, type usePriceLists } from '#src/domain/catalogue/price-lists.ts'
import type { PriceList } from '#src/domain/catalogue/records.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PriceListEditorDialog } from './price-list-editor-dialog.tsx'
import { useItemCounts } from './use-price-list-figures.ts'

export interface PriceListsScreenProps {
  /**
   * The whole query rather than its rows, because the list body takes the query as well as the
   * data.
   */
  query: ReturnType<typeof usePriceLists>
  /** By list. */
  customers: ReadonlyMap<string, number> | undefined
  /**
   * Called when a card is clicked; the parent then decides what to show.
   */
  onOpen: (list: PriceList) => void
}

/**
 * The query keys that the three actions below have in common.
 */
const refresh = [['price_lists']]

export function PriceListsScreen({ query, customers, onOpen }: PriceListsScreenProps) {
  const api = useApi()
  // Undefined until the counts have loaded; the card and the delete confirmation show 0 for a list
  // without an entry.
  const lines = useItemCounts()
  // Null means closed, and { list: null } a new list. The wrapping object is what keeps these two
  // apart.
  const [dialog, setDialog] = useState<{ list: PriceList | null } | null>(null)

  // Sends nothing but the flag. The card leaves this button out for the list that is the default
  // already.
  const makeDefault = useAction({
    call: (list: PriceList) => priceListsApi.save(api, list, { is_default: true }),
    // The second argument is the list that the action was run with, and the name comes from there.
    success: (_updated, { name }) => `«${name}» صارت القائمة الافتراضية`,
    refresh,
  })
  const toggle = useAction({
    // Sends the opposite of the state that the card shows: an active list is sent as false.
    call: (list: PriceList) => priceListsApi.save(api, list, { is_active: !list.is_active }),
    refresh,
  })
  const remove = useAction({
    call: ({ id }: PriceList) => priceListsApi.remove(api, id),
    // Names how many price lines go with the list, so the user sees the extent before agreeing.
    confirm: ({ id, name }) => ({
      title: 'حذف قائمة الأسعار',
      body: `حذف "${name}" مع ${lines?.get(id) ?? 0} سطر سعر؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف القائمة',
    refresh,
  })

  // Refuses only to switch the default list off. A default that is inactive can still be switched
  // on, which is why both flags are tested.
  function askToggle(list: PriceList): void {
    if (list.is_default && list.is_active) toast.error('لا يمكن تعطيل القائمة الافتراضية')
    else void toggle.run(list)
  }

  // The default is checked before the customers, so a default list with 3 customers gives the
  // message about the default. A list linked to customers is refused with their number; the rest
  // go on to the confirmation.
  function askRemove(list: PriceList): void {
    const linked = customers?.get(list.id) ?? 0
    if (list.is_default) toast.error('لا يمكن حذف القائمة الافتراضية')
    else if (linked > 0) toast.error(`القائمة مرتبطة بـ ${linked} عميل — افصلهم أولاً`)
    else void remove.run(list)
  }

  // The editor gets the other lists without the one being edited, so its own name doesn't count as
  // taken. For a new list there is no id to leave out, and all of them are passed.
  return (
    <Page>
      <PageHeader
        title="قوائم الأسعار"
        actions={
          <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ list: null })}>
            قائمة جديدة
          </Button>
        }
      />
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        onRowClick={onOpen}
        cardsClassName="lg:grid-cols-2"
        card={(list) => (
          <div className="flex items-center gap-3">
            <Icon name="pricelist" className={list.is_active ? 'text-primary' : 'text-hint'} />
            <div className={classNames('min-w-0 flex-1', !list.is_active && 'text-hint')}>
              <p className="flex items-center gap-2 font-bold">
                <Name>{list.name}</Name>
                {list.is_default && <Badge tone="primary">افتراضية</Badge>}
                {!list.is_active && <Badge>معطّلة</Badge>}
              </p>
              <p className="truncate text-secondary text-xs">
                <span>{`${lines?.get(list.id) ?? 0} صنف · ${customers?.get(list.id) ?? 0} عميل`}</span>
                {list.description && (
                  <>
                    {' · '}
                    <Name className="inline">{list.description}</Name>
                  </>
                )}
              </p>
            </div>
            <span className="flex shrink-0">
              <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ list })} />
              {!list.is_default && (
                <IconButton
                  icon="check"
                  title="تعيين كافتراضية"
                  tone="primary"
                  disabled={makeDefault.busy}
                  onClick={() => void makeDefault.run(list)}
                />
              )}
              <IconButton
                icon={list.is_active ? 'pause' : 'play'}
                title={list.is_active ? 'تعطيل' : 'تفعيل'}
                disabled={toggle.busy}
                onClick={() => askToggle(list)}
              />
              <IconButton icon="trash" title="حذف" tone="danger" onClick={() => askRemove(list)} />
            </span>
          </div>
        )}
        empty={{
          icon: 'pricelist',
          title: 'لا توجد قوائم أسعار',
          hint: 'أنشئ قائمة (مثل أسعار الجملة) ثم اربطها بالعملاء',
        }}
      />
      {dialog && (
        <PriceListEditorDialog
          list={dialog.list}
          others={query.data?.filter(({ id }) => id !== dialog.list?.id) ?? []}
          onClose={() => setDialog(null)}
        />
      )}
    </Page>
  )
}
