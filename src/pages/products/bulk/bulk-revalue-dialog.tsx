/*
 * Collects a percentage or an exchange-rate factor, a category and a rounding step, and sends them
 * to the server, which changes the prices in one call. The form's values feed both the request and
 * the preview, so the sample follows each keystroke before anything is written. Two sets of fields
 * take turns by mode and share the one `value` field. The preview reckons its prices in the
 * browser from a few products, while the count in the success message comes from the server.
 */
import { useQuery } from '@tanstack/react-query'
import { z } from 'zod'
import { useMoney } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { numberOrZero } from '#src/core/record-fields.ts'
import { rpcObject } from '#src/core/rpc.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { productsApi } from '#src/domain/catalogue/products.ts'
import { productQueries } from '#src/domain/catalogue/refresh-products.ts'
import { smartRoundPrice } from '#src/domain/catalogue/revaluation.ts'
import { FilterChip, ScrollRow } from '#src/ui/chips.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { type Form, FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  emptyRevalueForm,
  priceRoundingOptions,
  type RevalueForm,
  revalueArguments,
  revalueFactor,
  revalueProblem,
} from './revalue-form.ts'

/**
 * The answer is checked against this shape; numberOrZero keeps a count that can't be read from
 * failing an update that has already been made.
 */
const revaluePrices = rpcObject('bulk_revalue_product_prices', z.object({ updated_count: numberOrZero }))

/** Moves the prices of the whole catalogue, or of a category, when the exchange rate has moved. */
export function BulkRevalueDialog({ onClose }: { onClose: () => void }) {
  const api = useApi()
  const money = useMoney()
  const { data: categories = [] } = useActiveCategories()
  // The starting values are built by a function because they depend on the store's currency.
  const form = useForm<RevalueForm>(() => emptyRevalueForm(money.currency.code), revalueProblem)
  const { values, set } = form
  // Repeating this update would compound: +10% applied twice makes +21%. The key is therefore sent
  // along with the call, so that a repeat can be told from a second update.
  const save = useAction({
    call: (wanted: RevalueForm, idempotencyKey) =>
      revaluePrices(api, revalueArguments(wanted), { idempotencyKey }),
    success: ({ updated_count }) => `تم تحديث أسعار ${updated_count} صنف بنجاح وتوثيق العملية في سجل النشاط`,
    refresh: productQueries,
    onDone: onClose,
  })
  // Switching the mode also resets `value`, since the same text means different things: '10' is
  // ten percent in one mode and a tenfold price in the other. The two starting values, '10' and
  // '1.10', both stand for a rise of a tenth. Below, the preview gets the same values that
  // submitting sends.
  return (
    <FormDialog
      title="تحديث الأسعار الجماعي بسعر الصرف (ج.س)"
      form={form}
      busy={save.busy}
      onSubmit={() => save.run(values)}
      onClose={onClose}
      submitLabel="تطبيق التحديث على الأصناف"
    >
      <p className="text-secondary text-sm">
        عدّل أسعار البيع لكافة الأصناف أو لقسم محدد دفعةً واحدة عند تغيّر سعر الصرف، مع تقريب ذكي لفئات الجنيه
        السوداني وتوثيق كامل في سجل النشاط.
      </p>
      <SegmentedControl
        label="طريقة التعديل"
        value={values.mode}
        onChange={(mode) => set({ mode, value: mode === 'percent' ? '10' : '1.10' })}
        options={[
          { value: 'percent', label: 'نسبة مئوية (+/- %)' },
          { value: 'multiplier', label: 'حاسبة سعر الصرف القديم / الجديد' },
        ]}
      />
      {values.mode === 'percent' ? <PercentFields form={form} /> : <RateFields form={form} />}
      <SelectField
        label="نطاق القسم"
        names
        placeholder="كل الأقسام والأصناف"
        {...form.field('categoryId')}
        options={categories.map(({ id, name }) => ({ value: id, label: name }))}
      />
      <SelectField
        label="التقريب الذكي للفئات النقدية"
        {...form.field('step')}
        options={priceRoundingOptions}
      />
      <CheckRow
        label="تحديث سعر التكلفة بنفس النسبة أيضاً"
        checked={values.includeCost}
        onChange={(includeCost) => set({ includeCost })}
      />
      <TextField
        label="سبب التحديث في سجل التدقيق (اختياري)"
        placeholder="مثال: تحديث سعر صرف الدولار اليوم"
        {...form.field('reason')}
      />
      <Preview form={values} />
    </FormDialog>
  )
}

/**
 * Written with the sign for display; the plus is taken off before the value goes into the form.
 */
const quickPercentages = ['+5', '+10', '+15', '+20', '+25', '-5', '-10']

/**
 * The field and the chips write the same `value`, so pressing a chip fills the field and typing a
 * listed figure lights its chip.
 */
function PercentFields({ form }: { form: Form<RevalueForm> }) {
  return (
    <div className="flex flex-col gap-2">
      <QuantityField
        label="نسبة التعديل (%) — موجب للزيادة أو سالب للتخفيض"
        unit="%"
        {...form.field('value')}
      />
      <ScrollRow>
        {quickPercentages.map((percentage) => {
          // '+5' becomes '5' and '-5' stays as it is. Chips are matched as text, so typing 5
          // lights the first one and typing 5.0 does not.
          const value = percentage.replace('+', '')
          return (
            <FilterChip
              key={percentage}
              label={<span className="num">{percentage}%</span>}
              active={form.values.value === value}
              onClick={() => form.set({ value })}
            />
          )
        })}
      </ScrollRow>
    </div>
  )
}

/**
 * Offers two ways to one factor: the old and new rates, or the factor itself. Whichever was filled
 * in last has to win, so the two are kept from being in force together.
 */
function RateFields({ form }: { form: Form<RevalueForm> }) {
  const { oldRate, newRate, value } = form.values
  const factor = revalueFactor(form.values)
  // The reckoned factor is shown once both rates are filled in and give a usable result; until
  // then the field shows what was typed.
  const isReckoned = oldRate.trim() !== '' && newRate.trim() !== '' && factor !== null
  // A reckoned factor of 1.1 is shown as 1.1000, while the form keeps the rates themselves. Typing
  // a factor clears both rates; if they stayed, the reckoned figure would at once replace the
  // typed text.
  return (
    <div className="grid items-end gap-3 sm:grid-cols-3">
      <QuantityField label="سعر الصرف السابق" placeholder="مثال: 2500" {...form.field('oldRate')} />
      <QuantityField label="سعر الصرف الجديد" placeholder="مثال: 2750" {...form.field('newRate')} />
      <QuantityField
        label="أو المعامل المباشر (×)"
        value={isReckoned ? factor.toFixed(4) : value}
        onChange={({ target }) => form.set({ value: target.value, oldRate: '', newRate: '' })}
      />
    </div>
  )
}

/** What the new prices would be, on a few products of the chosen category. */
function Preview({ form }: { form: RevalueForm }) {
  const api = useApi()
  const money = useMoney()
  const { categoryId } = form
  // The key holds the category and not the figures, so changing the percentage or the step
  // reprices the products already loaded, and only another category asks for new ones.
  const { data: examples = [] } = useQuery({
    queryKey: queryKeys.list('products', { pricedIn: categoryId }),
    queryFn: () => productsApi.priced(api, categoryId, 4),
  })
  const factor = revalueFactor(form)
  // Shows nothing while the figures give no factor or no products have come. It stands after the
  // hooks, which React needs to run in the same order on each render.
  if (factor === null || examples.length === 0) return null
  // The step is kept as text by its select, so it is turned into a number here; the currency's
  // decimals go along because rounding depends on them.
  return (
    <section className="rounded-lg bg-surface-variant px-3.5 py-2.5">
      <h3 className="mb-1 font-bold text-secondary text-xs">معاينة فورية على عيّنة من أصنافك:</h3>
      {examples.map(({ id, name, sell_price }) => (
        <p key={id} className="flex items-baseline justify-between gap-4 py-0.5 text-sm">
          <Name className="min-w-0">{name}</Name>
          <span className="num shrink-0">
            <s className="num text-hint">{money.format(sell_price)}</s>
            {' → '}
            <b className="num">
              {money.format(smartRoundPrice(sell_price, factor, Number(form.step), money.decimals))}
            </b>
          </span>
        </p>
      ))}
    </section>
  )
}
