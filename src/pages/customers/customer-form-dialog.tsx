/*
 * Edits a customer or creates a new one, showing some fields only with the wholesale feature,
 * active price lists or an extension that adds to the form. Most fields are kept as text in the
 * form state, while the attributes that extensions edit live in a state of their own. The credit
 * terms belong to both: they are stored among the attributes but typed in a form field, and submit
 * merges them back. From there the save action works out which attributes differ from the stored
 * ones and sends those along with the plain fields.
 */
import { useState } from 'react'
import { useCountry } from '#src/core/current-country.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { useActivePriceLists } from '#src/domain/catalogue/price-lists.ts'
import { useProductFeatures } from '#src/domain/catalogue/product-features.ts'
import { type CustomerInput, customersApi } from '#src/domain/customers/customers.ts'
import { type CustomerRecord, validatePhone } from '#src/domain/customers/records.ts'
import { customerQueries } from '#src/domain/customers/use-customers.ts'
import { isSaudiVatNumber, plainDigits } from '#src/domain/einvoice/unit.ts'
import { attributeChanges, mergeExtensionValues } from '#src/extensions/extension-values.ts'
import { ExtensionSlot } from '#src/extensions/slot-host.tsx'
import type { ExtensionValues } from '#src/extensions/slots.ts'
import { useHasSlot } from '#src/extensions/use-extensions.ts'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface CustomerFormDialogProps {
  existing?: CustomerRecord
  onClose: () => void
}

const types = [
  { value: 'retail', label: 'تجزئة' },
  { value: 'wholesale', label: 'جملة' },
]

/**
 * One shared object, because the form compares attrs with stored by identity. A fresh {} on each
 * render would make a new customer's untouched form count as changed.
 */
const noAttributes: ExtensionValues = {}

/**
 * The first argument has to match the prop that carries the record, and CustomerForm must stay a
 * hoisted function declaration to be usable here.
 */
export const CustomerFormDialog = openedAnew('existing', customersApi.get, CustomerForm)

function CustomerForm({ existing, onClose }: CustomerFormDialogProps) {
  const api = useApi()
  const { wholesale } = useProductFeatures()
  // Empty while loading as well as when there are no lists; either way the price list field is
  // left out.
  const priceLists = useActivePriceLists().data ?? []
  const hasExtensions = useHasSlot('customer.formExtra')
  const stored: ExtensionValues = existing?.attrs ?? noAttributes
  // Kept as text to compare with the field on submit. Terms of 30 become '30'; missing terms and 0
  // both become blank.
  const storedTerms = stored.terms_days ? String(stored.terms_days) : ''
  const [attrs, setAttrs] = useState(stored)
  // A stored limit of 0 is shown as a blank field. Blank also passes the check, as does '0', while
  // text that does not parse falls to -1 and is refused. The terms are checked only with the
  // wholesale feature on, since an error in a hidden field could not be corrected.
  const form = useForm(
    {
      name: existing?.name ?? '',
      phone: existing?.phone ?? '',
      vatNumber: existing?.vat_number ?? '',
      email: existing?.email ?? '',
      address: existing?.address ?? '',
      notes: existing?.notes ?? '',
      limit: existing && existing.credit_limit > 0 ? String(existing.credit_limit) : '',
      terms: storedTerms,
      type: existing?.customer_type ?? 'retail',
      priceList: existing?.price_list_id ?? '',
    },
    ({ name, phone, limit, terms }) => ({
      name: !name.trim() && 'هذا الحقل مطلوب',
      phone: validatePhone(phone),
      limit: limit.trim() !== '' && !((parseNumber(limit) ?? -1) >= 0) && 'أدخل قيمة صحيحة',
      terms: wholesale && terms.trim() !== '' && !isDays(parseNumber(terms)) && 'أدخل عدد أيام صحيحاً',
    }),
  )
  const { isSaudi } = useCountry()
  const vatNumber = plainDigits(form.values.vatNumber)
  // Leads to a notice and not to a validation error, so such a number can still be saved. A blank
  // field raises no notice.
  const isPrivate = isSaudi && vatNumber !== '' && !isSaudiVatNumber(vatNumber)
  // Holds the notice back while the field has focus, as a half-typed number would fail the test at
  // almost every keystroke.
  const [isWritingVat, setWritingVat] = useState(false)
  const save = useAction({
    call({ attrs: kept = {}, ...input }: CustomerInput) {
      // Compares with the attributes the form started from. Without a change the result is falsy,
      // and spreading it below adds no attrs key to the input.
      const changed = attributeChanges(stored, kept)
      const attributes = changed && { attrs: changed }
      return existing
        ? customersApi.save(api, existing, { ...input, ...attributes })
        : customersApi.create(api, { ...input, ...attributes })
    },
    failure: 'تعذّر حفظ العميل، حاول مجددًا',
    refresh: customerQueries,
    onDone() {
      // Saved with the cursor still in the field, nobody has read it there.
      if (isPrivate && isWritingVat) toast.info(simplifiedText)
      onClose()
    },
  })

  function submit(): void {
    const { values } = form
    // Compared as text, so terms nobody touched leave the attributes exactly as they are. Changing
    // '30' to '45' merges terms_days 45 over whatever the extensions have set.
    const isRetermed = values.terms !== storedTerms
    const kept = isRetermed ? mergeExtensionValues(attrs, { terms_days: parseNumber(values.terms) }) : attrs
    // Optional texts are trimmed and sent as null when nothing is left, and an unchosen price list
    // becomes null as well. A limit that gives no number is sent as 0, which the field's label
    // explains as no limit.
    void save.run({
      name: values.name.trim(),
      phone: values.phone.trim() || null,
      email: values.email.trim() || null,
      address: values.address.trim() || null,
      notes: values.notes.trim() || null,
      vat_number: values.vatNumber.trim() || null,
      credit_limit: parseNumber(values.limit) ?? 0,
      customer_type: values.type,
      price_list_id: values.priceList || null,
      attrs: kept,
    })
  }

  // Extension values lie outside the form state, so their change is added to the changed flag
  // here; otherwise an edit made only in an extension would go unnoticed.
  return (
    <FormDialog
      title={existing ? 'تعديل العميل' : 'إضافة عميل'}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      form={{ ...form, changed: form.changed || attrs !== stored }}
      busy={save.busy}
      onClose={onClose}
      onSubmit={submit}
    >
      <TextField autoFocus label="اسم العميل *" {...form.field('name')} />
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField ltr type="tel" label="رقم الهاتف" {...form.field('phone')} />
        <TextField ltr type="email" label="البريد الإلكتروني" {...form.field('email')} />
      </div>
      <TextField
        ltr
        inputMode="numeric"
        label="الرقم الضريبي (للفواتير الضريبية B2B)"
        {...form.field('vatNumber')}
        onFocus={() => setWritingVat(true)}
        onBlur={() => setWritingVat(false)}
      />
      {isPrivate && !isWritingVat && <Notice kind="warning">{simplifiedText}</Notice>}
      <TextField label="العنوان" {...form.field('address')} />
      <TextAreaField rows={2} label="ملاحظات" {...form.field('notes')} />
      <div className="grid gap-4 sm:auto-cols-fr sm:grid-flow-col">
        <AmountField label="سقف الدين (0 = بدون حد)" {...form.field('limit')} />
        {wholesale && <SelectField label="نوع العميل" options={types} {...form.field('type')} />}
      </div>
      {wholesale && (
        <QuantityField
          inputMode="numeric"
          label="شروط الائتمان — أيام الاستحقاق (فارغ = الافتراضي العام)"
          {...form.field('terms')}
        />
      )}
      {priceLists.length > 0 && (
        <SelectField
          names
          label="قائمة الأسعار"
          placeholder="الافتراضية"
          options={priceLists.map(({ id, name }) => ({ value: id, label: name }))}
          {...form.field('priceList')}
        />
      )}
      {hasExtensions && (
        <div className="flex flex-col gap-4 border-border border-t pt-4">
          <ExtensionSlot
            name="customer.formExtra"
            ctx={{
              customerId: existing?.id ?? null,
              values: attrs,
              // Merges into the latest state and not into the rendered attrs, so two patches sent
              // before the next render both survive.
              onChange: (patch) => setAttrs((now) => mergeExtensionValues(now, patch)),
            }}
          />
        </div>
      )}
    </FormDialog>
  )
}

const simplifiedText =
  'ليس رقماً ضريبياً سعودياً (15 رقماً يبدأ وينتهي بالرقم 3): تصدر لهذا العميل فواتير مبسّطة لا ضريبية.'

/**
 * Accepts 0 and 30, and refuses 1.5, -1 and text that does not parse, which arrives as null.
 */
const isDays = (value: number | null) => value !== null && Number.isInteger(value) && value >= 0
