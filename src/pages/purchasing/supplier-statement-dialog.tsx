/*
 * Loads one supplier's statement and hands lines and query to the shared `StatementDialog`, with
 * purchasing's own wording: debit is labelled as purchases and credit as paid. It does no sums of
 * its own.
 */
import type { Supplier } from '#src/domain/purchasing/suppliers.ts'
import { useSupplierStatement } from '#src/domain/purchasing/use-purchasing.ts'
import { StatementDialog } from '#src/domain/statements/statement-dialog.tsx'

export interface SupplierStatementDialogProps {
  supplier: Supplier
  onClose: () => void
}

export function SupplierStatementDialog({ supplier, onClose }: SupplierStatementDialogProps) {
  const query = useSupplierStatement(supplier.id)
  return (
    <StatementDialog
      partyName={supplier.name}
      lines={query.data}
      query={query}
      fileBaseName="supplier_statement"
      debit="مشتريات"
      credit="مدفوع"
      debitTotal="إجمالي المشتريات"
      creditTotal="إجمالي المدفوع"
      onClose={onClose}
    />
  )
}
