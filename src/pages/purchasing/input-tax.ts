import { useAppStore, useMoney } from '#src/core/app-store.ts'
import { roundMoney } from '#src/core/rounding.ts'
import { numericSetting } from '#src/domain/settings/numeric-setting.ts'
import { isFigure } from './order-lines.ts'

/** `rate` in percent. */
export const inputTax = (goods: number, rate: number, isInclusive: boolean): number =>
  (goods * rate) / (isInclusive ? 100 + rate : 100)

/** The tax on goods of this worth by the store's rate, as the text of a field. */
export function useProposedTax(goods: number, isInclusive: boolean): string {
  const rate = useAppStore((state) => numericSetting(state.settings, 'tax_rate', 0))
  const { decimals } = useMoney()
  return roundMoney(inputTax(goods, rate, isInclusive), decimals).toFixed(decimals)
}

/** An emptied field means no tax. */
export const taxFault = (text: string): string | false =>
  text.trim() !== '' && !isFigure(text) && 'أدخل مبلغ صحيح'
