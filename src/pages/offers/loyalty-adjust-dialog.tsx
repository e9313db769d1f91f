/*
 * Asks for a number of points, a direction and a reason, then adds the points to a customer's
 * balance or takes them off. The number is typed without a sign; the chosen direction supplies it
 * on submit. The form checks the input first, and useAction then sends it, refreshes the ledger
 * and customer queries, and closes the dialog.
 */
import { withEnglish } from '#src/core/language/language.ts'
import { formatQtyCompact, parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { loyaltyApi } from './loyalty-ledger.ts'

export interface LoyaltyAdjustDialogProps {
  customer: CustomerRecord
  onClose: () => void
}

type AdjustForm = { way: 'add' | 'take'; points: string; note: string }

export function LoyaltyAdjustDialog({ customer, onClose }: LoyaltyAdjustDialogProps) {
  const api = useApi()
  const balance = customer.loyalty_points
  // Each field yields a message, or false when there is nothing to object to.
  const form = useForm<AdjustForm>({ way: 'add', points: '', note: '' }, ({ way, points, note }) => {
    // Input that parses to nothing counts as zero and so gets the same message as zero. With a
    // balance of 20.5, taking 20.5 passes and 20.6 does not; adding has no upper bound here.
    const count = parseNumber(points) ?? 0
    return {
      points:
        count <= 0
          ? 'أدخل عدد نقاط أكبر من صفر'
          : way === 'take' && count > balance && `الخصم يتجاوز الرصيد (${formatQtyCompact(balance)})`,
      note: !note.trim() && 'اكتب سبب التعديل للتدقيق',
    }
  })
  const adjust = useAction({
    // The key from useAction travels on as the idempotency key, so a repeat under the same key is
    // not counted twice.
    call: (change: { customerId: string; points: number; note: string }, key) =>
      loyaltyApi.adjust(api, change, key),
    success: (left) => `تم التعديل — الرصيد الجديد ${formatQtyCompact(left)} نقطة`,
    refresh: [['loyalty_point_entries'], ['customers']],
    onDone: onClose,
  })
  return (
    <FormDialog
      size="sm"
      title="تعديل يدوي للنقاط"
      form={form}
      busy={adjust.busy}
      onClose={onClose}
      onSubmit={() => {
        // Parses the text again, since the form keeps points as typed. Taking 10 is sent as -10,
        // and the reason goes without its outer spaces.
        const { way, points, note } = form.values
        const count = parseNumber(points) ?? 0
        return adjust.run({
          customerId: customer.id,
          points: way === 'take' ? -count : count,
          note: note.trim(),
        })
      }}
    >
      <p className="flex min-w-0 gap-1.5 text-sm">
        <Name className="font-bold">{customer.name}</Name>
        <span className="shrink-0">— الرصيد الحالي {formatQtyCompact(balance)} نقطة</span>
      </p>
      <SegmentedControl
        label="نوع التعديل"
        className="w-full"
        value={form.values.way}
        onChange={(way) => form.set({ way })}
        options={[
          { value: 'add', label: 'إضافة' },
          { value: 'take', label: withEnglish('خصم', 'Deduct') },
        ]}
      />
      <QuantityField autoFocus label="عدد النقاط" {...form.field('points')} />
      <TextAreaField rows={2} label="سبب التعديل" {...form.field('note')} />
    </FormDialog>
  )
}
