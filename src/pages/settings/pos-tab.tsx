/*
 * Draws the till settings, which come from two places. The supervisor PIN, weight barcode and
 * quick key controls edit the shared form through controlsOf(fields) and wait for the page's save.
 * The fast pay, menu layout and density cards go through useDevicePrefs instead and take effect
 * without the form. Several cards also show what the business type would give by default, so that
 * "no choice of its own" is an option the user can read and return to.
 */
import { useBusinessType } from '#src/access/use-access.ts'
import { useSetting } from '#src/core/app-store.ts'
import { useCountry } from '#src/core/current-country.ts'
import { type PosDensity, posDensityPresets, useDevicePrefs } from '#src/core/device-prefs.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { maxQuickKeys, parseQuickKeys, quickKeysKey } from '#src/domain/catalogue/quick-keys.ts'
import { SectionCard } from '#src/ui/card.tsx'
import { SelectField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { controlsOf, type SettingsFields } from './settings-fields.tsx'
import { weightFormatFromForm } from './settings-form.ts'
import { weightBarcodePreview } from './weight-barcode-preview.ts'

/**
 * features sits beside the form fields so that the tab can split it off and hand each section only
 * what SettingsFields describes.
 */
export interface PosSettingsTabProps extends SettingsFields {
  features: Readonly<Record<string, boolean>>
}

/** What shapes the till. "This device" in a title: it is kept here at once, without the page's save. */
export function PosSettingsTab({ features, ...fields }: PosSettingsTabProps) {
  const { toggle } = controlsOf(fields)
  // The weight barcode card needs a truthy flag, so a shop without that flag does not see it.
  // Sections that edit the form are given fields; those kept on the device take no props, which
  // shows at a glance which kind a section is.
  return (
    <div className="flex flex-col gap-4">
      {features.weight_barcode && <WeightBarcodeSection {...fields} />}
      <FastPaySection />
      <NavLayoutSection />
      <QuickKeysSection {...fields} />
      <DensitySection />
      <SectionCard icon="shield" tone="danger" title="رقابة الكاشير ورمز موافقة المشرف (PIN)">
        <ToggleSwitch
          {...toggle('require_supervisor_pin')}
          icon="verified_user"
          hint="يطالب الكاشير بإدخال رمز PIN سري (4–8 أرقام) لأحد المشرفين أو المديرين قبل تطبيق أي خصم أو اعتماد مرتجع. يُضبط الرمز من شاشة «الموظفون»."
        />
      </SectionCard>
    </div>
  )
}

function WeightBarcodeSection(fields: SettingsFields) {
  const { field, toggle } = controlsOf(fields)
  const { subunitAr } = useCountry()
  // Worked out from the form on each render, so the sample label below changes while the user
  // types. The standard layout in the notice fills the thirteen places of an EAN-13 code: prefix 1
  // + item code 6 + value 5 + check digit 1 = 13. With the total fixed, a longer item code leaves
  // fewer places for the value.
  const preview = weightBarcodePreview(weightFormatFromForm(fields.form))
  const numeric = { ltr: true, inputMode: 'numeric', 'data-figure': 'amount' } as const
  // Only picks the hint for the decimal places. With a weight and 3 decimals, the digits 01250
  // stand for 1.250 kg; with a price and 2 decimals, the same digits stand for 12.50. The decimals
  // stay a field of their own, to be checked when the kind changes.
  const isWeight = fields.form.weight_value_kind === 'weight'
  return (
    <SectionCard icon="balance" tone="warning" title="باركود الوزن / السعر المدمج">
      <NoticeBox>
        ملصقات الموازين EAN‑13: <b>البادئة</b> ثم <b>كود الصنف</b> (يُخزَّن على المنتج = البادئة + الكود) ثم{' '}
        <b>القيمة</b> (وزن بالجرام أو مبلغ) ثم رقم التحقق. الافتراضي كما كان: 2 + 6 أرقام + 5 أرقام وزن +
        تحقق.
      </NoticeBox>
      <div className="grid gap-4 sm:grid-cols-2 lg:grid-cols-4">
        <TextField {...field('weight_prefix')} label="البادئة" {...numeric} />
        <TextField {...field('weight_plu_digits')} label="أرقام كود الصنف" {...numeric} />
        <SelectField
          {...field('weight_value_kind')}
          label="القيمة المدمجة"
          options={[
            { value: 'weight', label: 'وزن (الكمية)' },
            { value: 'price', label: 'سعر (المبلغ ÷ سعر الوحدة)' },
          ]}
        />
        <TextField
          {...field('weight_decimals')}
          label="المنازل العشرية"
          hint={isWeight ? '3 = جرامات ⇒ كجم' : `2 = ${subunitAr}`}
          {...numeric}
        />
      </div>
      <ToggleSwitch
        {...toggle('weight_check_digit')}
        label="التحقق من رقم EAN‑13 الأخير"
        icon="check_circle"
        hint="يرفض الباركود إن لم يطابق رقم التحقق — أطفئه لموازين تطبع رقماً غير قياسي"
      />
      <NoticeBox tone="muted" icon="barcode">
        <p className="text-secondary">{`مثال بالشكل الحالي (${preview.valueDigits} أرقام للقيمة)`}</p>
        <p>
          كود الصنف على المنتج: <b className="num">{preview.itemCode}</b>
        </p>
        <p>
          باركود الميزان:{' '}
          <bdi dir="ltr" className="num font-mono">
            {preview.barcode}
          </bdi>
        </p>
        <p>
          ⇒ الكاشير يضيف: <b>{preview.decoded}</b>
        </p>
      </NoticeBox>
    </SectionCard>
  )
}

function FastPaySection() {
  // Changes only the wording of the hint, which names the ZATCA rules for Saudi shops. The switch
  // itself works the same in every country.
  const { isSaudi } = useCountry()
  const { fastPayButtons, setFastPayButtons } = useDevicePrefs()
  return (
    <SectionCard icon="bolt" tone="success" title="البيع بنقرة واحدة في الكاشير (هذا الجهاز)">
      <ToggleSwitch
        icon="payments"
        label="إظهار أزرار البيع الفوري (نقدي فوري / شبكة فوري)"
        hint={
          isSaudi
            ? 'يُتيح للكاشير إتمام الفاتورة بنقرة واحدة نقداً أو شبكة دون فتح نافذة الدفع، مع احترام كافة القيود (الوصفة الطبية، الرقم التسلسلي، الدفعات، وزاتكا).'
            : 'يُتيح للكاشير إتمام الفاتورة بنقرة واحدة نقداً أو شبكة دون فتح نافذة الدفع، مع احترام كافة القيود (الوصفة الطبية، الرقم التسلسلي، والدفعات).'
        }
        checked={fastPayButtons}
        onChange={setFastPayButtons}
      />
    </SectionCard>
  )
}

function NavLayoutSection() {
  const { navLayout, setNavLayout } = useDevicePrefs()
  // The option values are the very strings stored as navLayout, so renaming one here means
  // changing the device preference too. The default is marked only in the label; it is not set
  // here.
  return (
    <SectionCard icon="swap_horiz" tone="info" title="نمط القائمة على سطح المكتب واللابتوب (هذا الجهاز)">
      <p className="text-sm">
        يُتيح التبديل الفوري بين <b>القائمة الجانبية (لوحة النهار — الافتراضية)</b>
        {withEnglish(' و', ' and the ')}
        <b>{withEnglish('القائمة العلوية بالألسنة', 'tabs at the top')}</b> على شاشات اللابتوب والكمبيوتر دون
        أي إعادة تحميل. كما يمكنك التبديل بضغطة واحدة من زر الشريط العلوي في أي وقت.
      </p>
      <SelectField
        label="نمط القائمة على هذا الجهاز"
        className="sm:max-w-sm"
        value={navLayout}
        onChange={(event) => setNavLayout(event.target.value)}
        options={[
          { value: 'sidebar', label: 'القائمة الجانبية — لوحة النهار (الافتراضي)' },
          { value: 'top', label: 'القائمة العلوية بالألسنة' },
        ]}
      />
    </SectionCard>
  )
}

function QuickKeysSection(fields: SettingsFields) {
  const { nameAr, posLayout } = useBusinessType()
  // Counted from the stored setting, not from the form, because pins are made at the till. The
  // number is therefore unaffected by unsaved edits on this page.
  const pinned = parseQuickKeys(useSetting(quickKeysKey)).length
  // Names what the first option amounts to for this business type. A type with no till layout, or
  // one that does not ask for quick keys, reads as hidden.
  const usual = posLayout?.quickKeys ? 'ظاهر' : 'مخفي'
  // The setting has three states kept as text: empty follows the business type, '1' forces the bar
  // on and '0' forces it off. Since '0' is a non-empty string and so truthy in JavaScript, a
  // reader must compare it and not just test it.
  return (
    <SectionCard icon="dashboard_customize" tone="info" title="المفاتيح السريعة">
      <p className="text-sm">
        شريط أصناف مثبَّتة فوق الأقسام في لوحة الكاشير لكل أجهزة المتجر — يظهر حين يوجد صنف مثبَّت واحد على الأقل؛
        التثبيت من الكاشير بزر الفأرة الأيمن (أو الضغط المطوّل) على الصنف ⇒ «تثبيت في المفاتيح السريعة»،
        والترتيب/الإزالة من ⚙ في الشريط. المثبَّت الآن: <b className="num">{pinned}</b>{' '}
        {withEnglish('من', 'of')} <span className="num">{maxQuickKeys}</span>.
      </p>
      <SelectField
        {...controlsOf(fields).field('pos_quick_keys_enabled')}
        className="sm:max-w-sm"
        options={[
          { value: '', label: `حسب النشاط (${usual} لـ${nameAr})` },
          { value: '1', label: 'ظاهر دائماً' },
          { value: '0', label: 'مخفي دائماً' },
        ]}
      />
    </SectionCard>
  )
}

function DensitySection() {
  const { nameAr, posLayout } = useBusinessType()
  // densityTouched separates a choice made on this device from a density that merely follows the
  // default. density alone could not tell the two apart when they are equal.
  const { density, densityTouched, setDensity, resetDensity } = useDevicePrefs()
  const usual = posLayout?.density ?? 'comfortable'
  // Falls back to the raw id when no preset carries it, so the text and the first option still
  // have something to show.
  const usualLabel = posDensityPresets.find(({ id }) => id === usual)?.label ?? usual
  // An untouched device shows the empty option whatever density holds. Picking that option calls
  // resetDensity and does not store an empty density. The cast to PosDensity holds because the
  // non-empty values in the list come from posDensityPresets.
  return (
    <SectionCard icon="tune" tone="violet" title="كثافة العرض في الكاشير (هذا الجهاز)">
      <p className="text-sm">
        {`الافتراضي لنشاط «${nameAr}»:`} <b>{usualLabel}</b>. الاختيار هنا يخصّ هذا الجهاز ويُحفظ في المتصفح
        فوراً (كما زر «حجم العرض» في الكاشير).
      </p>
      <SelectField
        label="الكثافة على هذا الجهاز"
        className="sm:max-w-sm"
        value={densityTouched ? density : ''}
        onChange={({ target: { value } }) => (value ? setDensity(value as PosDensity) : resetDensity())}
        options={[
          { value: '', label: `افتراضي النشاط (${usualLabel})` },
          ...posDensityPresets.map(({ id, label }) => ({ value: id, label })),
        ]}
      />
    </SectionCard>
  )
}
