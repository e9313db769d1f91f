/*
 * Draws the invoice settings as a column of cards over one shared form, which the parent hands in
 * as fields. controlsOf(fields) turns a setting's key into ready props for a control, while the
 * design rows and the exchange rates read form and call set themselves. The numbering examples are
 * worked out from the form on each render, so they follow edits that are not yet saved. Feature
 * flags, country, business type and interface mode decide which cards appear and how they are
 * titled. Nothing here saves: an edit goes no further than the form's own setter.
 */
import { useState } from 'react'
import { effectiveUiMode } from '#src/access/modes.ts'
import { uiModeStore } from '#src/access/ui-mode.ts'
import { useBusinessType } from '#src/access/use-access.ts'
import { useFeatures } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { SelectField, TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { RadioRows } from '#src/ui/tick-rows.tsx'
import { controlsOf, currencyOptions, RecordRows, type SettingsFields } from './settings-fields.tsx'
import { barcodeNumberExample, invoiceNumberExample } from './settings-form.ts'

/** The names stand in the settings' table. */
const receiptDesigns: Readonly<Record<string, { icon: IconName; hint: string }>> = {
  classic: { icon: 'receipt', hint: 'فواصل منقطة - بسيط' },
  modern: { icon: 'grid', hint: 'جدول بإطار - أنيق' },
  compact: { icon: 'layers', hint: 'مختصر - موفر للورق' },
  elegant: { icon: 'promo', hint: 'إطارات زخرفية' },
  detailed: { icon: 'checklist', hint: 'كل التفاصيل' },
}

/**
 * Spread last onto a text field, so these props win over same-named ones from field(). inputMode
 * only suggests a number keypad on touch devices; it does not stop letters from being typed, so
 * the value still needs checking where it is read. The const assertion keeps 'numeric' as a
 * literal type, which a plain string would lose.
 */
const numeric = { ltr: true, inputMode: 'numeric', 'data-figure': 'amount' } as const

export function InvoicesTab(fields: SettingsFields) {
  const { form, set } = fields
  // Order matters where these props are spread: whatever is written after {...field(key)} replaces
  // what field() supplied. The two counters rely on this to carry the shorter label for the
  // current count.
  const { field, toggle, choices } = controlsOf(fields)
  // The two flags are read differently. The barcode card is hidden only by an explicit false, so a
  // shop without that flag still sees it; wholesale has to be truthy before the title mentions it.
  // Hiding the card does not clear its values in the form.
  const features = useFeatures()
  // Design choices are joined to receiptDesigns by value. A design missing from that table still
  // appears, only without icon and hint, because spreading undefined adds nothing. The loyalty
  // fields leave the page while the switch is off, but this code does not reset their values. The
  // loyalty notice works out as 1000 / 100 × 1 = 10 points, and 10 × 0.5 = 5 off.
  return (
    <div className="flex flex-col gap-4">
      <SectionCard icon="receipt_long" title="رأس وتذييل الفاتورة">
        <div className="grid gap-4 md:grid-cols-2">
          <TextAreaField {...field('receipt_header')} />
          <TextAreaField {...field('receipt_footer')} />
        </div>
      </SectionCard>

      <SectionCard icon="palette" title="تصميم الفاتورة">
        <RadioRows
          label="تصميم الفاتورة"
          className="sm:grid-cols-2 lg:grid-cols-3"
          value={form.receipt_template}
          onChange={(key) => set('receipt_template', key)}
          options={choices('receipt_template').map((design) => ({
            ...design,
            ...receiptDesigns[design.value],
          }))}
        />
        <SelectField {...field('receipt_lang')} className="sm:max-w-sm" options={choices('receipt_lang')} />
      </SectionCard>

      <SectionCard icon="numbers" title="ترقيم الفاتورة">
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField {...field('invoice_prefix')} ltr />
          <TextField {...field('invoice_counter')} label="العداد الحالي" {...numeric} />
        </div>
        <Example>{invoiceNumberExample(form.invoice_prefix)}</Example>
      </SectionCard>

      {features.barcode !== false && (
        <SectionCard icon="barcode" title="الباركود التلقائي">
          <div className="grid gap-4 sm:grid-cols-3">
            <TextField {...field('barcode_prefix')} ltr />
            <TextField {...field('barcode_digits')} {...numeric} />
            <TextField {...field('barcode_counter')} label="العداد الحالي" {...numeric} />
          </div>
          <Example>{barcodeNumberExample(form.barcode_prefix, form.barcode_digits)}</Example>
        </SectionCard>
      )}

      <SectionCard icon="handshake" title={features.wholesale ? 'البيع الآجل والجملة' : 'البيع الآجل'}>
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField {...field('default_due_days')} {...numeric} />
          <SelectField {...field('credit_limit_mode')} options={choices('credit_limit_mode')} />
          <ToggleSwitch {...toggle('invoice_tafqeet')} hint="طباعة المبلغ بالحروف أسفل الفاتورة" />
          <ToggleSwitch {...toggle('invoice_show_balance')} hint="الرصيد السابق والجديد في الفواتير الآجلة" />
        </div>
      </SectionCard>

      <SectionCard icon="loyalty" title="نقاط الولاء">
        <ToggleSwitch {...toggle('loyalty_enabled')} hint="يكسب العميل نقاطاً مع كل فاتورة ويستبدلها بخصم" />
        {form.loyalty_enabled && (
          <>
            <div className="grid gap-4 sm:grid-cols-2">
              <QuantityField {...field('loyalty_earn_rate')} />
              <AmountField {...field('loyalty_redeem_value')} />
            </div>
            <NoticeBox tone="muted">
              مثال: نقاط لكل 100 = 1 وقيمة النقطة = 0.5 → فاتورة 1000 تكسب 10 نقاط تساوي خصم 5 عند الاستبدال.
              اترك قيمة النقطة 0 لإخفاء زر الاستبدال في الكاشير.
            </NoticeBox>
          </>
        )}
      </SectionCard>

      <AdvancedAccounting {...fields} />
    </div>
  )
}

/**
 * The bdi element isolates the sample number from the Arabic around it. Without it, the browser's
 * bidirectional text rules could move a prefix or dash to the wrong end of the number.
 */
const Example = ({ children }: { children: string }) => (
  <NoticeBox tone="muted">
    مثال:{' '}
    <bdi dir="ltr" className="num font-mono font-bold">
      {children}
    </bdi>
  </NoticeBox>
)

/** Cost centres and foreign currencies: in sight for whom they matter, one press away for all others. */
function AdvancedAccounting(fields: SettingsFields) {
  const { form, set } = fields
  const { field } = controlsOf(fields)
  const { isYemen } = useCountry()
  const { baseKind } = useBusinessType()
  const mode = uiModeStore((state) => state.uiMode)
  // Lasts only while the component is mounted, and nothing sets it back to false, so pressing the
  // button opens the cards for the rest of the visit.
  const [opened, setOpened] = useState(false)
  // One reason is enough. The last two look at the form itself, so values already entered are not
  // hidden behind the button. Cost centres holding only spaces or line breaks count as empty,
  // while a single exchange row counts even when its code and rate are blank.
  const isShown =
    opened ||
    isYemen ||
    effectiveUiMode(mode, baseKind) === 'full' ||
    form.cost_centers.trim() !== '' ||
    form.exchange_rates.length > 0
  // This early return has to stay below the hooks above, since React needs the same hooks in the
  // same order on every render.
  if (!isShown) {
    return (
      <Button icon="account_balance" className="w-full" onClick={() => setOpened(true)}>
        خيارات محاسبية متقدمة (مراكز التكلفة والعملات الأجنبية)
      </Button>
    )
  }
  // The shop's own currency is left out because a rate against itself means nothing. It is
  // compared with the form's current value, so choosing another currency there changes this list
  // at once.
  const foreign = currencyOptions('code').filter(({ value }) => value !== form.currency)
  // Rows are replaced, not mutated: adding one builds a new array with a blank row at the end. A
  // rate stays text, with outer spaces trimmed as it is typed. Cost centres are one text with a
  // name per line, which is why the placeholder is joined with line breaks.
  return (
    <>
      <SectionCard icon="costcenter" title="مراكز التكلفة">
        <p className="text-secondary text-sm">
          اكتب اسم كل مركز في سطر مستقل (فرع/قسم/مشروع) — تظهر عند تسجيل المصاريف وفي التقارير
        </p>
        <TextAreaField
          {...field('cost_centers')}
          rows={4}
          placeholder={['الفرع الرئيسي', 'فرع الشمال', 'التوصيل'].join('\n')}
        />
      </SectionCard>
      <SectionCard icon="currency_exchange" title="أسعار صرف العملات">
        <p className="text-secondary text-sm">
          لقبول الدفع بعملة أخرى في الكاشير: حدّد كم تساوي وحدة العملة الأجنبية من عملة نشاطك
        </p>
        <RecordRows rows={form.exchange_rates} onChange={(rows) => set('exchange_rates', rows)}>
          {(row, change) => (
            <>
              <SelectField
                label="العملة"
                placeholder="اختر العملة"
                options={foreign}
                value={row.code}
                onChange={(event) => change({ code: event.target.value })}
              />
              <AmountField
                label="يساوي (بعملة النشاط)"
                value={row.rate}
                onChange={(event) => change({ rate: event.target.value.trim() })}
              />
            </>
          )}
        </RecordRows>
        <Button
          icon="add"
          className="self-start"
          onClick={() => set('exchange_rates', [...form.exchange_rates, { code: '', rate: '' }])}
        >
          إضافة عملة
        </Button>
      </SectionCard>
    </>
  )
}
