/*
 * Lists the product categories as cards, narrowed by a search text and a range of creation dates,
 * and lets the user add, edit, switch on or off, delete and export them. One filtered array feeds
 * both the cards and the export, while the badge beside the title counts the whole loaded list.
 * Adding and editing open a dialog that is held in local state; toggling and deleting run as
 * actions straight from a card. Product counts come from a query of their own and are joined to
 * the categories by id.
 */
import { useMemo, useState } from 'react'
import { allDatesRange, dateRangeLabel, inDateRange } from '#src/core/date-presets.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { categoriesApi, useCategories, useCategoryProductCounts } from '#src/domain/catalogue/categories.ts'
import type { CategoryRecord } from '#src/domain/catalogue/records.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CategoryNameDialog } from './category-name-dialog.tsx'

/**
 * Shared by toggling and deleting. Neither changes a name, so the products key that the name
 * dialog refreshes as well is absent here.
 */
const refresh = [['categories'], ['pos-categories']]

/** The groups that the till, the editor and the import sort products by. */
export default function CategoriesPage() {
  const api = useApi()
  const query = useCategories()
  const counts = useCategoryProductCounts().data
  // The filter below reads list.params, while the search box is bound to list.search.
  const list = useListState({ date: allDatesRange })
  const { search, date } = list.params
  // Stays undefined until the categories have loaded, and the export payload passes that on
  // instead of building a file without rows. An empty array means that the list has come but
  // nothing in it matches.
  const shown = useMemo(() => {
    // The matcher is made once for each search text and then used on every name, not rebuilt for
    // each row.
    const isFound = searched(search)
    return query.data?.filter(({ name, created_at }) => isFound(name) && inDateRange(date, created_at))
  }, [query.data, search, date])
  // Zero stands for a category missing from the map and also for counts that have not come yet, so
  // a 0 on a card does not prove the category empty.
  const countOf = ({ id }: CategoryRecord) => counts?.get(id) ?? 0
  // Null means closed. The wrapping object is needed to tell that from an open dialog for a new
  // category, which is { category: null }.
  const [dialog, setDialog] = useState<{ category: CategoryRecord | null } | null>(null)

  const toggle = useAction({
    // The parameter is the clicked record and hides the filtered list of the same name. The new
    // state is the opposite of what the card shows: an active category is saved with is_active
    // false.
    call: (shown: CategoryRecord) => categoriesApi.save(api, shown, { is_active: !shown.is_active }),
    refresh,
  })
  const remove = useAction({
    // Counts afresh through the API and does not rely on countOf, whose figure may be missing or
    // cover fewer products.
    async call({ id }: CategoryRecord) {
      // The cards count what is on sale; a product out of sale keeps its category as well.
      const count = await categoriesApi.countProducts(api, id)
      // Throwing ends the call before the removal below: with 3 products the message names 3 and
      // the category stays.
      if (count > 0) throw new Error(`لا يمكن حذف القسم — يحتوي على ${count} منتج`)
      await categoriesApi.remove(api, id)
    },
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف القسم "${name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف القسم',
    refresh,
  })

  return (
    <Page>
      <PageHeader
        title={
          <span className="flex items-center gap-2">
            الأقسام {query.data && <Badge tone="primary">{query.data.length}</Badge>}
          </span>
        }
        actions={
          <>
            <ExportButton
              payload={() =>
                shown && {
                  title: 'الأقسام',
                  fileBaseName: 'categories',
                  subtitle: dateRangeLabel(date),
                  columns: ['الاسم', 'عدد المنتجات'],
                  rows: shown.map((category) => [category.name, String(countOf(category))]),
                }
              }
            />
            <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({ category: null })}>
              إضافة قسم
            </Button>
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث في الأقسام..."
          className="min-w-44 flex-1 md:max-w-96"
        />
        <DateRangePicker dense value={date} onChange={(range) => list.setFilter('date', range)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={shown}
        rowKey={({ id }) => id}
        cardsClassName="md:grid-cols-2 xl:grid-cols-3"
        card={(category) => (
          <div className="flex items-center gap-3">
            <Icon name="category" className={category.is_active ? 'text-primary' : 'text-hint'} />
            <div className={classNames('min-w-0 flex-1', !category.is_active && 'text-hint')}>
              <p className="flex items-center gap-2 font-bold">
                <Name>{category.name}</Name>
                {!category.is_active && <Badge>معطل</Badge>}
              </p>
              <p className="text-secondary text-xs">{`${countOf(category)} منتج`}</p>
            </div>
            <span className="flex shrink-0">
              <IconButton
                icon={category.is_active ? 'check' : 'close'}
                title={category.is_active ? 'تعطيل' : 'تفعيل'}
                tone={category.is_active ? 'success' : 'muted'}
                disabled={toggle.busy}
                onClick={() => void toggle.run(category)}
              />
              <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ category })} />
              <IconButton icon="trash" title="حذف" tone="danger" onClick={() => void remove.run(category)} />
            </span>
          </div>
        )}
        empty={{ icon: 'category', title: search ? 'لا توجد نتائج' : 'لا توجد أقسام' }}
      />
      {dialog && <CategoryNameDialog category={dialog.category} onClose={() => setDialog(null)} />}
    </Page>
  )
}
