import type { TaxRate } from './records.ts'

type Rate = Pick<TaxRate, 'id' | 'rate' | 'is_default' | 'is_active'>

/** The percentage of a line: its product's own rate while that is active, else the store's default one. */
export function resolveTaxRate(rates: readonly Rate[], taxRateId: string | null, fallback: number): number {
  const own = taxRateId ? rates.find((rate) => rate.id === taxRateId) : undefined
  if (own?.is_active) return own.rate
  return (rates.find((rate) => rate.is_default) ?? highestActive(rates))?.rate ?? fallback
}

function highestActive(rates: readonly Rate[]): Rate | undefined {
  let highest: Rate | undefined
  for (const rate of rates) {
    if (rate.is_active && (!highest || rate.rate > highest.rate)) highest = rate
  }
  return highest
}
