/*
 * Lists the promotions and lets a user add, edit, switch on or off, delete and export them. The
 * whole list is loaded once, and the date filter is applied here in the browser, so changing the
 * dates sends no new request for promotions. Names of products and categories are looked up apart
 * from the promotions, and scopeOf joins them into the words that both the cards and the export
 * use. Switching and deleting refresh the promotion queries afterwards.
 */
import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { allDatesRange, dateRangeLabel } from '#src/core/date-presets.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useCategories } from '#src/domain/catalogue/categories.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'

import { isPromotionActiveOn, type Promotion } from '#src/domain/promotions/promotion.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar, Page, PageHeader } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import type { ExportTable } from '#src/ui/csv.ts'
import { DateRangePicker } from '#src/ui/date-range.tsx'
import { ExportButton } from '#src/ui/export-button.tsx'
import { BareSwitch } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { toneMark, toneTint } from '#src/ui/tones.ts'
import { useAction } from '#src/ui/use-action.ts'
import { PromotionEditorDialog } from './promotion-editor-dialog.tsx'
import {
  namesSum,
  promotionCustomerTypeOptions,
  promotionSummary,
  promotionTypeLabels,
  summaryParts,
} from './promotion-words.ts'
import { promotionOverlapsRange, promotionsService } from './promotions-service.ts'
import { useProductNames } from './use-product-names.ts'
import { promotionQueries } from './use-promotions.ts'

/**
 * Passed on from promotion-words, so that it can be imported from the page's module too.
 */
export { promotionSummary }

/** What the till takes off by itself. */
export default function PromotionsPage() {
  const api = useApi()
  const money = useMoney()
  const query = useQuery({
    queryKey: queryKeys.list('promotions'),
    queryFn: () => promotionsService.list(api),
  })
  // Called before any data has arrived, because hooks must run on every render. It therefore
  // accepts undefined.
  const scopeOf = useScopes(query.data)
  const list = useListState({ date: allDatesRange })
  const { date } = list.filters
  // Null is closed, an empty object is open for a new promotion, and one with a promotion is open
  // for editing it.
  const [dialog, setDialog] = useState<{ promotion?: Promotion } | null>(null)
  // Stays undefined until the list has loaded, which keeps the export disabled and is distinct
  // from an empty result. The badge in the header counts the unfiltered list, so it can show more
  // than the cards below.
  const promotions = query.data?.filter((promotion) => promotionOverlapsRange(promotion, date))

  // Sends the opposite of the state that was on screen, together with the promotion as it was
  // shown. There is one action for the whole page, so while one switch is saving the switches of
  // the other cards are disabled too.
  const toggle = useAction({
    call: (shown: Promotion) => promotionsService.save(api, shown, { is_active: !shown.is_active }),
    refresh: promotionQueries,
  })
  // Also shared by the cards: the delete buttons are disabled together while one deletion runs.
  // The confirmation receives the same promotion as the call, which is how it can name it.
  const remove = useAction({
    call: ({ id }: Promotion) => promotionsService.remove(api, id),
    confirm: ({ name }) => ({
      title: 'حذف العرض',
      body: `هل تريد حذف العرض "${name}"؟`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    success: 'تم حذف العرض',
    refresh: promotionQueries,
  })

  // Two different empty states: when promotions exist but none falls in the chosen dates it says
  // there are no results, and when there are none at all it invites the user to add one.
  return (
    <Page>
      <PageHeader
        title="العروض الترويجية"
        actions={
          <>
            {query.data && <Badge>{query.data.length}</Badge>}
            <ExportButton
              disabled={!promotions}
              payload={() =>
                promotions && promotionsExport(promotions, { period: dateRangeLabel(date), scopeOf, money })
              }
            />
            <Button size="sm" variant="primary" icon="plus" onClick={() => setDialog({})}>
              إضافة عرض
            </Button>
          </>
        }
      />
      <FilterBar>
        <DateRangePicker dense value={date} onChange={(next) => list.setFilter('date', next)} />
      </FilterBar>
      <ListBody
        query={query}
        rows={promotions}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(promotion) => (
          <div className="flex items-center gap-3 max-sm:flex-wrap">
            <PromotionCard promotion={promotion} scope={scopeOf(promotion)} />
            <span className="flex shrink-0 items-center gap-1 max-sm:-mt-7 max-sm:ms-auto">
              <BareSwitch
                label={promotion.is_active ? 'إيقاف العرض' : 'تفعيل العرض'}
                title={promotion.is_active ? 'مفعّل' : 'متوقف'}
                checked={promotion.is_active}
                disabled={toggle.busy}
                onChange={() => void toggle.run(promotion)}
              />
              <IconButton icon="edit" title="تعديل" onClick={() => setDialog({ promotion })} />
              <IconButton
                icon="trash"
                tone="danger"
                title="حذف"
                disabled={remove.busy}
                onClick={() => void remove.run(promotion)}
              />
            </span>
          </div>
        )}
        empty={
          query.data?.length
            ? { icon: 'local_offer', title: 'لا نتائج' }
            : {
                icon: 'local_offer',
                title: 'لا توجد عروض ترويجية',
                hint: 'أضف عرضاً ليُطبَّق الخصم تلقائياً في نقطة البيع',
              }
        }
      />
      {dialog && <PromotionEditorDialog existing={dialog.promotion} onClose={() => setDialog(null)} />}
    </Page>
  )
}

/**
 * Kept in two parts because the names are the store's own words: the card marks them as not to be
 * translated, while the words before them may be.
 */
type Scope = { words: string; names: string }

/**
 * Draws a promotion without its buttons, which the page places beside it. It returns a fragment,
 * so the icon and the text become direct children of the page's flex row and rely on it for their
 * layout.
 */
function PromotionCard({ promotion, scope }: { promotion: Promotion; scope: Scope }) {
  const money = useMoney()
  const { beforeTax } = useTaxWords()
  const { discount_type: type, is_active, start_date, end_date, min_amount } = promotion
  // Whether it applies today, which is not the same as being switched on. The badge tests this
  // first, then is_active: a promotion that is on but not running is shown as outside its period,
  // and one that is off as stopped. Fading the text depends on is_active alone.
  const isRunning = isPromotionActiveOn(promotion, todayIso())
  const tone = isRunning ? 'success' : 'muted'
  // An empty string when no customer types are set, and the card then leaves this part out.
  const audience = audienceOf(promotion)
  return (
    <>
      <span
        className={classNames(
          'flex size-10 shrink-0 items-center justify-center rounded-lg max-sm:hidden',
          toneTint[tone],
          toneMark[tone],
        )}
      >
        <Icon name={type === 'percentage' || type === 'fixed' ? 'local_offer' : 'sell'} size={20} />
      </span>
      <div className={classNames('min-w-0 flex-1 max-sm:basis-full', !is_active && 'opacity-60')}>
        <div className="flex min-w-0 flex-wrap items-center gap-x-2 gap-y-1">
          <Name className="font-bold text-sm">{promotion.name}</Name>
          <Badge tone={isRunning ? 'success' : is_active ? 'warning' : 'neutral'}>
            {isRunning ? 'جارٍ' : is_active ? 'خارج الفترة' : 'متوقف'}
          </Badge>
          <Badge>{promotionTypeLabels[type]}</Badge>
        </div>
        <div className="flex min-w-0 flex-wrap text-secondary text-xs *:not-last:after:mx-1.5 *:not-last:after:content-['·']">
          {summaryParts(promotion, money).map((part) => (
            <b key={part} className="text-ink">
              {part}
            </b>
          ))}
          <span className="min-w-0 max-w-full truncate" title={scope.names || undefined}>
            {scope.words} {scope.names && <span translate="no">{scope.names}</span>}
          </span>
          {audience && <span>{audience}</span>}
          {min_amount > 0 && <span>{`حد أدنى ${money.format(min_amount)}`}</span>}
          {beforeTax && namesSum(promotion) && <span>{beforeTax}</span>}
        </div>
        <div className="flex items-center gap-1.5 text-hint text-xs">
          <span className="num">{formatDate(start_date)}</span>
          <Icon name="arrow_forward" size={12} />
          <span className="num">{formatDate(end_date)}</span>
        </div>
      </div>
    </>
  )
}

/** Says what a promotion is for: with the names, and a dash for what is gone. */
function useScopes(promotions: readonly Promotion[] | undefined): (promotion: Promotion) => Scope {
  const categories = useCategories().data
  // Gathers the ids of the whole list for one lookup, instead of one for each card. A promotion
  // may name its products in rules.product_ids, in product_id or in both, so both are collected; a
  // missing product_id becomes an empty string to keep the list to strings.
  const products = useProductNames(
    (promotions ?? []).flatMap(({ product_id, rules }) => [...(rules.product_ids ?? []), product_id ?? '']),
  )
  // The order of the tests matters. A bundle comes first, as its names joined by a plus need no
  // words before them. Several products come next, before apply_to is looked at. What is left is
  // one product, everything, or, as the last case, a category.
  return ({ discount_type, apply_to, category_id, product_id, rules }) => {
    const ids = rules.product_ids ?? []
    const names = ids.map((id) => products.get(id) ?? '—').join(' + ')
    if (discount_type === 'bundle_price') return { words: '', names }
    if (ids.length > 1) return { words: 'أصناف:', names }
    // The default applies just when the list is empty, so a listed product wins over product_id:
    // with ['a'] and 'b' the result is 'a', with [] and 'b' it is 'b'.
    const [single = product_id] = ids
    // The dash covers both no product at all and one whose name isn't found, which includes the
    // time before the names have loaded.
    if (apply_to === 'product') return { words: 'صنف:', names: (single && products.get(single)) || '—' }
    if (apply_to === 'all') return { words: 'كل الأصناف', names: '' }
    return { words: 'قسم:', names: categories?.find(({ id }) => id === category_id)?.name ?? '—' }
  }
}

/**
 * A type without a known label is shown as it is stored, so it isn't silently lost. Several are
 * joined by a slash, and none gives an empty string.
 */
const audienceOf = ({ rules }: Promotion): string =>
  (rules.customer_types ?? [])
    .map((type) => promotionCustomerTypeOptions.find(({ value }) => value === type)?.label ?? type)
    .join('/')

/**
 * Receives the promotions already filtered by date, so the file and its count in the footer match
 * the cards on screen. scopeOf and money are passed in because they come from hooks, which a plain
 * function can't call.
 */
const promotionsExport = (
  promotions: readonly Promotion[],
  {
    period,
    scopeOf,
    money,
  }: { period: string; scopeOf: (promotion: Promotion) => Scope; money: MoneyFormatter },
): ExportTable => ({
  title: 'العروض الترويجية',
  fileBaseName: 'promotions',
  subtitle: period,
  columns: ['اسم العرض', 'نوع العرض', 'القاعدة', 'النطاق', 'من', 'إلى', 'الحالة', 'الحد الأدنى'],
  rows: promotions.map((promotion) => {
    const { words, names } = scopeOf(promotion)
    // Eight cells in the order of the columns. Trimming is needed because a bundle has no words
    // and a promotion on everything has no names, which would leave a stray space. The status here
    // is the switch alone: a promotion that is on but out of its dates still counts as on, unlike
    // the badge on its card.
    return [
      promotion.name,
      promotionTypeLabels[promotion.discount_type],
      promotionSummary(promotion, money),
      `${words} ${names}`.trim(),
      promotion.start_date,
      promotion.end_date,
      promotion.is_active ? 'مفعّل' : 'متوقف',
      promotion.min_amount > 0 ? money.format(promotion.min_amount) : '—',
    ]
  }),
  footerTotals: ['الإجمالي', '', '', '', '', '', `${promotions.length} عرض`, ''],
})
