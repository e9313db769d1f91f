/*
 * Lets people edit the store's WhatsApp templates and default country code, try them out on a
 * number, and remind debtors. Settings are read through waSettings into a form, and its current
 * values feed the preview, the test button and the list of debtors before anything is saved.
 * Saving sends them through waSettings once more, so that blank templates become the usual ones.
 * The number for testing is plain local state and isn't saved.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { useSettingsPart } from '#src/domain/settings/capability-settings.tsx'
import { Button } from '#src/ui/button.tsx'
import { Page, PageHeader, SectionCard } from '#src/ui/card.tsx'
import { SelectField, TextAreaField, TextField } from '#src/ui/fields.tsx'
import { Debtors } from './debtors.tsx'
import { buildSaleWaMessage, normalizeWaPhone, waCountryCodeOptions } from './messages.ts'
import { useWaStore, waSettings } from './store.ts'
import { WaButton } from './wa-button.tsx'

/** What the store's messages say, and who is to be reminded of a debt. */
export default function WhatsAppTemplatesPage() {
  const { phoneCode, phonePlaceholderLocal } = useCountry()
  const money = useMoney()
  const { businessName, taxNumber } = useWaStore()
  const [testPhone, setTestPhone] = useState('')
  const { form, busy, submit } = useSettingsPart({
    // Settings that are unset or blank are read as their defaults, so the fields open with the
    // usual templates in them, and with the code of the store's country.
    read: (settings) => waSettings(settings, phoneCode),
    check: () => null,
    write({ countryCode, saleTemplate, debtTemplate }) {
      // An emptied template is the usual one again.
      const written = { wa_sale_template: saleTemplate, wa_debt_template: debtTemplate }
      // The same function that reads the settings also trims them and fills the gaps: a template
      // of nothing but spaces is saved as the whole default text. The country code isn't passed
      // in, so saved.countryCode would be the country's own; the one chosen in the form is written
      // instead.
      const saved = waSettings(written, phoneCode)
      return {
        wa_country_code: countryCode,
        wa_sale_template: saved.saleTemplate,
        wa_debt_template: saved.debtTemplate,
      }
    },
    saved: 'تم حفظ قوالب واتساب',
    failure: 'تعذّر حفظ قوالب واتساب',
  })
  // These are the values as edited, saved or not. The links on this page use them at once, while
  // the buttons on sales go by the stored settings.
  const { countryCode, saleTemplate, debtTemplate } = form.values
  // Serves only the hint, which stays away while this is empty. With the code 966, 0501234567
  // becomes 966501234567, but 1234567 is too short and gives nothing. The test button is given the
  // number as typed and normalises it itself.
  const international = normalizeWaPhone(testPhone, countryCode)
  // Built by the same function as the message for a real sale, so placeholders, the riyal sign and
  // the line for the tax number come out here as they do there.
  const sample = buildSaleWaMessage({
    template: saleTemplate,
    taxNumber,
    customerName: 'عميل تجريبي', // untranslated: part of an Arabic message
    businessName,
    invoiceNumber: 'INV-000125',
    totalText: money.format(115),
  })

  return (
    <Page>
      <PageHeader
        title="فواتير وتنبيهات واتساب"
        actions={
          <Button size="sm" variant="primary" icon="save" loading={busy} onClick={submit}>
            حفظ القوالب
          </Button>
        }
      />
      <div className="grid items-start gap-3 lg:grid-cols-[3fr_2fr]">
        <SectionCard icon="chat" title="إعدادات وقوالب رسائل واتساب" tone="success">
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField
              label="مفتاح الدولة الافتراضي لأرقام الجوال"
              options={waCountryCodeOptions}
              {...form.field('countryCode')}
            />
            <TextField
              ltr
              type="tel"
              autoComplete="off"
              label="رقم جوال للتجربة السريعة"
              placeholder={phonePlaceholderLocal}
              hint={international && `الدولي: +${international}`}
              value={testPhone}
              onChange={(event) => setTestPhone(event.target.value)}
            />
          </div>
          <TextAreaField
            rows={5}
            dir="auto"
            label="قالب رسالة الفاتورة بعد البيع — الرموز المتاحة: {customer} · {store} · {invoice} · {total} · {vatLine}"
            {...form.field('saleTemplate')}
          />
          <TextAreaField
            rows={3}
            dir="auto"
            label="قالب تذكير المديونية — الرموز المتاحة: {customer} · {store} · {balance}"
            {...form.field('debtTemplate')}
          />
          <div className="rounded-lg border border-border bg-surface-variant/50 p-3">
            <div className="mb-2 flex flex-wrap items-center justify-between gap-2">
              <h3 className="font-bold text-sm">معاينة حية لرسالة الفاتورة</h3>
              <WaButton phone={testPhone} message={sample} countryCode={countryCode}>
                إرسال تجريبي عبر واتساب
              </WaButton>
            </div>
            <p translate="no" dir="auto" className="whitespace-pre-line break-words text-sm">
              {sample}
            </p>
          </div>
        </SectionCard>
        <Debtors template={debtTemplate} countryCode={countryCode} />
      </div>
    </Page>
  )
}
