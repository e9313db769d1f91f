/*
 * Shows the controls for paper and for how this device prints, and lets the user try them out
 * without saving. Each control hands its new value to `set` and is drawn from `form`, so the tab
 * keeps no copy of the form. The chosen print method decides which further fields and which block
 * appear below it. The two buttons apply the form to the device first, then record the drawer and
 * print or send the pulse.
 */
import type { ReactNode } from 'react'
import { useAppStore } from '#src/core/app-store.ts'
import type { PrintTransport } from '#src/core/device-prefs.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { useApi } from '#src/core/runtime.tsx'
import { storeSettingsTable } from '#src/core/settings/store-settings-table.ts'
import { recordDrawer, recordPrintedDrawer } from '#src/print/drawer-log.ts'
import { coarsePaperWidth } from '#src/print/escpos.ts'
import { kickDrawerByTransport, printTestReceipt } from '#src/print/print-sale.ts'
import { hasWebBluetooth } from '#src/print/transports/bluetooth.ts'
import { hasNativeHardware } from '#src/print/transports/native-hardware.ts'
import { hasWebSerial } from '#src/print/transports/serial-port.ts'
import { hasWebUsb } from '#src/print/transports/usb-printer.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { SelectField, ToggleSwitch } from '#src/ui/fields.tsx'
import { NoticeBox } from '#src/ui/notice.tsx'
import { RadioRows } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { PrintAgentBlock } from './print-agent-block.tsx'
import { BluetoothBlock, BrowserBlock, SerialBlock, UsbBlock } from './printer-pairing.tsx'
import { applyDevicePrintSettings, type PrinterFields } from './printer-settings.ts'

/**
 * Both views come from the page's one form: `form` has typed values for the controls, while
 * `settings` has texts that can be laid over the saved ones.
 */
export interface PrinterTabProps extends PrinterFields {
  /** Every setting as the whole form would save it: the test receipt is printed with what is on the screen. */
  settings: Readonly<Record<string, string>>
}

/**
 * Built once at load from the options of `paper_size`, so a size added to that table appears here
 * without further work. JavaScript lists whole-number keys such as '58' and '80' in ascending
 * order, whatever order the table has.
 */
const paperSizes = Object.entries(storeSettingsTable.paper_size.options).map(([value, label]) => ({
  value,
  label,
}))

interface PrintTransportOption {
  value: PrintTransport
  /**
   * A node rather than a string, because Latin text such as the kiosk switch needs a `bdi` to keep
   * its left-to-right order inside the Arabic.
   */
  label: ReactNode
  icon: IconName
  description: ReactNode
  /**
   * When false, the row's hint gains a note that this browser lacks support. The row can still be
   * chosen: support is told, not enforced.
   */
  isSupported: boolean
}

/**
 * A function rather than a constant, so the support checks run when the tab renders and not when
 * the module loads. A value offered here must also stand in `printTransports` of
 * printer-settings.ts; one missing there would stay in the form while the device printed as
 * 'browser'.
 */
const printTransportOptions = (): readonly PrintTransportOption[] => [
  {
    value: 'browser',
    label: (
      <>
        المتصفح (مع دعم الطباعة الصامتة التلقائية <bdi dir="ltr">--kiosk-printing</bdi>)
      </>
    ),
    icon: 'print',
    description:
      'يعمل في كل المتصفحات؛ ومع اختصار الكاشير الصامت يطبع تلقائياً على الطابعة الافتراضية بلا نافذة معاينة',
    isSupported: true,
  },
  {
    value: 'bridge',
    label: 'وكيل الطباعة الصامتة (تحديد أي طابعة USB/ويندوز أو شبكة + درج النقدية)',
    icon: 'print',
    description:
      'اختر طابعتك من قائمة طابعات الجهاز أو عبر IP ليطبع النظام تلقائياً وبصمت تام فور إتمام البيع',
    isSupported: true,
  },
  {
    value: 'usb',
    label: 'كابل USB مباشر (WebUSB)',
    icon: 'usb',
    description: 'ربط مباشر لمرة واحدة بالطابعة الحرارية عبر WebUSB في Chrome/Edge',
    isSupported: hasWebUsb(),
  },
  {
    value: 'bluetooth',
    label: 'بلوتوث (طابعة حرارية)',
    icon: 'wifi',
    description: 'طابعة حرارية بلوتوث (BLE) — على الحاسوب في Chrome/Edge وعلى أندرويد في Chrome',
    isSupported: hasWebBluetooth() || hasNativeHardware(),
  },
  {
    value: 'serial',
    label: 'منفذ تسلسلي (USB/COM)',
    icon: 'swap',
    description: 'ربط مباشر بمنفذ الطابعة الحرارية USB/COM في Chrome/Edge',
    isSupported: hasWebSerial(),
  },
  {
    value: 'escpos',
    label: 'ملف ESC/POS خام',
    icon: 'download',
    description: (
      <>
        تنزيل بايتات الإيصال الحراري كملف <bdi dir="ltr">.escpos.bin</bdi>
      </>
    ),
    isSupported: true,
  },
]

/**
 * These values must match the widths that `applyDevicePrintSettings` looks for, since it turns
 * every text other than '58' and the coarse width into 80. Two rows are labelled 80 mm and differ
 * in their dots, 576 against 512, so the coarse one needs a number of its own to be told apart.
 */
const paperWidthOptions = [
  { value: '58', label: '58 مم — 384 نقطة' },
  { value: '80', label: '80 مم — 576 نقطة' },
  { value: String(coarsePaperWidth), label: '80 مم — 512 نقطة' },
]

/**
 * Texts, because the form holds the rate as a text and the select compares it as one;
 * `applyDevicePrintSettings` turns it into a number.
 */
const serialBaudRates = ['9600', '19200', '38400', '57600', '115200']

/** How this device prints, and what is printed on. */
export function PrinterTab({ form, set, settings }: PrinterTabProps) {
  const api = useApi()
  // `void` lets the drawer record run on its own, so the receipt does not wait for it. The
  // screen's texts are spread last and win: an unsaved paper size of '58' is used over a saved
  // '80', while saved keys that the form does not have still come through. `getState` reads the
  // saved settings at the moment of the press, without drawing the tab again whenever they change.
  const testPrint = useAction({
    call: () => {
      applyDevicePrintSettings(form)
      void recordPrintedDrawer(api, 'إيصال اختبار')
      const { settings: saved, currency } = useAppStore.getState()
      return printTestReceipt({ ...saved, ...settings }, currency, settings.business_name ?? '')
    },
    success: 'تم إرسال إيصال الاختبار بنجاح',
    failure: 'تعذّرت طباعة الاختبار',
  })
  // `kickDrawerByTransport` takes no arguments, so the print method on the screen can reach it
  // only through the device preferences. That is why the form is applied before it is called.
  const kick = useAction({
    call: () => {
      applyDevicePrintSettings(form)
      void recordDrawer(api, 'من إعدادات الطابعة')
      return kickDrawerByTransport()
    },
    success: 'تم إرسال نبضة فتح درج النقدية',
    failure: 'تعذّر فتح درج النقدية',
  })
  const transports = printTransportOptions()
  // A stored text that names none of the methods, such as 'fax', gives null: no row is marked and
  // no method's block appears until the user picks one.
  const transport = transports.find(({ value }) => value === form.print_transport)?.value ?? null

  // Each block is tied to one value of `transport`, so at most one is mounted at a time; 'escpos'
  // has none, as it only downloads a file. The thermal paper width is hidden for 'browser', and
  // the port speed shows for 'serial' alone. A new print method therefore needs its row above and,
  // if it has to be set up, a block here.
  return (
    <div className="flex flex-col gap-4">
      <SectionCard icon="print" title="الطابعة">
        <NoticeBox>
          الطباعة في النسخة السحابية تتم من المتصفح: حوار الطباعة القياسي، أو طابعة حرارية عبر بلوتوث/USB بإذن
          المتصفح — اختر الطريقة في بطاقة «الطباعة من المتصفح» أدناه. لا حاجة لعنوان IP أو تعريفات طابعة.
        </NoticeBox>
        <SelectField
          label="حجم ورق الطابعة"
          options={paperSizes}
          value={form.paper_size}
          onChange={(event) => set('paper_size', event.target.value)}
          className="sm:max-w-sm"
        />
        <div className="grid gap-x-8 gap-y-2 lg:grid-cols-2">
          <ToggleSwitch
            label="طباعة تلقائية بعد البيع"
            hint="طباعة الفاتورة تلقائياً بدون تأكيد"
            checked={form.auto_print}
            onChange={(on) => set('auto_print', on)}
          />
          <ToggleSwitch
            label="فتح درج النقدية تلقائياً (ESC p)"
            hint="إرسال نبضة فتح درج النقدية مع طباعة الإيصال عبر وكيل الطباعة أو USB أو المنفذ التسلسلي"
            checked={form.open_cash_drawer}
            onChange={(on) => set('open_cash_drawer', on)}
          />
          <ToggleSwitch
            label="تحديد يوم البيع في الكاشير"
            hint="يظهر حقل التاريخ في شاشة الدفع فيسجّل الكاشير بيع يوم سابق أو قادم. الفواتير والقيود المحاسبية تُسجَّل بالتاريخ المختار."
            checked={form.backdate_sales_enabled}
            onChange={(on) => set('backdate_sales_enabled', on)}
          />
        </div>
      </SectionCard>

      <SectionCard icon="devices" title="الطباعة من المتصفح">
        <p className="text-secondary text-sm">
          اطبع الفواتير مباشرة على طابعة حرارية عبر وكيل الطباعة الصامتة للشبكة (TCP 9100)، أو كابل USB، أو
          البلوتوث، أو المنفذ التسلسلي (ESC/POS نقطي بخط عربي سليم)، أو عبر حوار طباعة المتصفح.
        </p>
        <RadioRows
          label="طريقة الطباعة"
          className="lg:grid-cols-2"
          value={transport}
          onChange={(value) => set('print_transport', value)}
          options={transports.map(({ value, label, icon, description, isSupported }) => ({
            value,
            label,
            icon,
            hint: isSupported ? description : <>{description} — غير مدعوم في هذا المتصفح</>,
          }))}
        />
        {transport !== 'browser' && (
          <div className="grid gap-4 sm:grid-cols-2">
            <SelectField
              label="عرض الورق الحراري"
              options={paperWidthOptions}
              value={form.paper_width_mm}
              onChange={(event) => set('paper_width_mm', event.target.value)}
            />
            {transport === 'serial' && (
              <SelectField
                label="سرعة المنفذ (بود)"
                options={serialBaudRates.map((rate) => ({ value: rate, label: rate }))}
                value={serialBaudRates.includes(form.serial_baud_rate) ? form.serial_baud_rate : '9600'}
                onChange={(event) => set('serial_baud_rate', event.target.value)}
              />
            )}
          </div>
        )}
        {transport === 'browser' && <BrowserBlock autoPrint={form.auto_print} />}
        {transport === 'bridge' && <PrintAgentBlock form={form} set={set} />}
        {transport === 'usb' && <UsbBlock />}
        {transport === 'bluetooth' && <BluetoothBlock />}
        {transport === 'serial' && <SerialBlock />}
        <div className="flex flex-wrap gap-2">
          <Button variant="primary" icon="print" loading={testPrint.busy} onClick={() => testPrint.run()}>
            اختبار الطباعة
          </Button>
          <Button icon="point_of_sale" loading={kick.busy} onClick={() => kick.run()}>
            فتح درج النقدية
          </Button>
        </div>
        <SilentPrintingHelp />
      </SectionCard>
    </div>
  )
}

/**
 * Fixed text that takes nothing from the form. It quotes labels of the controls above, such as the
 * automatic printing switch, so renaming one of those means changing the words here too. A
 * constant declared after `PrinterTab` works because it is read only when the tab renders, once
 * the module has run.
 */
const SilentPrintingHelp = () => (
  <NoticeBox tone="muted" icon="help_outline">
    <p className="font-bold">كيف تضبط الطباعة الصامتة التلقائية؟</p>
    <dl className="mt-1 [&>dd]:text-secondary [&>dt]:mt-2 [&>dt]:font-semibold">
      <dt>١) تحديد أي طابعة USB أو شبكة من قائمة الطابعات + درج النقدية</dt>
      <dd>
        اختر «وكيل الطباعة الصامتة»، نزّل المشغّل مرّة واحدة، ثم حدّد اسم طابعتك من قائمة «الطابعة المختارة» واضغط
        حفظ الإعدادات — سيطبع كل طلب بصمت تام ويفتح درج النقدية.
      </dd>
      <dt>٢) طباعة صامتة سريعة بدون أي برامج إضافية</dt>
      <dd>
        اختر «المتصفح»، فعّل «طباعة تلقائية بعد البيع»، واضبط طابعتك كافتراضية في ويندوز، ثم افتح الكاشير عبر
        «اختصار الكاشير الصامت <bdi dir="ltr">(.cmd)</bdi>» ليطبع فوراً بلا نافذة تأكيد.
      </dd>
      <dt>٣) ربط عتادي مباشر من المتصفح (WebUSB / COM)</dt>
      <dd>
        لطابعات الكابل المباشر في Chrome أو Edge، اختر WebUSB أو منفذ COM واضغط «اختيار وربط الطابعة» مرّة
        واحدة فقط ليحفظ المتصفح إذنها دائماً.
      </dd>
    </dl>
  </NoticeBox>
)
