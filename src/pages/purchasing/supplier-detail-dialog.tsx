/*
 * Shows one supplier's contact details, balance and notes in a read-only modal, with buttons that
 * lead on to other work on the same supplier. It fetches and saves nothing: the record comes in
 * whole, and each button calls a handler from the caller, which decides what opens next. Whether
 * the balance is above zero drives both the payment button and the tone of the balance row.
 */
import { useMoney } from '#src/core/app-store.ts'
import { formatDate } from '#src/core/dates.ts'
import { withEnglish } from '#src/core/language/language.ts'
import type { Supplier } from '#src/domain/purchasing/suppliers.ts'
import { Button } from '#src/ui/button.tsx'
import { InfoRow } from '#src/ui/card.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { RecordTitle } from '#src/ui/record-title.tsx'

export interface SupplierDetailDialogProps {
  supplier: Supplier
  onClose: () => void
  onEdit: () => void
  onPay: () => void
  onHistory: () => void
  onStatement: () => void
}

/**
 * The rest pattern gathers the handlers other than `onClose` under `open`, so a prop added to the
 * interface lands there too unless it is named here.
 */
export function SupplierDetailDialog({ supplier, onClose, ...open }: SupplierDetailDialogProps) {
  const money = useMoney()
  // Strictly above zero: a balance of 0 or -50 hides the payment button and gives the row the
  // success tone, while 0.01 shows the button and turns the row to danger.
  const isOwed = supplier.balance > 0
  return (
    <Modal
      open
      size="lg"
      onClose={onClose}
      title={<RecordTitle icon="truck" name={supplier.name} />}
      footer={
        <>
          <Button onClick={onClose}>إغلاق</Button>
          <Button icon="edit" onClick={open.onEdit}>
            تعديل
          </Button>
          <Button icon="statement" onClick={open.onStatement}>
            كشف الحساب
          </Button>
          <Button icon="history" onClick={open.onHistory}>
            السجل
          </Button>
          {isOwed && (
            <Button variant="primary" icon="payments" onClick={open.onPay}>
              {withEnglish('دفعة', 'Payment')}
            </Button>
          )}
        </>
      }
    >
      <InfoRow ltr label="الهاتف" value={supplier.phone ?? '-'} />
      <InfoRow ltr label="البريد" value={supplier.email ?? '-'} />
      <InfoRow label="العنوان" value={<Name className="whitespace-normal">{supplier.address ?? '-'}</Name>} />
      <InfoRow
        ltr
        label="الرصيد"
        value={money.format(supplier.balance)}
        tone={isOwed ? 'danger' : 'success'}
      />
      {supplier.notes && (
        <InfoRow label="ملاحظات" value={<Name className="whitespace-pre-line">{supplier.notes}</Name>} />
      )}
      <InfoRow ltr label="تاريخ الإضافة" value={formatDate(supplier.created_at)} />
    </Modal>
  )
}
