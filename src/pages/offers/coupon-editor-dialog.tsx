/*
 * Shows the dialog in which a coupon is added or changed. Field texts are normalised by small
 * helpers that the validator and the submit step share, so what is checked is what is stored.
 * Saving first asks whether the code is taken: if it is, the form refuses the code and stays open,
 * otherwise the coupon is written, the coupon queries are refreshed and the dialog closes.
 */
import { useState } from 'react'
import { newId } from '#src/core/new-id.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import type { CouponRecord } from '#src/domain/sales/coupons.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { type CouponFields, couponsAdminApi } from './coupons-admin.ts'

export interface CouponEditorDialogProps {
  existing?: CouponRecord | undefined
  onClose: () => void
}

const types = [
  { value: 'percentage', label: 'نسبة مئوية %' },
  { value: 'fixed', label: 'مبلغ ثابت' },
]

/**
 * Brings " welcome10 " to "WELCOME10". The field only looks upper-case through its class and may
 * hold small letters, so the code has to pass through here before it is checked or saved.
 */
const writtenCode = (code: string) => code.trim().toUpperCase()
/** An empty field is 0: no limit. */
const limit = (text: string) => (text.trim() === '' ? 0 : parseNumber(text))
/**
 * The reverse of limit: 0 or no value opens as an empty field.
 */
const limitText = (value: number | undefined) => (value ? String(value) : '')

export const CouponEditorDialog = openedAnew('existing', couponsAdminApi.get, CouponForm)

function CouponForm({ existing, onClose }: CouponEditorDialogProps) {
  const api = useApi()
  // A new coupon gets one id for as long as the form is mounted, so repeated attempts to save
  // carry the same one.
  const [id] = useState(() => existing?.id ?? newId())
  // Cuts the day out of the stored text, "2027-01-31T23:59:59" giving "2027-01-31". No Date is
  // involved, so the device's time zone cannot move it to a neighbouring day.
  const lastDay = existing?.expires_at?.slice(0, 10) ?? ''
  const form = useForm(
    {
      code: existing?.code ?? '',
      type: existing?.discount_type ?? 'percentage',
      value: existing ? String(existing.discount_value) : '',
      minimum: limitText(existing?.min_amount),
      uses: limitText(existing?.max_uses),
      lastDay,
      active: existing?.is_active ?? true,
    },
    ({ code, type, value, minimum, uses }) => ({
      code: codeRefusal(writtenCode(code)),
      value: valueRefusal(parseNumber(value), type),
      minimum: isBelowZero(limit(minimum)) && 'قيمة غير صحيحة',
      uses: isBelowZero(limit(uses)) && 'عدد غير صحيح',
    }),
  )
  const { values } = form
  const { beforeTax } = useTaxWords()
  const save = useAction({
    // The result says whether the coupon was written, and the success message and the closing both
    // depend on it. A taken code is therefore a normal result and not an error.
    async call(fields: CouponFields) {
      // The coupon's own id goes along so that it can be told apart from another coupon with the
      // same code.
      const isTaken = await couponsAdminApi.codeExists(api, fields.code, id)
      if (isTaken) form.refuse({ code: 'الرمز مستخدم في كوبون آخر' })
      else if (existing) await couponsAdminApi.save(api, existing, fields)
      else await couponsAdminApi.create(api, { id, ...fields })
      return !isTaken
    },
    // No message when the code was refused, since the form already shows the reason at the field.
    success: (isSaved) => (isSaved ? (existing ? 'تم تحديث الكوبون' : 'تم إضافة الكوبون') : null),
    refresh: [['coupons']],
    onDone: (isSaved) => isSaved && onClose(),
  })

  // Both kinds of discount edit the same value, so it survives a change of type and is judged by
  // the new one: 150 is accepted as an amount but refused as a percentage. If the last day is
  // untouched, the stored expiry is sent back exactly as it was, whatever time of day it holds.
  return (
    <FormDialog
      size="sm"
      title={existing ? 'تعديل الكوبون' : 'إضافة كوبون'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() =>
        save.run({
          code: writtenCode(values.code),
          discount_type: values.type,
          discount_value: parseNumber(values.value) ?? 0,
          min_amount: limit(values.minimum) ?? 0,
          max_uses: Math.round(limit(values.uses) ?? 0),
          expires_at: values.lastDay === lastDay ? (existing?.expires_at ?? null) : endOf(values.lastDay),
          is_active: values.active,
        })
      }
    >
      <TextField
        autoFocus
        ltr
        autoComplete="off"
        label="رمز الكوبون"
        placeholder="مثال: WELCOME10"
        inputClassName="uppercase placeholder:normal-case"
        {...form.field('code')}
      />
      <div className="field-row grid-cols-2 gap-4">
        <SelectField label="نوع الخصم" options={types} {...form.field('type')} />
        {values.type === 'percentage' ? (
          <QuantityField unit="%" label="نسبة الخصم %" {...form.field('value')} />
        ) : (
          <AmountField label="مبلغ الخصم" hint={beforeTax} {...form.field('value')} />
        )}
      </div>
      <AmountField label="الحد الأدنى للفاتورة (اختياري)" hint={beforeTax} {...form.field('minimum')} />
      <QuantityField inputMode="numeric" label="أقصى عدد استخدامات (فارغ = بلا حد)" {...form.field('uses')} />
      <DateField
        label="تاريخ الانتهاء (اختياري)"
        value={values.lastDay}
        onChange={(day) => form.set({ lastDay: day })}
      />
      <ToggleSwitch label="مفعّل" hint="الكوبون المعطّل يُرفض عند الدفع" {...form.toggle('active')} />
    </FormDialog>
  )
}

/**
 * Expects the code already trimmed, so a field of spaces counts as empty. "AB" is refused, "ABC"
 * passes, and null means there is no objection.
 */
function codeRefusal(code: string): string | null {
  if (code === '') return 'أدخل رمز الكوبون'
  return code.length < 3 ? 'الرمز 3 أحرف على الأقل' : null
}

/**
 * Null is text that could not be read as a number and is refused like 0. A percentage of exactly
 * 100 is allowed, and a fixed amount has no upper bound here.
 */
function valueRefusal(value: number | null, type: string): string | null {
  if (value === null || value <= 0) return 'أدخل قيمة خصم أكبر من صفر'
  return type === 'percentage' && value > 100 ? 'النسبة المئوية لا تتجاوز 100' : null
}

/**
 * Null counts as refused too. An empty field does not reach this as null, because limit has
 * already made it 0, so only unreadable text such as "abc" does.
 */
const isBelowZero = (value: number | null) => value === null || value < 0

/** The last moment of the day by the store's own clock, which has no zone. */
const endOf = (day: string): string | null => (day ? `${day}T23:59:59` : null)
