import type { SaleItemRow } from '#src/domain/sales/sale-records.ts'

/** The tax as one line, or by rates and summed up where there are several. */
export function taxBreakdownRows(
  { tax }: { tax: number },
  items: readonly Pick<SaleItemRow, 'tax_rate' | 'tax_amount'>[],
): { label: string; amount: number }[] {
  if (tax <= 0) return []
  const rates = Map.groupBy(
    items.filter((item) => item.tax_amount > 0),
    (item) => item.tax_rate,
  )
  if (rates.size < 2) return [{ label: 'الضريبة', amount: tax }]
  return [
    ...[...rates]
      .sort(([one], [other]) => other - one)
      .map(([rate, taxed]) => ({
        label: rate > 0 ? `ضريبة ${rate}%` : 'صفرية / معفاة',
        amount: taxed.reduce((sum, item) => sum + item.tax_amount, 0),
      })),
    { label: 'إجمالي الضريبة', amount: tax },
  ]
}
