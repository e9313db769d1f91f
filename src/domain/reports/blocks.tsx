/*
 * Draws the cards and tiles that show sales figures, from numbers handed in as props. `BlockCard`
 * is the frame that the finished cards `WeekSales`, `PaymentMix` and `BestSellers` fill, with a
 * chart or list from the shared UI or with `NothingYet` when there is nothing to draw. `TaxNote`
 * sits in a title or beside a label, to tell amounts with tax from those without. Nothing is
 * fetched here; hooks supply only the currency format, country, screen width and tax words.
 */
import type { ReactNode } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { translateUiText } from '#src/core/language/translate.ts'
import { useViewport } from '#src/core/use-viewport.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { Card } from '#src/ui/card.tsx'
import { BarChart, ShareList } from '#src/ui/charts.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { SectionTitle, SummaryRow } from '#src/ui/summary.tsx'
import { type Tone, toneFrame, toneInk, toneMark, toneOfFigure, toneTint } from '#src/ui/tones.ts'

/** The cards that dashboard and reports have in common. */

export function BlockCard({
  title,
  action,
  children,
}: {
  title: ReactNode
  action?: ReactNode
  children: ReactNode
}) {
  return (
    <Card className="flex min-w-0 break-inside-avoid flex-col gap-3 p-4">
      <SectionTitle action={action}>{title}</SectionTitle>
      {children}
    </Card>
  )
}

/** Says once for all amounts of a card whether the tax is in them: the `action` of its title. */
export function TaxNote({ in: word = 'beforeTax' }: { in?: keyof ReturnType<typeof useTaxWords> }) {
  // `word` picks one of the entries of `useTaxWords`. An empty entry draws nothing at all, so no
  // blank span takes up room in the title.
  const note = useTaxWords()[word]
  return note ? <span className="shrink-0 font-normal text-hint text-xs">{note}</span> : null
}

/**
 * `minmax(0, …)` lets a column become narrower than its content. A bare `3fr` has an automatic
 * minimum, so one long name or wide chart could push the pair out of its ratio.
 */
const columns = {
  '3:2': 'minmax(0, 3fr) minmax(0, 2fr)',
  '2:3': 'minmax(0, 2fr) minmax(0, 3fr)',
  '1:1': 'repeat(2, minmax(0, 1fr))',
}

export interface BlockPairProps {
  ratio?: keyof typeof columns
  /** Two. */
  children: ReactNode
}

/** Side by side where there is room, otherwise the first above the second. */
export function BlockPair({ ratio = '1:1', children }: BlockPairProps) {
  // A narrow screen gets a single column and `ratio` has no effect there.
  const { narrow } = useViewport()
  return (
    <div className="grid gap-4" style={{ gridTemplateColumns: narrow ? 'minmax(0, 1fr)' : columns[ratio] }}>
      {children}
    </div>
  )
}

/**
 * Stands in the place of a chart or list inside a card, with the wording left to the caller.
 */
export const NothingYet = ({ children }: { children: ReactNode }) => (
  <p className="py-8 text-center text-hint text-sm">{children}</p>
)

export interface StatTileProps {
  icon: IconName
  label: ReactNode
  value: ReactNode
  /**
   * The tone asked for; `StatTile` may show another one, depending on the value.
   */
  tone?: Tone
  hint?: ReactNode
}

/** One figure of several inside a card. */
export function StatTile({ icon, label, value, tone: kind = 'primary', hint }: StatTileProps) {
  // The value has a say in the colour, so tint, frame, mark and ink must all read `tone`. Using
  // `kind` for one of them could mix two colours in a tile.
  const tone = toneOfFigure(kind, value)
  return (
    <div
      className={classNames(
        'flex min-w-0 flex-col gap-0.5 rounded-lg border px-3 py-2',
        toneTint[tone],
        toneFrame[tone],
      )}
    >
      <span className="flex items-start gap-1.5 text-2xs text-secondary">
        <Icon name={icon} size={14} className={toneMark[tone]} />
        <span className="min-w-0">{label}</span>
      </span>
      <b className={classNames('num mt-auto max-w-full self-start truncate text-base', toneInk[tone])}>
        {value}
      </b>
      {hint}
    </div>
  )
}

export function WeekSales({ days }: { days: readonly { label: string; value: number }[] }) {
  const money = useMoney()
  const label = 'مبيعات آخر 7 أيام'
  // The empty text also covers an empty list, because `every` is true when there are no days. The
  // untranslated `day.label` becomes the bar's key before the label is shortened, so labels must
  // differ from each other. One day above or below zero is enough to draw the chart.
  return (
    <BlockCard title={label} action={<TaxNote />}>
      {days.every(({ value }) => value === 0) ? (
        <NothingYet>لا توجد بيانات</NothingYet>
      ) : (
        <BarChart
          label={label}
          rows={days.map((day) => ({ ...day, key: day.label, label: shortWeekday(day.label) }))}
          format={(value) => money.format(value)}
        />
      )}
    </BlockCard>
  )
}

/** Seven long English names don't fit side by side on a phone. */
const shortWeekday = (name: string) => withEnglish(name, translateUiText(name).slice(0, 3))

export interface PaymentMixProps {
  /**
   * The three amounts are shown as including tax, unlike `sales`, so they can't be expected to add
   * up to it.
   */
  cash: number
  card: number
  credit: number
  /** Without VAT. */
  sales: number
  invoices: number
}

/**
 * Splits the takings by way of paying and puts the average invoice below. The title says "with
 * tax" for the shares, while the average has a `TaxNote` of its own because it is worked out from
 * `sales`: 900 over 12 invoices shows 75. Without invoices a fixed '0.00' stands there, which
 * avoids dividing by zero.
 */
export function PaymentMix({ cash, card, credit, sales, invoices }: PaymentMixProps) {
  const money = useMoney()
  const { isSudan } = useCountry()
  const label = 'المبيعات حسب طريقة الدفع'
  return (
    <BlockCard title={label} action={<TaxNote in="withTax" />}>
      <ShareList
        label={label}
        rows={[
          { key: 'cash', label: 'نقد', value: cash },
          { key: 'card', label: isSudan ? 'بنكك' : 'شبكة', value: card },
          { key: 'credit', label: 'آجل / أخرى', value: credit },
        ]}
        format={(value) => money.format(value)}
      />
      <SummaryRow
        bold
        className="mt-auto border-border border-t pt-2"
        label={
          <>
            متوسط الفاتورة <TaxNote />
          </>
        }
        value={invoices > 0 ? money.format(sales / invoices) : '0.00'}
      />
    </BlockCard>
  )
}

export interface BestSellersProps {
  title: string
  /**
   * Expected in the order of rank: the list is numbered as it comes and isn't sorted here.
   */
  products: readonly { product_id?: string | null; pn: string; qty: number }[]
  /** What the bars are drawn by, and how it is written. */
  measure: (index: number) => number
  format: (value: number) => string
  /**
   * Like `measure`, it gets the position in `products` and not the product, so whatever the caller
   * looks up by it must be in the same order.
   */
  note?: (index: number) => ReactNode
  action?: ReactNode
}

/**
 * Draws one bar for each product, measured against the largest value instead of the sum. The first
 * three ranks stand out in bold. A product without an id takes its position as key, which serves
 * as long as the list keeps its order.
 */
export function BestSellers({ title, products, measure, format, note, action }: BestSellersProps) {
  return (
    <BlockCard title={title} action={action}>
      {products.length === 0 ? (
        <NothingYet>لا توجد بيانات</NothingYet>
      ) : (
        <ShareList
          label={title}
          against="largest"
          rows={products.map((product, index) => ({
            key: product.product_id ?? `${index}`,
            label: (
              <span className="flex min-w-0 gap-1.5">
                <span className={classNames('num', index < 3 ? 'font-bold text-accent-ink' : 'text-hint')}>
                  {index + 1}
                </span>
                <Name className="min-w-0">{product.pn}</Name>
              </span>
            ),
            value: measure(index),
            note: note?.(index),
          }))}
          format={format}
        />
      )}
    </BlockCard>
  )
}

/** `×12`, in whole pieces. */
export const timesText = (quantity: number): string => `×${Math.round(quantity).toLocaleString('en')}`
