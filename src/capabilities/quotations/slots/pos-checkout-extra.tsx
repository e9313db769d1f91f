import { useFeatures } from '#src/core/app-store.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { TradeTerms } from '../trade-terms.tsx'

/** Only who sells to traders has representatives and terms. */
export default function TradeTermsCheckoutExtra({ ctx }: SlotProps<'pos.checkoutExtra'>) {
  return useFeatures().wholesale === true && <TradeTerms ctx={ctx} />
}
