/*
 * Values the stock as of a chosen day and sets it against the balance of the stock account. The
 * filters are local state and become one object that is both the query key and the argument of the
 * service. The answer feeds the figures, the list and the export, so these three speak of the same
 * moment even while a newer answer is loading. Switching the view only regroups rows already
 * loaded and asks the server nothing. The comparison with the books appears only when branch,
 * category and search are all empty.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { round4 } from '#src/core/rounding.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { BranchField } from '#src/domain/stock/branch-field.tsx'
import { useBranches } from '#src/domain/stock/use-stock.ts'
import { Figures, FilterBar, KpiCard, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { NoticeBox, type WidgetTone } from '#src/ui/notice.tsx'
import { QueryLastUpdated } from '#src/ui/query-state.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import {
  type InventoryValuation,
  inventoryValuationService,
  valuationByCategory,
  valuationSummary,
} from './inventory-valuation.ts'
import { CategoryValues, ProductValues, shareText } from './valuation-lists.tsx'

/**
 * The const assertion keeps the values literal, so View is 'items' or 'categories' and follows
 * this list. The list component and valuationTable both treat whatever isn't 'items' as
 * categories, so a third view needs a case of its own in each.
 */
const views = [
  { value: 'items', label: 'حسب الصنف' },
  { value: 'categories', label: 'حسب القسم' },
] as const
type View = (typeof views)[number]['value']

/** What the stock was worth on a day, beside what the books say of it. */
export default function InventoryValuationPage() {
  const api = useApi()
  const money = useMoney()
  // False while the branches load and when there are none, and the branch field is then left out.
  // The branch id stays empty in that case, which asks for all branches.
  const hasBranches = Boolean(useBranches().data?.length)
  const categories = useActiveCategories().data ?? []
  const [day, setDay] = useState(() => todayIso())
  const [branchId, setBranchId] = useState('')
  const [categoryId, setCategoryId] = useState('')
  const [search, setSearch] = useState('')
  const [view, setView] = useState<View>('items')
  // Empty texts become null here because the service takes any branch, category or search text as
  // a sign that only a part of the stock is asked for, and then leaves the account balance out.
  const asked = {
    // An emptied field asks for today.
    asOf: day || todayIso(),
    branchId: branchId || null,
    categoryId: categoryId || null,
    search: search || null,
  }
  // The filters are part of the key, so each combination has its own cached answer. With
  // keepPreviousData the last answer stays in place while the next loads, and the figures and rows
  // don't vanish at each change of a filter. The export takes its date from the answer and not
  // from the date field, which may already be ahead of it.
  const query = useQuery({
    queryKey: queryKeys.rpc('inventory_valuation', asked),
    queryFn: () => inventoryValuationService.valuation(api, asked),
    placeholderData: keepPreviousData,
  })
  const valuation = query.data
  const List = view === 'items' ? ProductValues : CategoryValues
  return (
    <Page>
      <PageHeader
        title="تقييم المخزون ومطابقة الأستاذ"
        subtitle={<QueryLastUpdated q={query} />}
        actions={
          <ExportButton
            disabled={!valuation}
            payload={() => valuation && { ...valuationTable(valuation, view, money), isStatement: true }}
          />
        }
      />
      <FilterBar>
        <SearchInput
          value={search}
          onChange={setSearch}
          placeholder="بحث بالاسم أو الباركود"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <DateField
          aria-label="التقييم حتى تاريخ"
          max={todayIso()}
          value={day}
          onChange={setDay}
          className="w-40"
        />
        {hasBranches && (
          <BranchField
            aria-label="الفرع"
            placeholder="كل الفروع"
            value={branchId}
            onChange={(event) => setBranchId(event.target.value)}
          />
        )}
        <SelectField
          names
          aria-label="القسم"
          placeholder="كل الأقسام"
          options={categories.map(({ id, name }) => ({ value: id, label: name }))}
          value={categoryId}
          onChange={(event) => setCategoryId(event.target.value)}
        />
        <SegmentedControl label="العرض" value={view} onChange={setView} options={views} />
      </FilterBar>
      {valuation && <ValuationFigures valuation={valuation} />}
      <List query={query} valuation={valuation} />
    </Page>
  )
}

/**
 * With no match there is nothing to compare, and the balance, the difference and both notices stay
 * away. This is why the second notice tests for false explicitly: a plain negation would also show
 * it when match is undefined.
 */
function ValuationFigures({ valuation }: { valuation: InventoryValuation }) {
  const money = useMoney()
  const { stockValue, itemCount, negativeQtyCount, match } = valuationSummary(valuation)
  return (
    <>
      <Figures>
        <KpiCard icon="inventory" label="قيمة المخزون (بالتكلفة)" value={money.format(stockValue)} />
        {match && (
          <>
            <KpiCard icon="bank" label="رصيد ح/ 1104 المخزون" value={money.format(match.glBalance)} />
            <KpiCard icon="balance" label="الفرق" {...differenceOf(match, money)} />
          </>
        )}
        <KpiCard icon="grid" label="عدد الأصناف" value={itemCount} tone="muted" />
        <KpiCard
          icon="warning"
          label="أصناف بكمية سالبة"
          value={negativeQtyCount}
          tone={negativeQtyCount > 0 ? 'danger' : 'muted'}
        />
      </Figures>
      {match?.isMatched && (
        <NoticeBox tone="success" icon="check_circle">
          المخزون مطابق لرصيد حساب المخزون في الأستاذ.
        </NoticeBox>
      )}
      {match?.isMatched === false && (
        <NoticeBox>
          أسباب الفرق الشائعة: مشتريات بلا استلام مخزني، تعديلات مخزون بلا قيد محاسبي، أو تغيّر تكلفة صنفٍ بعد
          ترحيل قيده. التقييم يستخدم تكلفة الصنف الحالية (لا طبقات تكلفة تاريخية).
        </NoticeBox>
      )}
    </>
  )
}

function differenceOf(
  { variance, variancePct, isMatched }: { variance: number; variancePct: number; isMatched: boolean },
  money: MoneyFormatter,
): { value: string; tone: WidgetTone } {
  // The tone tells the direction: danger when the stock is worth less than the books say, warning
  // when it is worth more, success when the two match whatever the tiny rest. Stock of 100 against
  // a balance of -50 gives a variance of 150 and a percentage of -300, so the plus goes before the
  // amount only and the percentage keeps its own sign.
  const tone = variance < 0 ? 'danger' : 'warning'
  const sign = !isMatched && variance > 0 ? '+' : ''
  return {
    value: `${sign}${money.format(variance)} (${shareText(variancePct)})`,
    tone: isMatched ? 'success' : tone,
  }
}

function valuationTable(valuation: InventoryValuation, view: View, money: MoneyFormatter): ExportTable {
  const { stockValue, itemCount, match } = valuationSummary(valuation)
  // Adding fractions leaves traces such as 0.30000000000000004 for 0.1 + 0.2, so the sum is
  // rounded before it is formatted. Negative quantities lower it. Both views share this total,
  // since grouping by category neither drops nor repeats a row.
  const qty = formatQty(round4(valuation.rows.reduce((sum, row) => sum + row.qty, 0)))
  const value = money.format(stockValue)
  // The subtitle mentions the account only when there was a comparison; for a part of the stock it
  // ends after the stock value.
  const compared = match
    ? ` · رصيد 1104: ${money.format(match.glBalance)} · الفرق: ${money.format(match.variance)}`
    : ''
  const subtitle = `حتى: ${formatDate(valuation.asOf)} · قيمة المخزون: ${value}${compared}`
  if (view === 'items') {
    return {
      title: 'تقييم المخزون بالتكلفة',
      fileBaseName: 'inventory_valuation',
      subtitle,
      columns: ['الصنف', 'الباركود', 'القسم', 'الكمية', 'التكلفة', 'القيمة', 'النسبة %'],
      rows: valuation.rows.map((row) => [
        row.name,
        row.barcode ?? '',
        row.category_name,
        formatQty(row.qty),
        money.format(row.cost),
        money.format(row.value),
        shareText(row.share),
      ]),
      footerTotals: ['الإجمالي', '', '', qty, '', value, '100%'],
    }
  }
  // The categories come already sorted by value from valuationByCategory. The item count in the
  // footer is the number of rows, which equals the sum of the counts above it because each row
  // falls into one category.
  return {
    title: 'تقييم المخزون حسب القسم',
    fileBaseName: 'inventory_valuation_categories',
    subtitle,
    columns: ['القسم', 'عدد الأصناف', 'الكمية', 'القيمة', 'النسبة %'],
    rows: valuationByCategory(valuation.rows).map((category) => [
      category.name,
      `${category.itemCount}`,
      formatQty(category.qty),
      money.format(category.value),
      shareText(category.share),
    ]),
    footerTotals: ['الإجمالي', `${itemCount}`, qty, value, '100%'],
  }
}
