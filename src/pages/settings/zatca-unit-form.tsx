/*
 * Edits the store's e-invoicing unit and runs the certificate steps: save, onboard and reset. Form
 * values are flat strings; configOf cleans and nests them for the server, and savedValues flattens
 * the server's answer back into the form. Three layers make up what is on screen: defaults from
 * startValues, what the server has stored, and the unsaved draft that the parent keeps. Each of
 * the three actions ends in showSaved, which moves the stored layer forward, so that the draft
 * again holds only what differs from it. Onboarding saves the unit first, and only then sends the
 * one-time code.
 */
import { useEffect, useEffectEvent, useState } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import {
  isSaudiVatNumber,
  plainDigits,
  productionFaults,
  unitIncompleteText,
  vatNumberFault,
  type ZatcaConfig,
} from '#src/domain/einvoice/unit.ts'
import { type ZatcaStatusSummary, zatcaService } from '#src/domain/einvoice/zatca-service.ts'
import { storeSettings } from '#src/domain/settings/store-settings.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard, SectionHeading } from '#src/ui/card.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { useForm } from '#src/ui/use-form.ts'
import { showFailure } from './show-failure.ts'
import { zatcaEnvironmentOptions, zatcaInvoiceTypeOptions } from './zatca-choices.ts'

/**
 * The country is left out because it is not edited: configOf puts in 'SA' itself.
 */
type Address = Omit<ZatcaConfig['national_address'], 'country'>
/**
 * The address fields sit on the same level as the rest, so that each input can be bound by a
 * single field name.
 */
type UnitValues = Omit<ZatcaConfig, 'national_address'> & Address

/** What was typed and is not saved: the page keeps it while another of its tabs is open. */
export interface UnitDraft {
  /**
   * Holds only the fields that differ from the stored values, not the whole form.
   */
  draft: Partial<UnitValues>
  onDraft: (draft: Partial<UnitValues>) => void
}

/**
 * Used both as the starting value and by configOf when the field was left blank, so the unit name
 * is not sent empty.
 */
const mainBranch = 'الفرع الرئيسي'

/**
 * The order matters: the saved values are spread last and win over the defaults. A store without a
 * device starts with the name and numbers from its general settings, in the mock environment and
 * with an empty address.
 */
function startValues(settings: Readonly<Record<string, string>>, summary: ZatcaStatusSummary): UnitValues {
  return {
    organization_name: settings.business_name ?? '',
    organization_unit: mainBranch,
    vat_number: storeSetting('tax_number', settings),
    cr_number: settings.cr_number ?? '',
    invoice_type_flag: '1100',
    environment: 'mock',
    city: '',
    district: '',
    street: '',
    building_no: '',
    additional_no: '',
    postal_code: '',
    ...savedValues(summary),
  }
}

/** What the server keeps of the unit; what it has no value for stays as it is typed. */
function savedValues({ device }: ZatcaStatusSummary): Partial<UnitValues> {
  // Without a device nothing is known, and the empty object lets the defaults or the typed values
  // stand.
  if (!device) return {}
  const { national_address, ...unit } = device
  // Brings the nested address up to the level of the other fields, which is the shape the form
  // uses.
  const known: Record<string, unknown> = { ...unit, ...national_address }
  // Picks out the editable fields, since the device also carries others, such as its serial number
  // and certificate flags. The satisfies clause rejects a misspelt name but does not notice a
  // missing one: a field added to UnitValues has to be added here by hand, or its saved value will
  // not reach the form.
  const fields = [
    'organization_name',
    'organization_unit',
    'vat_number',
    'cr_number',
    'invoice_type_flag',
    'environment',
    'city',
    'district',
    'street',
    'building_no',
    'additional_no',
    'postal_code',
  ] satisfies (keyof UnitValues)[]
  // An empty value gives no entry at all, rather than an entry that would blank the field. With
  // city '' and street 'A' the result is { street: 'A' }, and the city keeps what it had.
  return Object.fromEntries(fields.flatMap((field) => (known[field] ? [[field, known[field]]] : [])))
}

/**
 * The one place where form values become what is sent. Validation runs on its result too, so the
 * values checked are the values saved, and spaces around a name cause no fault.
 */
const configOf = (values: UnitValues): ZatcaConfig => ({
  organization_name: values.organization_name.trim(),
  organization_unit: values.organization_unit.trim() || mainBranch,
  vat_number: plainDigits(values.vat_number),
  cr_number: plainDigits(values.cr_number),
  invoice_type_flag: values.invoice_type_flag,
  environment: values.environment,
  national_address: {
    country: 'SA',
    city: values.city.trim(),
    district: values.district.trim(),
    street: values.street.trim(),
    building_no: plainDigits(values.building_no),
    additional_no: plainDigits(values.additional_no),
    postal_code: plainDigits(values.postal_code),
  },
})

/**
 * Only ever displayed, as placeholder, in the help text and in the error message. The code that is
 * sent comes from the input alone.
 */
const sampleCode = '907518'

export interface ZatcaUnitFormProps extends UnitDraft {
  summary: ZatcaStatusSummary
  /** Reads status and documents again. */
  reload: () => Promise<unknown>
}

/** The organisation as the authority knows it, and the certificate that its documents are signed with. */
export function ZatcaUnitForm({ summary, reload, draft, onDraft }: ZatcaUnitFormProps) {
  const api = useApi()
  const settings = useAppStore((state) => state.settings)
  // The input runs through normalizeDigits, loses whatever is not a digit and is cut to six
  // characters: "12 34-567" ends up as "123456". That is why checking the length is enough before
  // onboarding.
  const [code, setCode] = useState('')
  // The baseline that typed values are compared with. It is computed on the first render only: a
  // newer summary from a reload does not change it, so typing is not overwritten. Later changes
  // come through showSaved.
  const [stored, setStored] = useState(() => startValues(settings, summary))
  // The draft goes over the stored values, which brings unsaved typing back when the owner returns
  // to this tab.
  const form = useForm<UnitValues>(
    () => ({ ...stored, ...draft }),
    (values) => {
      const config = configOf(values)
      // The VAT number comes first: while it is faulty only that fault is reported, and the other
      // fields are checked once it is valid.
      return isSaudiVatNumber(config.vat_number) ? productionFaults(config) : vatNumberFault
    },
  )
  const { onboarded, device } = summary

  const { values } = form
  // An effect event calls the latest onDraft without being a dependency. Were onDraft listed
  // below, a parent passing a new function on each render would set the effect off each time, and
  // storing the draft could render the parent again.
  const keepDraft = useEffectEvent(onDraft)
  useEffect(() => {
    const fields = Object.keys(values) as (keyof UnitValues)[]
    // With 'A' stored as city, typing 'B' makes the draft { city: 'B' }, and typing 'A' again
    // empties it.
    const typed = fields.filter((field) => values[field] !== stored[field])
    keepDraft(Object.fromEntries(typed.map((field) => [field, values[field]])))
  }, [values, stored])

  function isReady(): boolean {
    if (form.check()) return true
    // The faults stand under their fields, which may be out of sight.
    if (isSaudiVatNumber(plainDigits(form.values.vat_number))) toast.error(unitIncompleteText)
    return false
  }

  // Form and baseline have to move together. If only the form were set, values just saved would
  // still count as unsaved and go back into the draft. Fields that the server returns empty keep
  // their typed value in both.
  async function showSaved(saved: ZatcaStatusSummary): Promise<void> {
    form.set(savedValues(saved))
    setStored({ ...values, ...savedValues(saved) })
    await reload()
  }

  async function saveUnit(): Promise<void> {
    await showSaved(await zatcaService.saveConfig(api, configOf(form.values)))
    // The server has written name and numbers into the store's settings. The unit is saved even if they can't be read now:
    // the page has them after its next start.
    await storeSettings.reload(api).catch(() => undefined)
  }

  const save = useAction({
    call: saveUnit,
    success: 'تم حفظ بيانات المنشأة والعنوان الوطني لزاتكا',
    onError: showFailure('تعذّر حفظ إعدادات زاتكا'),
  })
  const onboard = useAction({
    call: async () => {
      // The unit is saved first so that the certificate is requested for what is on screen. If
      // saving fails, the code is not sent. If onboarding fails after that, the unit stays saved
      // and the code stays in its field, as it is cleared only on success.
      await saveUnit()
      await showSaved(await zatcaService.onboard(api, code))
      setCode('')
    },
    success: 'تم إصدار وتفعيل شهادة التشفير الرقمية (CSID) بنجاح — الفواتير تُوقَّع تلقائياً الآن',
    onError: showFailure('فشل ربط شهادة زاتكا'),
  })
  const reset = useAction({
    confirm: () => ({
      title: 'إعادة ضبط شهادة زاتكا لهذا المتجر',
      body: 'سيتم إلغاء الشهادة الحالية على هذا المتجر فقط لإتاحة ربط شهادة جديدة برمز OTP جديد (مثلاً للانتقال من المحاكاة إلى الإنتاج الفعلي). سجل الفواتير السابقة يبقى محفوظاً.',
      confirmLabel: 'نعم، إعادة ضبط الشهادة',
      danger: true,
    }),
    // Sends the environment now chosen in the form, even if it has not been saved, which is how
    // the owner moves from one environment to another.
    call: async () => showSaved(await zatcaService.resetOnboarding(api, form.values.environment)),
    success: 'تمت إعادة ضبط وحدة زاتكا — يمكنك الآن اختيار البيئة وإدخال رمز OTP الجديد',
    onError: showFailure('تعذّرت إعادة ضبط الشهادة'),
  })

  function pressSave(): void {
    if (!isReady()) return
    // The name is tested apart from the form's own check and reported by toast. One made of spaces
    // counts as missing.
    if (form.values.organization_name.trim()) void save.run()
    else toast.error('أدخل الاسم الرسمي للمنشأة كما في شهادة ضريبة القيمة المضافة')
  }

  function pressOnboard(): void {
    if (!isReady()) return
    if (code.length === 6) void onboard.run()
    else toast.error(`أدخل رمز التحقق المكوّن من 6 أرقام (في بيئة المطورين التجريبية استخدم ${sampleCode})`)
  }

  // Spread into each numeric input. The const assertion keeps 'numeric' a literal type, which the
  // inputMode prop requires.
  const number = { ltr: true, inputMode: 'numeric' } as const
  return (
    <>
      <SectionCard icon="domain" title="١) بيانات المنشأة والعنوان الوطني السعودي" tone="info">
        <NoticeBox>
          تُدرج هذه الحقول نصّياً داخل ملف الفاتورة الإلكترونية XML (UBL 2.1) وشهادة التشفير <bdi>secp256k1</bdi>{' '}
          وتنعكس تلقائياً على ترويسة إيصال الطباعة الحراري.
        </NoticeBox>
        <div className="grid gap-4 md:grid-cols-2">
          <TextField label="الاسم الرسمي للمنشأة *" {...form.field('organization_name')} />
          <TextField label="الفرع / الوحدة التنظيمية" {...form.field('organization_unit')} />
          <TextField
            label="الرقم الضريبي (15 رقماً يبدأ وينتهي بـ 3) *"
            placeholder="300000000000003"
            {...number}
            {...form.field('vat_number')}
          />
          <TextField
            label="رقم السجل التجاري (CRN)"
            placeholder="1010000000"
            {...number}
            {...form.field('cr_number')}
          />
          <SelectField
            label="نوع الفواتير المصدرة"
            options={zatcaInvoiceTypeOptions}
            {...form.field('invoice_type_flag')}
          />
          <SelectField label="بيئة الربط" options={zatcaEnvironmentOptions} {...form.field('environment')} />
        </div>
        <SectionHeading>العنوان الوطني المختصر والتفصيلي</SectionHeading>
        <div className="grid gap-4 sm:grid-cols-2 md:grid-cols-3">
          <TextField label="المدينة *" {...form.field('city')} />
          <TextField label="الحي *" {...form.field('district')} />
          <TextField label="الشارع *" {...form.field('street')} />
          <TextField label="رقم المبنى (4 أرقام)" {...number} {...form.field('building_no')} />
          <TextField label="الرقم الإضافي (4 أرقام)" {...number} {...form.field('additional_no')} />
          <TextField label="الرمز البريدي (5 أرقام)" {...number} {...form.field('postal_code')} />
        </div>
        <Button variant="primary" className="self-start" loading={save.busy} onClick={pressSave}>
          حفظ إعدادات المنشأة والعنوان الوطني
        </Button>
      </SectionCard>

      <SectionCard
        icon="vpn_key"
        title="٢) إصدار وتفعيل شهادة التوقيع الرقمي (CSID Onboarding)"
        tone="violet"
      >
        <p className="text-secondary text-sm">
          بعد حفظ بيانات المنشأة أعلاه، أدخل رمز التفعيل المؤقت (OTP من 6 أرقام) الصادر من منصة «فاتورة»
          لتوليد المفتاح الخاص ECDSA secp256k1 وطلب شهادة الامتثال ثم شهادة الإنتاج آلياً. في بيئة المحاكاة
          المحلية (Mock) يقبل النظام أي رمز من 6 أرقام مثل <b className="num">{sampleCode}</b>.
        </p>
        {onboarded && device && (
          <div className="flex flex-col gap-1 text-sm">
            <p>
              المعرّف المشترك للشهادة (CN): <Code>{device.common_name}</Code>
            </p>
            <p>
              حالة الشهادات: {device.has_compliance_csid ? 'امتثال ✔' : '—'} ·{' '}
              {device.has_production_csid ? 'إنتاج CSID ✔' : '—'}
            </p>
            <p>
              آخر بصمة سلسلة سابقة (PIH): <Code>{device.last_pih || '—'}</Code>
            </p>
          </div>
        )}
        <TextField
          label="رمز التفعيل لمرة واحدة (OTP — 6 أرقام)"
          placeholder={sampleCode}
          autoComplete="one-time-code"
          className="max-w-xs"
          {...number}
          value={code}
          onChange={(event) => setCode(normalizeDigits(event.target.value).replace(/\D/g, '').slice(0, 6))}
          onKeyDown={(event) => {
            if (event.key !== 'Enter') return
            // The page around it would save its own settings.
            event.preventDefault()
            // Takes the same path as the button, so Enter cannot skip the checks.
            pressOnboard()
          }}
        />
        <div className="flex flex-wrap gap-2">
          <Button variant="primary" loading={onboard.busy} onClick={pressOnboard}>
            {onboarded ? 'تجديد / إعادة ربط شهادة CSID' : 'ربط وتفعيل شهادة زاتكا (CSID)'}
          </Button>
          {onboarded && (
            <Button variant="danger" loading={reset.busy} onClick={() => void reset.run()}>
              إعادة ضبط الشهادة / تغيير البيئة
            </Button>
          )}
        </div>
      </SectionCard>
    </>
  )
}

const Code = ({ children }: { children: string }) => (
  <span className="num whitespace-normal break-all font-mono text-xs">{children}</span>
)
