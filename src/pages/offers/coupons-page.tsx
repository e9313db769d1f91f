/*
 * Shows the coupon list with search, a status filter, export, and actions to edit, switch or
 * delete. One query loads the coupons, and filtering happens here in memory, so typing a search
 * sends no new request. The table, the phone cards and the export draw on the same small text
 * helpers, which keeps their wording alike. Writes go through useAction, which is told to refresh
 * the coupon queries, while adding and editing share one dialog.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { searched } from '#src/core/search-filter.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import type { CouponRecord } from '#src/domain/sales/coupons.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import type { ExportTable } from '#src/ui/csv.ts'
import type { DataTableColumn } from '#src/ui/data-table.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { FilterChips } from '#src/ui/filter-chips.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { CouponEditorDialog } from './coupon-editor-dialog.tsx'
import {
  couponStatusLabel,
  couponsAdminApi,
  isCouponUsable,
  isPercentage,
  mostUses,
} from './coupons-admin.ts'

type Status = 'all' | 'active' | 'inactive'

/**
 * The second and third choices split the list in two by usability, so the last one gathers coupons
 * that are switched off, expired or used up.
 */
const statuses: { value: Status; label: string }[] = [
  { value: 'all', label: 'الكل' },
  { value: 'active', label: 'صالحة' },
  { value: 'inactive', label: 'متوقفة/منتهية' },
]

/**
 * Shared by the switch and the delete, so both refresh the same queries after a write.
 */
const couponQueries = [['coupons']]

/** Codes that a cashier enters for a discount. */
export default function CouponsPage() {
  const api = useApi()
  const money = useMoney()
  const query = useQuery({ queryKey: queryKeys.list('coupons'), queryFn: () => couponsAdminApi.list(api) })
  const list = useListState<{ status: Status }>({ status: 'all' })
  // Three states in one value: null is closed, an empty object opens the dialog for a new coupon,
  // and an object with a coupon opens it for editing.
  const [dialog, setDialog] = useState<{ coupon?: CouponRecord } | null>(null)
  const { beforeTax } = useTaxWords()
  const isFound = searched(list.search)
  // Stays undefined until the query has data, which also keeps the export button disabled. For an
  // expired coupon under the inactive filter, usable is false and the test for 'active' is false,
  // so the two are equal and the row is kept.
  const coupons = query.data?.filter(
    (coupon) =>
      isFound(coupon.code) &&
      (list.filters.status === 'all' || isCouponUsable(coupon) === (list.filters.status === 'active')),
  )

  const toggle = useAction({
    // Flips the stored switch, not the usability: an expired coupon that is switched on again
    // still shows as expired. The listed record is handed over as the opened one, against which
    // save works out what has changed.
    call: (coupon: CouponRecord) => couponsAdminApi.save(api, coupon, { is_active: !coupon.is_active }),
    refresh: couponQueries,
  })
  const remove = useAction({
    // Takes the whole record although the call needs just the id, because the confirmation text
    // also names the code.
    call: ({ id }: CouponRecord) => couponsAdminApi.remove(api, id),
    confirm: ({ code }) => ({
      title: 'حذف الكوبون',
      body: `هل تريد حذف الكوبون "${code}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف الكوبون',
    refresh: couponQueries,
  })

  // Used by both the table column and the phone card, so the buttons behave the same in either
  // layout. The icon follows is_active alone, so a used-up coupon that is switched on offers to
  // pause. The busy flags belong to the page's two actions, not to a row, so one running delete
  // disables the delete button of every row.
  const actions = (coupon: CouponRecord) => (
    <span className="inline-flex gap-1">
      <IconButton
        icon={coupon.is_active ? 'pause' : 'play'}
        title={coupon.is_active ? 'تعطيل' : 'تفعيل'}
        disabled={toggle.busy}
        onClick={() => void toggle.run(coupon)}
      />
      <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ coupon })} />
      <IconButton
        icon="trash"
        tone="danger"
        title="حذف"
        disabled={remove.busy}
        onClick={() => void remove.run(coupon)}
      />
    </span>
  )

  // Built on each render, because the cells close over the money formatter and the actions with
  // their busy flags.
  const columns: DataTableColumn<CouponRecord>[] = [
    { key: 'code', header: 'الرمز', cell: (coupon) => <Code coupon={coupon} /> },
    {
      key: 'discount',
      header: 'الخصم',
      align: 'figure',
      cell: (coupon) => <span className="num font-semibold">{discountText(coupon, money)}</span>,
    },
    {
      key: 'minimum',
      header: 'الحد الأدنى',
      align: 'figure',
      cell: (coupon) => <span className="num">{minimumText(coupon, money)}</span>,
    },
    { key: 'uses', header: 'الاستخدام', cell: usesText },
    { key: 'expiry', header: 'ينتهي في', cell: (coupon) => <Expiry coupon={coupon} /> },
    { key: 'status', header: 'الحالة', cell: (coupon) => <CouponBadge coupon={coupon} /> },
    { key: 'actions', header: 'إجراءات', align: 'end', width: 132, cell: actions },
  ]

  // The export takes the filtered rows, so it holds what the current search and status leave. An
  // empty result can still be exported, since an empty array is truthy. On a card, the before-tax
  // words appear just beside fixed amounts, as a percentage has no tax side.
  return (
    <Page>
      <PageHeader
        title="كوبونات الخصم"
        subtitle={beforeTax && 'المبالغ قبل الضريبة'}
        actions={
          <>
            <ExportButton disabled={!coupons} payload={() => coupons && couponsExport(coupons, money)} />
            <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({})}>
              إضافة كوبون
            </Button>
          </>
        }
      />
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="بحث برمز الكوبون"
          className="min-w-44 flex-1 md:max-w-72"
        />
        <FilterChips
          label="الحالة"
          options={statuses}
          value={list.filters.status}
          onChange={(status) => list.setFilter('status', status)}
        />
      </FilterBar>
      <ListBody
        dense
        query={query}
        rows={coupons}
        rowKey={({ id }) => id}
        columns={columns}
        empty={{ icon: 'coupon', title: list.filtered ? 'لا توجد كوبونات مطابقة' : 'لا توجد كوبونات' }}
        card={(coupon) => (
          <div className="flex items-center gap-2">
            <div className="min-w-0 flex-1">
              <div className="flex min-w-0 items-center gap-2">
                <Code coupon={coupon} />
                <CouponBadge coupon={coupon} />
              </div>
              <p className="text-secondary text-xs">
                <b className="num text-ink">{discountText(coupon, money)}</b>{' '}
                {!isPercentage(coupon) && <span>{beforeTax}</span>} · <Expiry coupon={coupon} />
              </p>
            </div>
            {actions(coupon)}
          </div>
        )}
      />
      {dialog && <CouponEditorDialog existing={dialog.coupon} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/**
 * Fades the code of a coupon that cannot be used, by the same rule as the badge. It is marked as
 * not for translation, because a code must be entered as written.
 */
const Code = ({ coupon }: { coupon: CouponRecord }) => (
  <b translate="no" className={`num truncate ${isCouponUsable(coupon) ? '' : 'opacity-50'}`}>
    {coupon.code}
  </b>
)

const Expiry = ({ coupon: { expires_at } }: { coupon: CouponRecord }) =>
  expires_at ? <span className="num">{formatDate(expires_at)}</span> : <span>بلا انتهاء</span>

/**
 * Tone and words both come from whyUnusable, though through separate calls that each read the
 * clock. The neutral tone covers all three reasons; the label tells them apart.
 */
const CouponBadge = ({ coupon }: { coupon: CouponRecord }) => (
  <Badge tone={isCouponUsable(coupon) ? 'success' : 'neutral'}>{couponStatusLabel(coupon)}</Badge>
)

/**
 * The limit comes from mostUses, which gives words instead of a number when max_uses is zero.
 */
const usesText = (coupon: CouponRecord) =>
  `استُخدم ${formatQtyCompact(coupon.used_count)} من ${mostUses(coupon)}`

/**
 * The same field holds either a percentage or an amount: 10 becomes 10% for a percentage coupon,
 * and otherwise goes through the money formatter.
 */
const discountText = (coupon: CouponRecord, money: MoneyFormatter) =>
  isPercentage(coupon) ? `${formatQtyCompact(coupon.discount_value)}%` : money.format(coupon.discount_value)

/**
 * Zero means there is no minimum, so a dash is shown instead of a zero amount.
 */
const minimumText = ({ min_amount }: CouponRecord, money: MoneyFormatter) =>
  min_amount > 0 ? money.format(min_amount) : '—'

/**
 * Each row must give its cells in the order of the seven columns. The footer has seven cells too:
 * the word for the total, five blanks, and the number of exported coupons under the status.
 */
const couponsExport = (coupons: readonly CouponRecord[], money: MoneyFormatter): ExportTable => ({
  title: 'كوبونات الخصم',
  fileBaseName: 'coupons',
  columns: ['الرمز', 'نوع الخصم', 'القيمة', 'الحد الأدنى', 'الاستخدام', 'ينتهي في', 'الحالة'],
  rows: coupons.map((coupon) => [
    coupon.code,
    isPercentage(coupon) ? 'نسبة' : 'مبلغ ثابت',
    discountText(coupon, money),
    minimumText(coupon, money),
    `${formatQtyCompact(coupon.used_count)} / ${mostUses(coupon)}`,
    coupon.expires_at ? formatDate(coupon.expires_at) : 'بلا انتهاء',
    couponStatusLabel(coupon),
  ]),
  footerTotals: ['الإجمالي', '', '', '', '', '', String(coupons.length)],
})
