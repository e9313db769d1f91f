/*
 * Adds a button to a sale's details that opens WhatsApp with the invoice message, in the store's
 * saved template.
 */
import type { SlotProps } from '#src/extensions/slots.ts'
import { buildSaleWaMessage } from '../messages.ts'
import { useWaStore } from '../store.ts'
import { WaButton } from '../wa-button.tsx'

export default function WhatsAppSaleAction({ ctx: { sale } }: SlotProps<'sale.detailActions'>) {
  // Sale fields are spread after these, so they win wherever names coincide.
  const { saleTemplate, countryCode, ...store } = useWaStore()
  return (
    <WaButton
      phone={sale.customerPhone}
      message={buildSaleWaMessage({ ...store, ...sale, template: saleTemplate })}
      countryCode={countryCode}
    >
      إرسال الفاتورة عبر واتساب
    </WaButton>
  )
}
