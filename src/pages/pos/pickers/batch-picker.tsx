import { useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { formatDate } from '#src/core/dates.ts'
import { formatQty } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { BatchPick } from '#src/domain/cart/line.ts'
import { batchAvailabilityApi } from '#src/domain/catalogue/availability.ts'
import { batchAvailability, daysToExpiry, expiryText, isBatchExpired } from '#src/domain/catalogue/expiry.ts'
import type { ProductBatch } from '#src/domain/catalogue/stock-records.ts'
import { Button } from '#src/ui/button.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { FigureInput } from '#src/ui/figure-field.tsx'
import { Modal } from '#src/ui/modal.tsx'
import { Name } from '#src/ui/name.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { EmptyState, LoadingBlock } from '#src/ui/states.tsx'
import { TillButton } from '#src/ui/till-button.tsx'
import {
  covers,
  planBatchPicks,
  proposedQuantities,
  type TypedQuantities,
  typedQuantity,
  typedTotal,
} from './batch-plan.ts'

export interface BatchPickerDialogProps {
  open: boolean
  onClose: () => void
  productId: string
  productName: string
  /** What the batches must cover. */
  qty: number
  onPicked: (picks: BatchPick[]) => void
}

/** Says from which batches a line is sold. */
export const BatchPickerDialog = ({ open, ...rest }: BatchPickerDialogProps) =>
  open ? <BatchPicker {...rest} /> : null

function BatchPicker(props: Omit<BatchPickerDialogProps, 'open'>) {
  const { onClose, productId, productName, qty, onPicked } = props
  const api = useApi()
  const {
    data: batches = [],
    error,
    isLoading,
  } = useQuery({
    queryKey: queryKeys.list('product_batches', { productId, available: true }),
    queryFn: () => batchAvailabilityApi.forProduct(api, productId),
    networkMode: 'always',
  })
  // Figures typed for batches that have changed since say nothing about these.
  const [edit, setEdit] = useState<{ batches: unknown; typed: TypedQuantities } | null>(null)
  const typed = edit?.batches === batches ? edit.typed : proposedQuantities(batches, qty)
  const [refusal, setRefusal] = useState('')

  function change(next: TypedQuantities | null): void {
    setEdit(next && { batches, typed: next })
    setRefusal('')
  }

  function confirm(): void {
    const plan = planBatchPicks(batches, typed, qty)
    if (plan.refusal === null) {
      onPicked(plan.picks)
      onClose()
    } else {
      setRefusal(plan.refusal)
    }
  }

  const total = typedTotal(typed, batches)
  const takesExpired = batches.some((batch) => isBatchExpired(batch) && typedQuantity(typed, batch) > 0)
  return (
    <Modal
      open
      onClose={onClose}
      title={`اختيار دفعات — ${productName}`}
      footer={
        <>
          <TillButton onClick={onClose}>إلغاء</TillButton>
          <TillButton variant="primary" disabled={batches.length === 0} onClick={confirm}>
            تأكيد
          </TillButton>
        </>
      }
    >
      {isLoading && <LoadingBlock />}
      {error && <Notice kind="danger">تعذّر تحميل الدفعات</Notice>}
      {!isLoading && !error && batches.length === 0 && (
        <EmptyState
          icon="layers"
          title="لا توجد دفعات متاحة لهذا الصنف"
          hint="استلم دفعة من شاشة الدفعات أولاً"
        />
      )}
      {batches.length > 0 && (
        <>
          <div className="mb-2 flex items-center justify-between gap-2">
            <Availability batches={batches} qty={qty} />
            <Button size="sm" onClick={() => change(null)}>
              توزيع تلقائي
            </Button>
          </div>
          {batches.map((batch) => (
            <BatchRow
              key={batch.id}
              batch={batch}
              value={typed[batch.id] ?? ''}
              onChange={(text) => change({ ...typed, [batch.id]: text })}
            />
          ))}
          <p className={classNames('mt-3 font-bold', !covers(total, qty) && 'text-danger')}>
            {`المجموع المختار: ${formatQty(total)}`}
          </p>
          {takesExpired && (
            <Notice kind="warning" className="mt-2">
              اختُيرت كمية من دفعة منتهية الصلاحية — سيُسجَّل ذلك على الفاتورة بقرارك.
            </Notice>
          )}
          {refusal && (
            <Notice kind="danger" className="mt-2">
              {refusal}
            </Notice>
          )}
        </>
      )}
    </Modal>
  )
}

function Availability({ batches, qty }: { batches: readonly ProductBatch[]; qty: number }) {
  const { valid, expired } = batchAvailability(batches)
  return (
    <p className="text-sm">
      <span>{`المطلوب: ${formatQty(qty)} · المتاح: ${formatQty(valid)}`}</span>
      {expired > 0 && (
        <>
          {' · '}
          <span className="font-bold text-danger">{`منتهية: ${formatQty(expired)}`}</span>
        </>
      )}
    </p>
  )
}

interface BatchRowProps {
  batch: ProductBatch
  value: string
  onChange: (text: string) => void
}

function BatchRow({ batch, value, onChange }: BatchRowProps) {
  const isExpired = isBatchExpired(batch)
  return (
    <div
      className={classNames(
        'flex items-center gap-3 border-border border-t px-1 py-2',
        isExpired && 'bg-danger-light/60',
      )}
    >
      <span className="flex min-w-0 flex-1 flex-col items-start">
        <Name className="font-bold">{batch.batch_number || '—'}</Name>
        <span className="text-sm">
          <span title={formatDate(batch.expiry_date)} className={urgency(batch)}>
            {expiryText(batch)}
          </span>
          <span className="text-secondary">{` · المتاح ${formatQty(batch.qty)}`}</span>
        </span>
      </span>
      <FigureInput
        aria-label={isExpired ? `الكمية من دفعة منتهية ${batch.batch_number}` : 'الكمية'}
        placeholder="الكمية"
        value={value}
        onChange={(event) => onChange(event.target.value)}
        className="min-h-12 w-28 shrink-0 text-center font-bold text-lg"
      />
    </div>
  )
}

function urgency(batch: ProductBatch): string {
  const days = daysToExpiry(batch)
  if (days === null) return 'text-secondary'
  if (days <= 30) return 'font-bold text-danger'
  return days <= 90 ? 'font-bold text-warning-ink' : ''
}
