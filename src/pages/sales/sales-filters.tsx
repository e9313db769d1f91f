/*
 * Draws what stands above the sales list: the summed figures, the seller chips and the filter bar.
 * None of them keeps state of its own. Values arrive as props, and a choice goes back through
 * onChange or the setters of the list, whose next render brings the new values.
 */
import { useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import type { SalesFigures as Figure, SalesStats } from '#src/domain/sales/sales.ts'
import { Figures, FilterBar, StatCard } from '#src/ui/card.tsx'
import { ScrollRow } from '#src/ui/chips.tsx'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import type { ListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { StatPill } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { FigurePair } from '#src/ui/summary.tsx'
import type { SalesFilters } from './use-sales-list.ts'

/** The sums of the listed sales; zeros for a seller whom the filters leave none. */
export function SalesFigures({ figures }: { figures: Figure | undefined }) {
  const money = useMoney()
  const { withTax } = useTaxWords()
  // Missing figures turn into zeros here. The page renders this component only once stats are
  // there, so the zeros are not shown merely because loading is under way.
  const { total = 0, count = 0, discount = 0, tax = 0, cash = 0, credit = 0 } = figures ?? {}
  return (
    <Figures>
      <StatCard icon="payments" label="إجمالي المبيعات" value={money.format(total)} sub={withTax} />
      <StatCard icon="receipt" label="عدد الفواتير" value={count} />
      <StatCard icon="discount" tone="warning" label="الخصومات" value={money.format(discount)} />
      <StatCard icon="account_balance" tone="muted" label="الضريبة" value={money.format(tax)} />
      <StatCard
        icon="swap"
        tone="success"
        label="نقدي / آجل"
        value={<FigurePair>{`${cash} / ${credit}`}</FigurePair>}
      />
    </Figures>
  )
}

type SellerChipsProps = {
  stats: SalesStats
  /**
   * Null means no seller is singled out, and it selects the first chip.
   */
  value: string | null
  onChange: (userId: string | null) => void
}

export function SellerChips({ stats, value, onChange }: SellerChipsProps) {
  const money = useMoney()
  // Null already stands for everyone, so a group without a user id is never marked as selected.
  // Its label is a dash, whereas a seller who has an id but no name is labelled as unknown.
  return (
    <ScrollRow>
      <StatPill
        label="كل الموظفين"
        value={<span dir="auto">{`${stats.all.count} فاتورة`}</span>}
        selected={value === null}
        onClick={() => onChange(null)}
      />
      {stats.sellers.map(({ user_id: id, user_name: name, count, total }) => (
        <StatPill
          key={id ?? ''}
          label={name ? <Name>{name}</Name> : id ? 'غير معروف' : '—'}
          value={`${count} • ${money.format(total)}`}
          selected={id !== null && value === id}
          onClick={() => onChange(id)}
        />
      ))}
    </ScrollRow>
  )
}

/**
 * The choices common to all countries; both lists below start with them. Each value goes unchanged
 * into the payment filter.
 */
const payments = [
  { value: 'all', label: 'الكل' },
  { value: 'cash', label: 'نقدي' },
  { value: 'credit', label: 'آجل' },
]
/**
 * Awaiting reconciliation is a state of the sale and not a way to pay, yet it shares this filter.
 * As the filter holds one value, it cannot be combined with a payment method.
 */
const paymentsInSudan = [
  ...payments,
  { value: 'bankak', label: 'بنكك' },
  { value: 'pending_reconciliation', label: 'بانتظار المطابقة' },
]
const paymentsElsewhere = [...payments, { value: 'card', label: 'شبكة' }]

/**
 * Takes the whole list state, because each control both reads from it and writes to it. Payment
 * and date go through setFilter, while the search text has a setter of its own.
 */
export function SalesFilterBar({ list }: { list: ListState<SalesFilters> }) {
  const { isSudan } = useCountry()
  return (
    <FilterBar>
      <SearchInput
        value={list.search}
        onChange={list.setSearch}
        aria-label="بحث"
        placeholder="بحث برقم الفاتورة أو العميل"
        className="min-w-52 flex-1 md:max-w-80"
      />
      <FilterChips
        label="طريقة الدفع"
        options={isSudan ? paymentsInSudan : paymentsElsewhere}
        value={list.filters.payment}
        onChange={(payment) => list.setFilter('payment', payment)}
      />
      <DateRangePicker dense value={list.filters.date} onChange={(date) => list.setFilter('date', date)} />
    </FilterBar>
  )
}
