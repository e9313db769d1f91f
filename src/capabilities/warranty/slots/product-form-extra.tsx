/*
 * Edits a product's warranty months as free text while the form around it holds the number. Text
 * is resolved on each render against the store's default, and an effect then either takes over a
 * value changed from outside or sends the resolved one up. A ref remembers the last number taken
 * or sent, which keeps the two directions from answering each other.
 */
import { useEffect, useRef, useState } from 'react'
import type { SlotProps } from '#src/extensions/slots.ts'
import { TextField } from '#src/ui/fields.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { resolveWarrantyMonths } from '../settings.ts'
import { useWarrantySettings } from '../use-warranty.ts'
import { monthsInField, warrantyDuration } from '../warranties.ts'

/** How long the product is under warranty. A new one whose field stays empty takes the store's usual time. */
export default function WarrantyProductField({ ctx }: SlotProps<'product.formExtra'>) {
  const { productId, values, onChange } = ctx
  const { defaultMonths } = useWarrantySettings()
  const months = productWarrantyMonths(values.warranty_months)
  // Zero on a new product shows as an empty field, which stands for the store's default. On an
  // existing product zero is shown as a number.
  const textOf = (known: number) => (productId === null && known === 0 ? '' : monthsInField(known))
  const [text, setText] = useState(() => textOf(months))
  const seen = useRef(months)
  const resolved = resolveWarrantyMonths(text, defaultMonths)
  // What nobody has touched stays as it is stored, whatever the field can show of it.
  const isTouched = text !== monthsInField(months)

  // There is no dependency list, so this runs after each render. That lets a blank new form send
  // the default as soon as a name is typed.
  useEffect(() => {
    if (months !== seen.current) {
      seen.current = months
      // The text is replaced only if it means something else than the new number, so equivalent
      // typing survives.
      if (months !== resolved) return setText(textOf(months))
    }
    if (resolved === null || resolved === months || !isTouched) return
    // A form that nobody has begun has nothing to lose, and is left unasked.
    if (text === '' && !values.name) return
    // Noted before sending, so that the number coming back is not taken for an outside change.
    // Typing 1.26 sends 1.3, and the text stays 1.26 until the field is left.
    seen.current = resolved
    onChange({ warranty_months: resolved })
  })

  return (
    <div className="flex flex-col gap-1.5">
      <TextField
        ltr
        inputMode="decimal"
        className="max-w-60"
        label="مدة الضمان (أشهر)"
        placeholder={defaultMonths > 0 ? `افتراضي المتجر: ${monthsInField(defaultMonths)}` : '0 = بلا ضمان'}
        value={text}
        error={resolved === null && 'أدخل عدد أشهر صحيحاً (0 = بلا ضمان)'}
        onChange={(event) => setText(event.target.value)}
        onBlur={() => {
          if (resolved !== null && text.trim() !== '' && isTouched) setText(monthsInField(resolved))
        }}
      />
      {resolved !== null && (
        <p className="flex items-center gap-1.5 text-secondary text-xs">
          <Icon name="verified_user" size={14} className="shrink-0 text-accent-ink" />
          <span>{hintOf(text, resolved)}</span>
        </p>
      )}
    </div>
  )
}

function productWarrantyMonths(value: unknown): number {
  const months = Number(value)
  return Number.isFinite(months) && months > 0 ? months : 0
}

function hintOf(text: string, months: number): string {
  const duration = warrantyDuration(months)
  if (text.trim() !== '') {
    return months > 0
      ? `ضمان ${duration} — يظهر على الإيصال وفي الاستعلام بالرقم التسلسلي`
      : 'بلا ضمان لهذا الصنف'
  }
  return months > 0
    ? `يُحفظ ${duration} — افتراضي المتجر (الإعدادات ⇐ الضمانات)`
    : 'بلا ضمان — اكتب المدة هنا أو اضبط افتراضي المتجر من الإعدادات ⇐ الضمانات'
}
