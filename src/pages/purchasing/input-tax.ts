import { useMoney } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { usePosTaxSettings } from '#src/domain/settings/pos-settings.ts'
import { costDecimals, isFigure } from './order-lines.ts'

/** `rate` in percent. */
export const inputTax = (goods: number, rate: number, isInclusive: boolean): number =>
  (goods * rate) / (isInclusive ? 100 + rate : 100)

/** Costs are kept without tax; the supplier was owed for it as well. */
export function useCostWithTax(): (cost: number) => number {
  const { taxRate: rate } = usePosTaxSettings()
  return (cost) => roundMoney(cost + inputTax(cost, rate, false), costDecimals(cost))
}

/** The tax on goods of this worth by the store's rate, as the text of a field. */
export function useProposedTax(goods: number, isInclusive: boolean): string {
  const { taxRate: rate } = usePosTaxSettings()
  const { decimals } = useMoney()
  return roundMoney(inputTax(goods, rate, isInclusive), decimals).toFixed(decimals)
}

/** An emptied field means no tax. */
export const taxFault = (text: string): string | false =>
  text.trim() !== '' && !isFigure(text) && 'أدخل مبلغ صحيح'
