import { defaultPrintBridgeUrl, useDevicePrefs } from '../device-prefs.ts'
import { normalizeDigits } from '../numbers.ts'
import { type AnySetting, flag, intOrDefault, namedWords, words } from './setting-kinds.ts'
import { storeSetting } from './store-settings-table.ts'

const device = () => useDevicePrefs.getState()
const asFlag = (on: boolean) => (on ? '1' : '0')

/**
 * How this one device prints. These never reach the server and take effect at every change. What was never set here is
 * what the device prints with: a recovery copy or the desktop shell may have brought it.
 */
export const deviceSettingsTable = {
  auto_print: { ...flag('طباعة تلقائية بعد البيع'), usual: () => asFlag(device().autoPrint) },
  print_transport: { ...words('طريقة الطباعة'), usual: () => device().printTransport },
  paper_width_mm: {
    ...words('عرض الورق الحراري'),
    usual: (stored) => {
      const { paperWidthMm } = device()
      return paperWidthMm === 80 && storeSetting('paper_size', stored) === '58' ? '58' : String(paperWidthMm)
    },
  },
  serial_baud_rate: { ...words('سرعة المنفذ (بود)'), usual: () => String(device().serialBaudRate) },
  open_cash_drawer: { ...flag('فتح درج النقدية تلقائياً'), usual: () => asFlag(device().openCashDrawer) },
  print_bridge_url: {
    ...namedWords('عنوان وكيل الطباعة', () => device().printBridgeUrl),
    text: (typed) => typed.trim() || defaultPrintBridgeUrl,
  },
  printer_name: words('الطابعة المختارة', () => device().printerName),
  printer_ip: {
    ...words('عنوان الطابعة', () => device().printerIp),
    text: (typed) => normalizeDigits(typed).trim(),
  },
  printer_port: {
    ...words('منفذ الطابعة', () => String(device().printerPort)),
    text: (typed) => String(intOrDefault(typed, 9100)),
  },
} satisfies Record<string, AnySetting>
