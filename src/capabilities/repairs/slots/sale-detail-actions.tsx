/*
 * Puts a button on a sale that opens a new repair ticket filled in from it. Pressing it loads the
 * sale's serials, the answer becomes the prefill, and a prefill that isn't null is what shows the
 * dialog. Saving clears it, reports the new number and goes to the repairs screen.
 */
import { useState } from 'react'
import { useNavigate } from 'react-router'
import { useCanAccess } from '#src/access/use-access.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { SlotProps } from '#src/extensions/slots.ts'
import { Button } from '#src/ui/button.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { RepairTicketDialog } from '../ticket-dialog.tsx'
import { type RepairDraft, repairsService } from '../tickets.ts'

/** Takes back in for repair what this sale has sold, under its warranty unless somebody says otherwise. */
export default function SaleRepairAction(props: SlotProps<'sale.detailActions'>) {
  // The check stands outside TicketOfSale, so its hooks and state exist only for a user who may
  // open repairs.
  return useCanAccess('/repairs').allowed && <TicketOfSale {...props} />
}

function TicketOfSale({ ctx: { sale } }: SlotProps<'sale.detailActions'>) {
  const api = useApi()
  const navigate = useNavigate()
  const [prefill, setPrefill] = useState<Partial<RepairDraft> | null>(null)
  const prepare = useAction({
    call: () => repairsService.serialsOfSale(api, sale.id),
    failure: 'تعذّر تحميل أصناف الفاتورة',
    // Takes just the first entry: a sale of two devices prefills one. With an empty list, device
    // and serial start blank and the customer and invoice are still filled in.
    onDone: ([first]) =>
      setPrefill({
        customer_id: sale.customerId,
        customer_name: sale.customerName,
        customer_phone: sale.customerPhone,
        device: first?.productName ?? '',
        serial: first?.serial ?? '',
        is_warranty: true,
        source_sale_id: sale.id,
        source_invoice: sale.invoiceNumber,
      }),
  })
  return (
    <>
      <Button size="sm" icon="build" loading={prepare.busy} onClick={() => void prepare.run()}>
        تذكرة صيانة / مطالبة ضمان
      </Button>
      {prefill && (
        <RepairTicketDialog
          prefill={prefill}
          onClose={() => setPrefill(null)}
          onSaved={(created) => {
            setPrefill(null)
            const number = created?.ticket_number ?? ''
            // Goes by the saved ticket, not by the prefill, because the warranty switch can be
            // turned off in the form.
            toast.success(
              created?.is_warranty ? `تم إنشاء مطالبة الضمان ${number}` : `تم إنشاء التذكرة ${number}`,
            )
            void navigate('/repairs')
          }}
        />
      )}
    </>
  )
}
