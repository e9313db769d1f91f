/*
 * Adds a WhatsApp button to a customer's details, with a fixed Arabic greeting that names customer
 * and store. The stored country code completes a number written locally.
 */
import type { SlotProps } from '#src/extensions/slots.ts'
import { useWaStore } from '../store.ts'
import { WaButton } from '../wa-button.tsx'

export default function WhatsAppCustomerAction({ ctx: { customer } }: SlotProps<'customer.detailActions'>) {
  const { businessName, countryCode } = useWaStore()
  // untranslated: a message to the customer
  const greeting = `مرحباً ${customer.name}، نتواصل معكم من ${businessName}.`
  return (
    <WaButton size="md" phone={customer.phone} message={greeting} countryCode={countryCode}>
      واتساب
    </WaButton>
  )
}
