import { writeStoredText } from '#src/core/browser-storage.ts'
import { type PrintTransport, useDevicePrefs } from '#src/core/device-prefs.ts'
import { deviceSettingsTable } from '#src/core/settings/device-settings-table.ts'
import { intOrDefault } from '#src/core/settings/setting-kinds.ts'
import { deviceSettingKey } from '#src/domain/settings/store-settings.ts'
import { coarsePaperWidth } from '#src/print/escpos.ts'
import type { SettingsForm } from './settings-form.ts'

type DeviceKey = keyof typeof deviceSettingsTable

/** The settings form's part about paper. All but the first two belong to this device. */
export type PrinterForm = Pick<SettingsForm, 'paper_size' | 'backdate_sales_enabled' | DeviceKey>

export interface PrinterFields {
  form: PrinterForm
  /** Changes the form. What belongs to this device takes effect at once, through `applyDevicePrintSettings`. */
  set: <Key extends keyof PrinterForm>(key: Key, value: PrinterForm[Key]) => void
}

const printTransports: readonly PrintTransport[] = [
  'browser',
  'bridge',
  'usb',
  'bluetooth',
  'serial',
  'escpos',
]

/** From now on this device prints as the form says, saved or not. */
export function applyDevicePrintSettings(form: PrinterForm): void {
  const device = useDevicePrefs.getState()
  const { printer_ip, printer_port } = deviceSettingsTable
  device.setAutoPrint(form.auto_print)
  device.setPrintTransport(printTransports.find((known) => known === form.print_transport) ?? 'browser')
  device.setPaperWidth([58, coarsePaperWidth].find((width) => String(width) === form.paper_width_mm) ?? 80)
  device.setOpenCashDrawer(form.open_cash_drawer)
  device.setPrintBridgeUrl(form.print_bridge_url)
  device.setPrinterName(form.printer_name)
  device.setPrinterIp(printer_ip.text(form.printer_ip))
  device.setPrinterPort(Number(printer_port.text(form.printer_port)))
  device.setSerialBaudRate(intOrDefault(form.serial_baud_rate, 9600))
  for (const key of Object.keys(deviceSettingsTable) as DeviceKey[]) {
    const text: (typed: never) => string = deviceSettingsTable[key].text
    // A device that keeps nothing prints so until the page is closed.
    writeStoredText(deviceSettingKey(key), text(form[key] as never))
  }
}
