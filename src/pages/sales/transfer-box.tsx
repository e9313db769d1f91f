/*
 * Shows how the bank transfer behind a sale stands, as a coloured notice built from the sale row
 * alone. Two flags worked out from the row, pending and rejected, pick the colour, the wording and
 * whether the line about the returned goods appears. Who decided, when and why are read from the
 * sale's meta and left out when they are not text.
 */
import { formatDateTime } from '#src/core/dates.ts'
import type { SalesRegisterRow } from '#src/domain/sales/sales-register.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { transferDigits } from './sale-columns.tsx'

/** Whether the bank transfer that paid a sale has been found; nothing for other sales. */
export function TransferBox({ sale }: { sale: SalesRegisterRow }) {
  const digits = transferDigits(sale)
  // Both tests must fail before nothing is shown. A bankak sale without digits still gets the box,
  // with a dash as its number, and a sale paid otherwise gets it as soon as digits are found.
  if (sale.payment_method !== 'bankak' && !digits) return null
  // Without meta all three are undefined, and the typeof tests below then drop the name, the time
  // and the reason.
  const { matched_by_name: by, matched_at: at, reconciliation_note: note } = sale.meta ?? {}
  // The presence of offline_pending is what counts, not its value.
  const isPending = sale.status === 'pending' || sale.offline_pending !== undefined
  // A sale that was matched first and voided later was not rejected.
  const isRejected = sale.status === 'voided' && !sale.meta?.voided_by
  const kind = isPending ? 'warning' : isRejected ? 'danger' : 'success'
  return (
    <Notice kind={kind} role="none" className="flex flex-wrap gap-x-4 gap-y-1">
      <span className="grow whitespace-nowrap font-bold">
        تحويل بنكك — إشعار آخر 4 أرقام: <span className="num">{`#${digits ?? '—'}`}</span>
      </span>
      {isPending ? (
        <span>بانتظار المطابقة من الإدارة</span>
      ) : (
        <span>
          {isRejected ? 'رُفضت المطابقة وأُلغيت الفاتورة' : 'تمت المطابقة'}
          {typeof by === 'string' && (
            <>
              {' '}
              بواسطة <Name>{by}</Name>
            </>
          )}
          {typeof at === 'string' && (
            <>
              {' · '}
              <span className="num">{formatDateTime(at)}</span>
            </>
          )}
        </span>
      )}
      {isRejected && (
        <p className="basis-full text-xs">
          {typeof note === 'string' && note.trim() ? (
            <>
              سبب الرفض: <Name>{note}</Name> —{' '}
              <span>أُعيدت الأصناف تلقائياً إلى المخزون ولم تُحتسب الفاتورة في التقارير المالية.</span>
            </>
          ) : (
            'تم إلغاء الفاتورة وإرجاع الأصناف تلقائياً إلى المخزون دون احتسابها في المبيعات أو التقارير المالية.'
          )}
        </p>
      )}
    </Notice>
  )
}
