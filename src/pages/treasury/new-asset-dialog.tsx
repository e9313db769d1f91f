/*
 * Registers a fixed asset, either as a new purchase that is booked now or as one the store already
 * had. The tick box isPurchase divides the two: a purchase needs a payment method and an open
 * booking date, an older asset takes the depreciation already used up instead. That earlier
 * depreciation is proposed from the opening entry's day and follows the other fields until the
 * user types over it. The form keeps text, which is checked by faults and turned into numbers on
 * submit.
 */
import { useQuery } from '@tanstack/react-query'
import { useMoney } from '#src/core/app-store.ts'
import { formatDate, todayIso } from '#src/core/dates.ts'
import type { MoneyFormatter } from '#src/core/money.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { useApi } from '#src/core/runtime.tsx'
import {
  depreciatedBy,
  type FixedAssetInput,
  fixedAssetQueries,
  fixedAssetsService,
  type PaidBy,
} from '#src/domain/accounting/fixed-assets.ts'
import { openingBalancesService } from '#src/domain/accounting/opening-balances.ts'
import { bookingDateFault, useIsDateLocked } from '#src/domain/accounting/use-journal.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { OpenDrawerNotice } from './open-drawer-notice.tsx'

/**
 * Figures are kept as typed text, so a half-written number can stand in its field. The date is
 * left empty here and set to today when the dialog opens, which keeps it right if the page stays
 * loaded past midnight.
 */
const blank = {
  code: '',
  name: '',
  category: '',
  cost: '',
  salvage: '0',
  life: '60',
  date: '',
  isPurchase: false,
  /** Null as long as nobody has changed what is proposed. */
  before: null as string | null,
  method: 'cash',
  notes: '',
}

export function NewAssetDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  // Undefined until the answer arrives. The proposal is worked out anew on each render, so it
  // appears by itself once the day is known.
  const openingDay = useQuery({
    queryKey: queryKeys.list('journal_entries', 'opening_day'),
    queryFn: () => openingBalancesService.openingDay(api),
  }).data
  // Only null falls back to the proposal. A field the user has emptied holds an empty string,
  // which counts as an answer and is not filled in again.
  const beforeOf = (asset: typeof blank) => asset.before ?? proposedBefore(asset, openingDay, money)
  // The check gets the shown value of before, proposed or typed, so a proposal that is too high is
  // reported as well. It reads isLocked, a const declared further down because it depends on the
  // form's values; the callback must therefore not run before that line has been reached.
  const form = useForm({ ...blank, date: todayIso() }, (asset) =>
    faults({ ...asset, before: beforeOf(asset) }, isLocked),
  )
  const { values } = form
  const before = beforeOf(values)
  // An asset that is not booked as a purchase asks with an empty date, since its own date needs no
  // open period.
  const isLocked = useIsDateLocked(values.isPurchase ? values.date : '')
  // The dialog closes through onDone, so after a failure it stays open with what was typed.
  const create = useAction({
    // For a purchase the earlier depreciation is sent as 0, even if something was typed before the
    // box was ticked. The payment method is sent in both cases, with postPurchaseEntry telling
    // whether there is a purchase to book.
    call: (asset: FixedAssetInput, key) => fixedAssetsService.create(api, asset, key),
    success: ({ code }) => `تم تسجيل الأصل ${code}`,
    failure: 'تعذّر تسجيل الأصل',
    refresh: fixedAssetQueries,
    onDone: onClose,
  })
  return (
    <FormDialog
      title="أصل ثابت جديد"
      form={form}
      busy={create.busy}
      onSubmit={() =>
        create.run({
          code: values.code,
          name: values.name,
          cost: parseNumber(values.cost) ?? 0,
          lifeMonths: parseNumber(values.life) ?? 0,
          category: values.category,
          salvageValue: parseNumber(values.salvage) ?? 0,
          purchaseDate: values.date,
          notes: values.notes,
          depreciatedBefore: values.isPurchase ? 0 : (parseNumber(before) ?? 0),
          postPurchaseEntry: values.isPurchase,
          purchaseMethod: values.method as PaidBy,
        })
      }
      onClose={onClose}
    >
      <div className="grid gap-4 *:min-w-0 sm:grid-cols-2">
        <TextField ltr autoFocus data-takes-scans label="الكود *" {...form.field('code')} />
        <TextField label="اسم الأصل *" {...form.field('name')} />
        <TextField label="الفئة (اختياري)" {...form.field('category')} />
        <AmountField label="التكلفة *" {...form.field('cost')} />
        <AmountField label="القيمة التخريدية" {...form.field('salvage')} />
        <QuantityField inputMode="numeric" label="العمر الإنتاجي (بالأشهر) *" {...form.field('life')} />
        <DateField
          label="تاريخ الشراء"
          max={todayIso()}
          value={values.date}
          onChange={(date) => form.set({ date })}
          error={form.errors.date}
        />
        <div className="self-end">
          <CheckRow
            label="ترحيل قيد شراء الأصل (شراء جديد)"
            checked={values.isPurchase}
            onChange={(isPurchase) => form.set({ isPurchase, date: values.date })}
          />
        </div>
      </div>
      {!values.isPurchase && (
        <AmountField
          label="الإهلاك السابق"
          hint={openingDay ? `حتى القيد الافتتاحي في ${formatDate(openingDay)}` : 'ما أُهلك قبل بدء دفاترك'}
          value={before}
          onChange={(event) => form.set({ before: event.target.value })}
          error={form.errors.before || undefined}
        />
      )}
      {values.isPurchase && (
        <SelectField
          label="طريقة الدفع"
          options={[
            { value: 'cash', label: 'نقداً (الصندوق)' },
            { value: 'bank', label: 'بنك / شبكة' },
          ]}
          {...form.field('method')}
        />
      )}
      {values.isPurchase && values.method === 'cash' && <OpenDrawerNotice />}
      <TextAreaField label="ملاحظات" rows={2} {...form.field('notes')} />
    </FormDialog>
  )
}

/** The months from the purchase up to the opening entry, which holds what they have used up. */
function proposedBefore(
  { cost, salvage, life, date }: typeof blank,
  openingDay: string | null | undefined,
  money: MoneyFormatter,
): string {
  // Without an opening day or a purchase date there is no span to measure, so nothing is proposed.
  if (!openingDay || !date) return ''
  const lost = depreciatedBy(openingDay, {
    cost: parseNumber(cost) ?? 0,
    salvage_value: parseNumber(salvage) ?? 0,
    life_months: parseNumber(life) ?? 0,
    purchase_date: date,
  })
  // Written with the currency's number of decimals, as in a typed amount: with two decimals, 150
  // becomes "150.00". Zero or less gives an empty field and not "0.00".
  return lost > 0 ? money.round(lost).toFixed(money.decimals) : ''
}

/**
 * Gives a message for a field that fails and false for one that passes. Salvage must stay below
 * cost: with a cost of 1000, 999 passes and 1000 does not. Earlier depreciation may reach cost
 * less salvage, so with 1000 and 100 it may be 900 but not 901, and it is checked only when the
 * asset is not a purchase. Life must be a whole number above zero; 60.5 months is refused.
 */
function faults(
  { code, name, cost: typed, salvage, life: months, date, isPurchase, before }: typeof blank,
  isLocked: boolean,
) {
  const cost = parseNumber(typed)
  // An unreadable salvage value counts as 0, both here and on submit.
  const rest = parseNumber(salvage) ?? 0
  const life = parseNumber(months)
  return {
    code: !code.trim() && 'مطلوب',
    name: !name.trim() && 'مطلوب',
    cost: !(cost && cost > 0) && 'مبلغ غير صحيح',
    salvage: (rest < 0 && 'قيمة غير صحيحة') || (cost !== null && rest >= cost && 'يجب أن تقل عن التكلفة'),
    before:
      !isPurchase &&
      (parseNumber(before ?? '') ?? 0) > (cost ?? 0) - rest &&
      'أكبر من التكلفة بعد القيمة التخريدية',
    life: !(life && life > 0 && Number.isInteger(life)) && 'قيمة غير صحيحة',
    // Only what is booked needs an open day; an old asset may have been bought in any year.
    date: (isPurchase || date > todayIso()) && bookingDateFault(date, isPurchase && isLocked),
  }
}
