/*
 * Lays out the store's tab of the settings: business details, business type, logo and tax. Plain
 * fields are bound through `controlsOf`, so what is typed goes into the shared settings form and
 * is saved with it, while the logo card saves by itself. The country in force decides the phone
 * placeholder and the tax hint. Currency and business type are shown but cannot be changed in
 * these cards, and the tax rate is locked while the default tax template is not of the standard
 * kind.
 */
import type { ComponentProps } from 'react'
import { useBusinessType } from '#src/access/use-access.ts'
import { useAppStore, useFeatures } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { usePosTaxRates } from '#src/domain/catalogue/use-catalogue.ts'
import { SectionCard } from '#src/ui/card.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { BusinessTypeCard } from './business-type-card.tsx'
import { controlsOf, currencyOptions, type SettingsFields } from './settings-fields.tsx'
import { StoreLogoUploader } from './store-logo-uploader.tsx'

/**
 * Keys are feature flags, and their order here is the order in the summary line. A flag without an
 * entry is left out of that line even when it is on.
 */
const summaryLabels: Readonly<Record<string, string>> = {
  barcode: 'باركود',
  wholesale: 'جملة',
  variants: 'ألوان/مقاسات',
  expiry: 'صلاحية',
}

/**
 * `onCustomize` is split off so that the rest can go to `controlsOf` as the plain settings fields;
 * it is handed on to the business type card.
 */
export function StoreTab({ onCustomize, ...fields }: SettingsFields & { onCustomize: () => void }) {
  const { field } = controlsOf(fields)
  const country = useCountry()
  // Shared by the tax and registration numbers. They stay text fields, so leading zeros survive;
  // only the direction and the on-screen keyboard are set for digits.
  const numeric = { ltr: true, inputMode: 'numeric' } as const
  return (
    <div className="flex flex-col gap-4">
      <SectionCard icon="storefront" title="معلومات النشاط">
        <div className="grid gap-4 sm:grid-cols-2">
          <TextField {...field('business_name')} />
          <TextField
            {...field('business_phone')}
            ltr
            type="tel"
            placeholder={country.isSaudi ? '05XXXXXXXX' : '7XXXXXXXX'}
          />
        </div>
        <BusinessTypeBox />
        <div className="flex flex-wrap items-center gap-2 text-sm">
          <span className="font-bold text-secondary">الدولة والمنطقة الضريبية</span>
          <Badge>
            {country.nameAr} <bdi dir="ltr">({country.code})</bdi> · <bdi>{country.currencySymbol}</bdi>
          </Badge>
        </div>
        <div className="flex flex-col gap-1">
          <SelectField
            {...field('currency')}
            className="sm:max-w-sm"
            disabled
            options={currencyOptions('symbol')}
          />
          <p className="text-hint text-xs">
            العملة الأساسية تتبع دولة المتجر حفاظاً على توازن الدفاتر المحاسبية؛ لقبول عملات إضافية استعمل
            «أسعار الصرف» في تبويب الفواتير.
          </p>
        </div>
      </SectionCard>
      <BusinessTypeCard onCustomize={onCustomize} />
      <SectionCard icon="image" title="شعار المتجر">
        <StoreLogoUploader />
      </SectionCard>
      <SectionCard icon="percent" title="الضريبة">
        <div className="grid gap-4 sm:grid-cols-2">
          <TaxRateField {...field('tax_rate')} />
          <TextField {...field('tax_number')} {...numeric} />
          <TextField {...field('cr_number')} {...numeric} />
          <TextField {...field('company_address')} />
        </div>
        <p className="text-hint text-xs">
          {country.isSaudi
            ? 'رمز ZATCA يظهر على الإيصال عند تعبئة الرقم الضريبي؛ لتفعيل التوقيع الرقمي للمرحلة الثانية انتقل إلى تبويب «زاتكا».'
            : 'تُطبع بيانات السجل التجاري والرقم الضريبي اختيارياً في ترويسة الفاتورة عند تعبئتها، ويمكن إبقاء نسبة الضريبة 0% عند عدم الخضوع للضريبة.'}
        </p>
      </SectionCard>
    </div>
  )
}

/** It is the default template's rate too, which only a template of the standard kind can change. */
function TaxRateField(field: ComponentProps<typeof QuantityField>) {
  // Undefined while the rates are still loading, when no template is the default, or when the
  // default is of the standard kind; in those cases the field can be edited. Otherwise the
  // template found both locks the field and gives its name to the hint below. `disabled` comes
  // after the spread, so it wins over a value passed in with the field.
  const fixed = usePosTaxRates().data?.find(({ is_default, kind }) => is_default && kind !== 'standard')
  return (
    <div className="flex flex-col gap-1">
      <QuantityField {...field} unit="%" disabled={fixed !== undefined} />
      {fixed && (
        <p className="text-hint text-xs">
          {`القالب الافتراضي «${fixed.name}» نسبته صفر — عيّن قالباً آخر افتراضياً لتغييرها`}
        </p>
      )}
    </div>
  )
}

/**
 * A read-only summary of the business type. The name falls back from the profile's Arabic name to
 * its type, then to a note on where it is set; `||` is used so that an empty name falls through as
 * well.
 */
function BusinessTypeBox() {
  const { icon } = useBusinessType()
  const profile = useAppStore((state) => state.profile)
  const features = useFeatures()
  // Walks the labels and not the features, so only flags that have wording are listed. With
  // features { expiry: true, barcode: true, wholesale: false } the result is ['barcode',
  // 'expiry'], in the order of the labels. With none on, the line says that there are only basic
  // features.
  const on = Object.keys(summaryLabels).filter((flag) => features[flag] === true)
  return (
    <div className="flex flex-col gap-1.5">
      <div className="flex items-center gap-3 rounded-lg border border-border bg-surface-variant px-3.5 py-2.5">
        <Icon name={icon} className="text-primary" />
        <div className="min-w-0 flex-1">
          <p className="text-secondary text-xs">نوع النشاط التجاري</p>
          <p className="font-bold text-sm">
            {profile?.nameAr || profile?.businessType || 'يُضبط من المنصة — لوحة المالك'}
          </p>
          <p className="text-hint text-xs">يُضبط من المنصة؛ ميزات المتجر من لوحة المالك</p>
        </div>
        <Icon name="lock" size={16} className="text-hint" />
      </div>
      <p className="text-secondary text-xs">
        {on.length === 0 ? 'الميزات الأساسية فقط' : 'مفعّل: '}
        {on.map((flag, index) => (
          <span key={flag}>
            {index > 0 && '، '}
            {summaryLabels[flag]}
          </span>
        ))}
      </p>
    </div>
  )
}
