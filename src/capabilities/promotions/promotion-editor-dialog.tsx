/*
 * Draws the dialog in which a promotion is added or edited. One form, opened by openPromotionForm
 * and checked by promotionFaults, holds the fields of all types side by side, and the chosen kind
 * decides which of them are shown. The smaller components are handed that same form: they read its
 * values, write back through it and keep no copy of their own. Lists in it are never changed in
 * place, but set again as new arrays. On submit promotionOf turns the typed text into a record,
 * which the service saves over the existing promotion or creates as a new one.
 */
import { useState } from 'react'
import { newId } from '#src/core/new-id.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useActiveCategories } from '#src/domain/catalogue/categories.ts'
import { ProductPickerField } from '#src/domain/catalogue/product-picker-field.tsx'
import { productsApi } from '#src/domain/catalogue/products.ts'
import type { ProductRecord } from '#src/domain/catalogue/records.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { variantBaseName } from '#src/domain/catalogue/variants.ts'
import { type Promotion, promotionTypes } from '#src/domain/promotions/promotion.ts'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterChip } from '#src/ui/chips.tsx'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { type Form, FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Name } from '#src/ui/name.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  type BreakLine,
  hasValue,
  isScoped,
  newBreak,
  openPromotionForm,
  type ProductChip,
  type PromotionForm,
  promotionFaults,
  promotionOf,
} from './promotion-form.ts'
import { promotionCustomerTypeOptions, promotionTypeLabels } from './promotion-words.ts'
import { type PromotionFields, promotionsService } from './promotions-service.ts'
import { useProductNames } from './use-product-names.ts'
import { promotionQueries } from './use-promotions.ts'

/**
 * With `existing` the dialog edits that promotion, without it a new one is added. onClose is
 * called after a successful save too, as the save's onDone.
 */
export interface PromotionEditorDialogProps {
  existing?: Promotion | undefined
  onClose: () => void
}

/**
 * PromotionFormDialog is used here above its own declaration. That works because function
 * declarations are hoisted; as a const arrow function it would throw while the module loads.
 */
export const PromotionEditorDialog = openedAnew('existing', promotionsService.get, PromotionFormDialog)

function PromotionFormDialog({ existing, onClose }: PromotionEditorDialogProps) {
  const api = useApi()
  // Drawn once per mount and not once per save, so a create that is run again after a failure
  // sends the same id instead of a second one. Editing doesn't use it, as the save call passes
  // `existing` itself.
  const [id] = useState(() => existing?.id ?? newId())
  const form = useForm(() => openPromotionForm(existing), promotionFaults)
  const { values } = form
  const { kind } = values
  const { beforeTax } = useTaxWords()
  const save = useAction({
    // Which call is made depends on `existing` alone. An update hands over the promotion as it was
    // opened next to the new fields; a create has only the id and the fields.
    call: (fields: PromotionFields) =>
      existing
        ? promotionsService.save(api, existing, fields)
        : promotionsService.create(api, { id, ...fields }),
    success: existing ? 'تم تحديث العرض' : 'تم إضافة العرض',
    refresh: promotionQueries,
    onDone: onClose,
  })
  // One element for two places: beside the value for a percentage or fixed amount, below the
  // type's own fields for the others. Only one of the two branches is drawn, so the field appears
  // once.
  const minimum = <AmountField label="أدنى مبلغ للفاتورة" hint={beforeTax} {...form.field('min')} />

  // `existing` goes into promotionOf as well, because the form shows a single customer type while
  // a stored promotion may name several; without it the others would be lost on save.
  return (
    <FormDialog
      title={existing ? 'تعديل العرض' : 'إضافة عرض ترويجي'}
      form={form}
      busy={save.busy}
      onClose={onClose}
      onSubmit={() => save.run(promotionOf(values, existing))}
    >
      <TextField autoFocus label="اسم العرض" {...form.field('name')} />
      <fieldset>
        <legend className="field-label mb-1.5">نوع العرض</legend>
        <div className="flex flex-wrap gap-2">
          {promotionTypes.map((type) => (
            <FilterChip
              key={type}
              label={promotionTypeLabels[type]}
              active={type === kind}
              onClick={() => form.set({ kind: type })}
            />
          ))}
        </div>
      </fieldset>
      {hasValue(kind) ? (
        <div className="field-row grid-cols-2 gap-4">
          {kind === 'percentage' ? (
            <QuantityField unit="%" label="نسبة الخصم %" {...form.field('value')} />
          ) : (
            <AmountField label="مبلغ الخصم" hint={beforeTax} {...form.field('value')} />
          )}
          {minimum}
        </div>
      ) : (
        <>
          <TypeFields form={form} />
          {minimum}
        </>
      )}
      {isScoped(kind) && <ScopeFields form={form} />}
      <SelectField label="يخصّ عملاء" options={promotionCustomerTypeOptions} {...form.field('customerType')} />
      <div className="grid grid-cols-2 gap-4">
        <DateField label="من" value={values.start} onChange={(start) => form.set({ start })} />
        <DateField
          label="إلى"
          value={values.end}
          error={form.errors.end || undefined}
          onChange={(end) => form.set({ end })}
        />
      </div>
      <ToggleSwitch label="مفعّل" {...form.toggle('active')} />
    </FormDialog>
  )
}

/**
 * The parts take the whole form and not single values, since a change to a list or a scope has to
 * go back into the same state that is checked and saved.
 */
type Part = { form: Form<PromotionForm> }

const Hint = ({ children }: { children: string }) => <p className="text-secondary text-xs">{children}</p>

/**
 * Drawn only for kinds without a value of their own, so percentage and fixed don't get here.
 * bundlePrice is one field shared by mix_match and bundle_price: a price typed for one is still
 * there when the type is switched to the other.
 */
function TypeFields({ form }: Part) {
  const { beforeTax } = useTaxWords()
  switch (form.values.kind) {
    // inputMode only suggests a keyboard to the browser. That both quantities are whole and at
    // least 1 is ensured by promotionFaults, which refuses 0 and 1.5.
    case 'bogo':
      return (
        <div className="flex flex-col gap-1.5">
          <div className="grid grid-cols-2 gap-4">
            <QuantityField inputMode="numeric" label="اشترِ (كمية)" {...form.field('buyQty')} />
            <QuantityField inputMode="numeric" label="واحصل مجاناً (كمية)" {...form.field('getQty')} />
          </div>
          <Hint>الأرخص في النطاق مجاناً — «اشترِ 2 واحصل على 1»: كل 3 قطع تُخصم قيمة الأرخص</Hint>
        </div>
      )
    // Here the quantity must be whole and at least 2, and the price above 0.
    case 'mix_match':
      return (
        <div className="flex flex-col gap-1.5">
          <div className="field-row grid-cols-2 gap-4">
            <QuantityField inputMode="numeric" label="عدد القطع (أي N)" {...form.field('bundleQty')} />
            <AmountField label="سعر المجموعة" hint={beforeTax} {...form.field('bundlePrice')} />
          </div>
          <Hint>أي N قطع من النطاق بسعر واحد (الأغلى أولاً)، والفرق يُخصم من بنودها</Hint>
        </div>
      )
    case 'bundle_price':
      return <BundleFields form={form} />
    case 'qty_break':
      return <BreakFields form={form} />
    default:
      return null
  }
}

/**
 * The base name is filled only for a product with a colour or a size. An empty base is what later
 * keeps ScopeProducts from offering to add the family.
 */
const chipOf = (product: ProductRecord): ProductChip => ({
  id: product.id,
  name: product.name,
  base: product.color || product.size ? variantBaseName(product) : '',
})

/**
 * Fills bundleProducts, which is kept apart from the scopeProducts of the other types although
 * both are saved as product_ids. onPick appends without looking for duplicates, so it relies on
 * excludeIds to keep a chosen product from being picked again; Chips uses the ids as keys and
 * removes by id.
 */
function BundleFields({ form }: Part) {
  const { bundleProducts: chosen } = form.values
  const { beforeTax } = useTaxWords()
  return (
    <>
      <AmountField label="سعر الحزمة" hint={beforeTax} {...form.field('bundlePrice')} />
      <div className="flex flex-col gap-1.5">
        <ProductPickerField
          label="أصناف الحزمة (واحد من كل)"
          placeholder="بحث بالاسم أو الباركود"
          excludeIds={chosen.map(({ id }) => id)}
          onPick={(product) => form.set({ bundleProducts: [...chosen, chipOf(product)] })}
        />
        <Chips chips={chosen} unnamed="صنف" onChange={(bundleProducts) => form.set({ bundleProducts })} />
        <Hint>كل الأصناف المذكورة معاً في السلة ⇒ سعر الحزمة؛ عدد الحزم = أقل كمية بينها</Hint>
      </div>
    </>
  )
}

/**
 * The values are those of BreakLine's mode. The select's handler takes anything but 'pct' as
 * 'price', so a third mode would need a change there too.
 */
const modes = [
  { value: 'price', label: 'سعر الوحدة' },
  { value: 'pct', label: 'نسبة %' },
]

/**
 * Lines stay in the order in which they were added, and half-filled ones are kept while typing.
 * Sorting by quantity and dropping empty lines happen only when the record is built.
 */
function BreakFields({ form }: Part) {
  const { breaks } = form.values
  const { beforeTax } = useTaxWords()
  // Finds the line by its key, so it doesn't depend on positions, and the patch wins over the old
  // fields. The typed value outlives a change of mode: 10 pieces at a unit price of 8, patched
  // with mode 'pct', reads as 8 % from 10 pieces.
  const change = (key: string, patch: Partial<BreakLine>) =>
    form.set({ breaks: breaks.map((line) => (line.key === key ? { ...line, ...patch } : line)) })
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center justify-between gap-3">
        <span className="field-label">الشرائح (من الكمية فأكثر)</span>
        <Button size="sm" icon="plus" onClick={() => form.set({ breaks: [...breaks, newBreak()] })}>
          إضافة شريحة
        </Button>
      </div>
      {breaks.length === 0 && <Hint>لا شرائح — أضف «من 10 قطع: سعر الوحدة 8» أو «من 10 قطع: خصم 5%».</Hint>}
      {breaks.map(({ key, qty, mode, value }) => (
        <div key={key} className="grid grid-cols-2 items-end gap-2 sm:grid-cols-[1fr_1fr_1fr_auto]">
          <QuantityField
            label="الكمية من"
            value={qty}
            onChange={(event) => change(key, { qty: event.target.value })}
          />
          <SelectField
            label="النوع"
            options={modes}
            value={mode}
            onChange={(event) => change(key, { mode: event.target.value === 'pct' ? 'pct' : 'price' })}
          />
          {mode === 'price' ? (
            <AmountField
              label={beforeTax ? 'السعر قبل الضريبة' : 'السعر'}
              value={value}
              onChange={(event) => change(key, { value: event.target.value })}
            />
          ) : (
            <QuantityField
              unit="%"
              label="النسبة %"
              value={value}
              onChange={(event) => change(key, { value: event.target.value })}
            />
          )}
          <IconButton
            icon="trash"
            tone="danger"
            title="حذف الشريحة"
            className="mb-1 justify-self-end"
            onClick={() => form.set({ breaks: breaks.filter((line) => line.key !== key) })}
          />
        </div>
      ))}
    </div>
  )
}

/**
 * The values are those stored in apply_to.
 */
const scopes = [
  { value: 'all', label: 'كل الأصناف' },
  { value: 'category', label: 'قسم معيّن' },
  { value: 'product', label: 'صنف أو أصناف معيّنة (يشمل الأحجام)' },
]

/**
 * Not drawn for bundle_price, whose own products say what it applies to. Changing the scope leaves
 * an earlier category or product choice in the form; promotionOf saves only the one that belongs
 * to the scope.
 */
function ScopeFields({ form }: Part) {
  const { applyTo } = form.values
  // The empty list stands in until the query has data, so the options can be mapped from the first
  // render on.
  const categories = useActiveCategories().data ?? []
  return (
    <>
      <SelectField label="يُطبَّق على" options={scopes} {...form.field('applyTo')} />
      {applyTo === 'category' && (
        <SelectField
          names
          label="القسم"
          placeholder="اختر القسم"
          options={categories.map(({ id, name }) => ({ value: id, label: name }))}
          {...form.field('categoryId')}
        />
      )}
      {applyTo === 'product' && <ScopeProducts form={form} />}
    </>
  )
}

/**
 * One product is enough here, unlike in a bundle. The family button is a shortcut that adds the
 * other variants of a picked product in one go.
 */
function ScopeProducts({ form }: Part) {
  const api = useApi()
  const { scopeProducts: chosen } = form.values
  // Taken from the first chip that has a base, so with products of two families only the first is
  // offered. Chips opened from a stored promotion have an empty base, so the button shows up only
  // after a variant is picked anew.
  const base = chosen.find((chip) => chip.base)?.base
  const addFamily = useAction({
    call: (name: string) => productsApi.variantFamily(api, name),
    // Products that are already chosen are filtered out, which keeps ids unique: with a chosen and
    // a family of a, b and c, only b and c are added. The message is for an empty family; if all
    // its members are chosen already, nothing changes and nothing is said.
    onDone(family) {
      if (family.length === 0) toast.info('لا توجد تنويعات أخرى لهذا الصنف')
      const others = family.filter(({ id }) => !chosen.some((chip) => chip.id === id)).map(chipOf)
      if (others.length > 0) form.set({ scopeProducts: [...chosen, ...others] })
    },
  })
  return (
    <div className="flex flex-col gap-1.5">
      <ProductPickerField
        label="اختر الصنف (أو أضف عدة أحجام/أصناف)"
        placeholder="بحث بالاسم أو الباركود"
        excludeIds={chosen.map(({ id }) => id)}
        onPick={(product) => form.set({ scopeProducts: [...chosen, chipOf(product)] })}
      />
      <Chips chips={chosen} unnamed="صنف مختار" onChange={(scopeProducts) => form.set({ scopeProducts })} />
      {base && (
        <Button
          size="sm"
          icon="plus"
          className="self-start"
          loading={addFamily.busy}
          onClick={() => void addFamily.run(base)}
        >
          {`إضافة كل أحجام «${base}»`}
        </Button>
      )}
    </div>
  )
}

type ChipsProps = {
  chips: readonly ProductChip[]
  /** Stands in for a name that nobody has found yet. */
  unnamed: string
  /**
   * Gets the whole list that remains after a removal, ready to be set in the form.
   */
  onChange: (chips: ProductChip[]) => void
}

/**
 * Shows the chosen products with a button to remove each. Names are looked up only for chips
 * without one, which are those of a stored promotion. The hook has to stay above the return for an
 * empty list, as React needs the same hooks in each render.
 */
function Chips({ chips, unnamed, onChange }: ChipsProps) {
  const names = useProductNames(chips.flatMap(({ id, name }) => (name ? [] : id)))
  if (chips.length === 0) return null
  return (
    <ul className="flex flex-wrap gap-2">
      {chips.map(({ id, name: picked }) => {
        // `||` and not `??`, because a missing name is an empty string here and must fall through
        // to the one looked up.
        const name = picked || names.get(id)
        return (
          <li
            key={id}
            className="inline-flex min-w-0 max-w-full items-center gap-1 rounded-full bg-accent-light ps-3 font-semibold text-sm"
          >
            {name ? <Name>{name}</Name> : <span>{unnamed}</span>}
            <IconButton
              icon="close"
              title={`إزالة ${name ?? unnamed}`}
              onClick={() => onChange(chips.filter((chip) => chip.id !== id))}
            />
          </li>
        )
      })}
    </ul>
  )
}
