/*
 * Edits the defaults for timed sessions: the product that carries the charge, the hourly rate, the
 * minimum length and whether the rate is per guest. `CapabilitySettings` is given functions that
 * read stored settings into form values, check them, and write them back as text. The form keeps
 * figures as typed text, so they are parsed both when checked and when written.
 */
import { useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { usePickerProducts } from '#src/domain/catalogue/use-products.ts'
import { useTaxWords } from '#src/domain/catalogue/use-tax-words.ts'
import { sessionDefaults } from '#src/domain/orders/table-time.ts'
import { CapabilitySettings } from '#src/domain/settings/capability-settings.tsx'
import { FieldFrame, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Name } from '#src/ui/name.tsx'
import { ProductPickDialog } from '#src/ui/product-picker.tsx'

/**
 * Text that is no number, such as an emptied field, counts as 0. It therefore passes the check for
 * negatives and is stored as 0.
 */
const figure = (text: string) => parseNumber(text) ?? 0

export default function SessionSettingsPanel() {
  const { beforeTax } = useTaxWords()
  return (
    <CapabilitySettings
      capability="sessions"
      icon="timer"
      title="الجلسات الزمنية"
      read={(settings) => {
        // Stored values become form values: no product turns into an empty id, and a rate of 0
        // into an empty field. Writing reverses this, as an empty rate is stored as "0". The
        // minimum is rounded to whole minutes on the way out, so 14.6 is stored as "15", and the
        // switch becomes "1" or "0".
        const { productId, ratePerHour, minMinutes, perHead } = sessionDefaults(settings)
        return {
          productId: productId ?? '',
          rate: ratePerHour ? String(ratePerHour) : '',
          least: String(minMinutes),
          perHead,
        }
      }}
      check={({ rate, least }) =>
        figure(rate) < 0 || figure(least) < 0 ? 'السعر والحد الأدنى لا يكونان سالبَين' : null
      }
      write={({ productId, rate, least, perHead }) => ({
        session_product_id: productId,
        session_rate_per_hour: String(figure(rate)),
        session_min_minutes: String(Math.round(figure(least))),
        session_per_head: perHead ? '1' : '0',
      })}
      saveLabel="حفظ إعدادات الجلسات"
      saved="تم حفظ إعدادات الجلسات"
    >
      {(form) => (
        <>
          <TimeProduct id={form.values.productId} onChange={(productId) => form.set({ productId })} />
          <div className="field-row gap-4 sm:grid-cols-2">
            <AmountField label="سعر الساعة الافتراضي" hint={beforeTax} {...form.field('rate')} />
            <QuantityField
              label="الحد الأدنى (دقائق)"
              hint="تُفوتر الجلسة الأقصر كحدّها الأدنى"
              inputMode="numeric"
              {...form.field('least')}
            />
          </div>
          <ToggleSwitch label="السعر لكل رأس افتراضياً (× الضيوف)" {...form.toggle('perHead')} />
        </>
      )}
    </CapabilitySettings>
  )
}

/** The product that carries the price of the time on an order. */
function TimeProduct({ id, onChange }: { id: string; onChange: (id: string) => void }) {
  // The list is empty until it has loaded; `isPending` tells the dialog that this means waiting
  // and not an empty catalogue.
  const { data: products = [], isPending } = usePickerProducts()
  const [picking, setPicking] = useState(false)
  // An id can be set while its product is not in the list, because the list is still loading or
  // does not hold it. The button then says that a product is chosen, without a name. Only an empty
  // id gets the red border and the prompt to choose.
  const product = products.find((each) => each.id === id)
  return (
    <FieldFrame
      id="session-product"
      label="صنف بند الجلسة (بند خدمة بلا مخزون — يُضاف على طلب الطاولة بمبلغ الجلسة)"
    >
      <button
        type="button"
        id="session-product"
        onClick={() => setPicking(true)}
        className={id ? 'field text-start font-semibold' : 'field border-danger text-start text-hint'}
      >
        <span className="flex items-center gap-2">
          <Icon name="inventory_2" size={16} className="shrink-0 text-secondary" />
          {product ? <Name>{product.name}</Name> : <span>{id ? 'صنف محدَّد' : 'اضغط لاختيار صنف «جلسة»'}</span>}
        </span>
      </button>
      <ProductPickDialog
        open={picking}
        products={products}
        loading={isPending}
        onClose={() => setPicking(false)}
        onPick={(picked) => {
          // Only changes the form's value; storing it is left to the panel's save.
          onChange(picked.id)
          setPicking(false)
        }}
      />
    </FieldFrame>
  )
}
