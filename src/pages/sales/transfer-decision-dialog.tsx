/*
 * Asks for confirmation before a transfer is matched or rejected, then sends the decision with an
 * optional note. The kind of decision selects the texts, the colours and the way success is
 * announced, while the request and the fields are the same for both. Submitting runs the action
 * with the typed note, and the action is also given the queries to refresh and the callback that
 * closes the dialog.
 */
import type { QueryKey } from '@tanstack/react-query'
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useApi } from '#src/core/runtime.tsx'
import { TextAreaField } from '#src/ui/fields.tsx'
import { FormDialog } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { Fact, Facts } from './facts.tsx'
import { salesQueries } from './sales-queries.ts'
import { type Decision, transfersApi } from './transfers.ts'

/**
 * The keys are the two kinds of a Decision, so texts[kind] finds a full set for either. A further
 * kind would need its own entry here.
 */
const texts = {
  match: {
    title: 'تأكيد مطابقة تحويل بنكك واعتماد العملية',
    notice:
      'يرجى التأكد من وصول المبلغ فعلياً إلى حساب بنك الخرطوم (بنكك) ومطابقة آخر 4 أرقام من رقم العملية قبل الاعتماد. سيُضاف المبلغ فوراً إلى المبيعات والتقارير المالية مع تسجيل اسمك وتاريخ الاعتماد.',
    note: 'ملاحظة المطابقة (اختياري — مثل رقم مرجع الكشف البنكي)',
    example: 'تم التحقق من وصول المبلغ في كشف حساب بنكك…',
    submit: 'تأكيد وصول المبلغ واعتماد العملية',
  },
  reject: {
    title: 'رفض مطابقة التحويل وإلغاء الفاتورة',
    notice: 'سيتم رفض هذا التحويل وإلغاء الفاتورة المرتبطة به وإرجاع كافة الأصناف المباعة إلى المخزون.',
    note: 'سبب الرفض (اختياري)',
    example: 'لم يظهر الإشعار في كشف الحساب / رقم إشعار غير صحيح…',
    submit: 'تأكيد رفض التحويل وإلغاء الفاتورة',
  },
}

/** All that counts sales or the money in a drawer. */
const refreshed: readonly QueryKey[] = [
  ...salesQueries,
  ...['transfer-reconciliations', 'dashboard', 'reports', 'journal_entries', 'shifts'].map((root) => [root]),
]

export function TransferDecisionDialog({ decision, onClose }: { decision: Decision; onClose: () => void }) {
  const { transfer, kind } = decision
  const api = useApi()
  const money = useMoney()
  // The page mounts the dialog only while a decision is open, so closing it drops the note and the
  // next transfer starts with an empty one.
  const [note, setNote] = useState('')
  const isRejection = kind === 'reject'
  const said = texts[kind]

  const { run, busy } = useAction({
    // The key goes along as the idempotency key, by which a repeat of the same request can be told
    // from a new one. A note of blanks alone is sent as null by transfersApi.decide.
    call: (typed: string, key) =>
      transfersApi.decide(api, { id: transfer.id, decision: kind, note: typed }, key),
    // Invoice number and digits come from the server's answer, not from the row that was clicked.
    success: ({ invoice_number: number, trx_last4: digits }) => {
      if (!isRejection) {
        return `تم تأكيد المطابقة واعتماد الفاتورة ${number} (#${digits}) وإضافة قيمتها إلى التقارير المالية`
      }
      // A rejection is announced as information rather than success, so it raises its own toast
      // and returns no text.
      toast.info(`تم رفض التحويل (#${digits}) وإلغاء الفاتورة ${number} وإرجاع المخزون`)
      return null
    },
    failure: 'تعذّر تنفيذ إجراء المطابقة',
    refresh: refreshed,
    onDone: onClose,
  })

  // The cash warning needs both a rejection and a cash part. If 60 of a sale of 100 came by
  // transfer and 40 in cash, rejecting cancels the whole invoice, so the cashier is told to hand
  // back the 40.
  return (
    <FormDialog
      size="md"
      title={said.title}
      busy={busy}
      danger={isRejection}
      submitLabel={said.submit}
      cancelLabel="تراجع"
      onClose={onClose}
      onSubmit={() => run(note)}
    >
      <Notice kind={isRejection ? 'danger' : 'info'}>{said.notice}</Notice>
      {isRejection && transfer.cash_paid > 0 && (
        <Notice kind="warning" className="font-bold">
          {`أعد إلى العميل ${money.format(transfer.cash_paid)} نقداً من الدرج: الجزء الذي دفعه نقداً من هذه الفاتورة.`}
        </Notice>
      )}
      <Facts className="grid grid-cols-2">
        <Fact label="آخر 4 أرقام من رقم العملية">
          <span className="num">{`#${transfer.trx_last4}`}</span>
        </Fact>
        <Fact label="مبلغ التحويل المطلوب التحقق منه">
          <span className="num">{money.format(transfer.amount)}</span>
        </Fact>
        <Fact label="رقم الفاتورة">
          <span className="num">{transfer.invoice_number}</span>
        </Fact>
        <Fact label="البائع">
          <Name>{transfer.cashier_name ?? '—'}</Name>
        </Fact>
      </Facts>
      <TextAreaField
        label={said.note}
        placeholder={said.example}
        value={note}
        onChange={(event) => setNote(event.target.value)}
      />
    </FormDialog>
  )
}
