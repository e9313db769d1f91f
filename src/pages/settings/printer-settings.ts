import { writeStoredText } from '#src/core/browser-storage.ts'
import { defaultPrintBridgeUrl, type PrintTransport, useDevicePrefs } from '#src/core/device-prefs.ts'
import { normalizeDigits } from '#src/core/numbers.ts'
import { deviceSettingKey, isDeviceLocalSetting, storeSettings } from '#src/domain/settings/store-settings.ts'

/** The settings form's part about paper. Numbers are texts as typed; all but two belong to this device. */
export interface PrinterForm {
  /** Of the store. */
  paper_size: string
  /** Of the store. */
  backdate_sales_enabled: boolean
  auto_print: boolean
  print_transport: string
  paper_width_mm: string
  serial_baud_rate: string
  open_cash_drawer: boolean
  print_bridge_url: string
  printer_name: string
  printer_ip: string
  printer_port: string
}

export interface PrinterFields {
  form: PrinterForm
  /** Changes the form. What belongs to this device takes effect at once, through `applyDevicePrintSettings`. */
  set: <Key extends keyof PrinterForm>(key: Key, value: PrinterForm[Key]) => void
}

/**
 * What was never set here is what the device prints with: its preferences may have come from a recovery copy, and in the
 * desktop shell they begin with the shell's own printer.
 */
export function printerFormFromStore(settings: Readonly<Record<string, string | null>>): PrinterForm {
  const device = useDevicePrefs.getState()
  const flag = (on: boolean) => (on ? '1' : '0')
  const saved = (key: string, otherwise: string) => storeSettings.get(key) ?? otherwise
  const paperSize = settings.paper_size ?? '80'
  return {
    paper_size: paperSize,
    backdate_sales_enabled: settings.backdate_sales_enabled === '1',
    auto_print: saved('auto_print', flag(device.autoPrint)) === '1',
    print_transport: saved('print_transport', device.printTransport),
    paper_width_mm: saved('paper_width_mm', paperSize === '58' ? '58' : '80'),
    serial_baud_rate: saved('serial_baud_rate', String(device.serialBaudRate)),
    open_cash_drawer: saved('open_cash_drawer', flag(device.openCashDrawer)) === '1',
    print_bridge_url: saved('print_bridge_url', device.printBridgeUrl),
    printer_name: saved('printer_name', device.printerName),
    printer_ip: saved('printer_ip', device.printerIp),
    printer_port: saved('printer_port', String(device.printerPort)),
  }
}

/** As `storeSettings.setMany` takes them. */
export function printerFormToStore(form: PrinterForm): Record<keyof PrinterForm, string> {
  return {
    paper_size: form.paper_size,
    backdate_sales_enabled: form.backdate_sales_enabled ? '1' : '0',
    auto_print: form.auto_print ? '1' : '0',
    print_transport: form.print_transport,
    paper_width_mm: form.paper_width_mm,
    serial_baud_rate: form.serial_baud_rate,
    open_cash_drawer: form.open_cash_drawer ? '1' : '0',
    print_bridge_url: form.print_bridge_url.trim() || defaultPrintBridgeUrl,
    printer_name: form.printer_name.trim(),
    printer_ip: normalizeDigits(form.printer_ip).trim(),
    printer_port: String(leadingInteger(form.printer_port) ?? 9100),
  }
}

const leadingInteger = (text: string): number | null => {
  const value = Number.parseInt(normalizeDigits(text), 10)
  return Number.isNaN(value) ? null : value
}

const printTransports: readonly string[] = [
  'browser',
  'bridge',
  'usb',
  'bluetooth',
  'serial',
  'escpos',
] satisfies PrintTransport[]

/** From now on this device prints as the form says, saved or not. */
export function applyDevicePrintSettings(form: PrinterForm): void {
  const device = useDevicePrefs.getState()
  const saved = printerFormToStore(form)
  const isKnown = printTransports.includes(form.print_transport)
  device.setAutoPrint(form.auto_print)
  device.setPrintTransport(isKnown ? (form.print_transport as PrintTransport) : 'browser')
  device.setPaperWidth(form.paper_width_mm === '58' ? 58 : 80)
  device.setOpenCashDrawer(form.open_cash_drawer)
  device.setPrintBridgeUrl(form.print_bridge_url)
  device.setPrinterName(form.printer_name)
  device.setPrinterIp(saved.printer_ip)
  device.setPrinterPort(Number(saved.printer_port))
  device.setSerialBaudRate(leadingInteger(form.serial_baud_rate) || 9600)
  for (const [key, value] of Object.entries(saved)) {
    // A device that keeps nothing prints so until the page is closed.
    if (isDeviceLocalSetting(key)) writeStoredText(deviceSettingKey(key), value)
  }
}
