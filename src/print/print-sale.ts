import { useAppStore } from '#src/core/app-store.ts'
import { type DevicePrefs, useDevicePrefs } from '#src/core/device-prefs.ts'
import type { Currency } from '#src/core/money.ts'
import { storeSetting } from '#src/core/settings/store-settings-table.ts'
import { printHtmlDocument } from '#src/ui/print-html.ts'
import { downloadBytes } from './download-bytes.ts'
import { drawerKickBytes } from './escpos.ts'
import { inPrintOrder } from './print-order.ts'
import { loadReceiptContext } from './receipt-context.ts'
import { buildReceiptDocument } from './receipt-html.ts'
import type { PrintSaleOptions, ReceiptContext, ReceiptModel } from './receipt-model.ts'
import { receiptToEscPos } from './receipt-raster.ts'
import { isThermalPaper } from './receipt-settings.ts'
import { printRawViaBluetooth } from './transports/bluetooth.ts'
import { hasNativeHardware } from './transports/native-hardware.ts'
import { type BridgeTarget, kickDrawer, printRawViaBridge } from './transports/print-agent.ts'
import { printRawViaSerial } from './transports/serial-port.ts'
import { printRawViaUsb } from './transports/usb-printer.ts'

/** The road that a receipt took. */
export type PrintRoad = 'bridge' | 'serial' | 'usb' | 'bluetooth' | 'escpos-file' | 'browser'

/**
 * Prints a sale's receipt on this device. Fails with a message for the user.
 *
 * The store's paper decides between a thermal job and a page, the device's how wide the thermal job is.
 */
export async function printSale(receipt: ReceiptModel, options: PrintSaleOptions): Promise<PrintRoad> {
  const device = useDevicePrefs.getState()
  const isThermal = isThermalPaper(storeSetting('paper_size', options.settings))
  if (isThermal && device.printTransport !== 'browser') {
    return inPrintOrder(async () => printThermal(receipt, await loadReceiptContext(receipt, options), device))
  }
  if (device.openCashDrawer) {
    // The receipt is printed whether or not there is an agent that opens the drawer.
    inPrintOrder(() => kickDrawer(agentTarget(device))).catch(() => undefined)
  }
  await printReceipt(receipt, await loadReceiptContext(receipt, options))
  return 'browser'
}

async function printThermal(
  receipt: ReceiptModel,
  context: ReceiptContext,
  device: DevicePrefs,
): Promise<PrintRoad> {
  const { openCashDrawer: openDrawer, paperWidthMm, bluetoothAddress: address } = device
  const job = (opensDrawer: boolean) =>
    receiptToEscPos(receipt, context, paperWidthMm, { openDrawer: opensDrawer })
  switch (device.printTransport) {
    case 'bridge':
      await printRawViaBridge(await job(false), { ...agentTarget(device), openDrawer })
      return 'bridge'
    case 'serial':
      await printRawViaSerial(await job(openDrawer), { baudRate: device.serialBaudRate })
      return 'serial'
    case 'usb':
      await printRawViaUsb(await job(openDrawer))
      return 'usb'
    case 'bluetooth':
      // The Android shell opens the drawer of the printer that it knows; a browser has only the job itself.
      await printRawViaBluetooth(await job(openDrawer && !(address && hasNativeHardware())), {
        address,
        openDrawer,
      })
      return 'bluetooth'
    default:
      downloadBytes(await job(openDrawer), escposFileName(receipt))
      return 'escpos-file'
  }
}

const agentTarget = ({ printBridgeUrl, printerName, printerIp, printerPort }: DevicePrefs): BridgeTarget => ({
  bridgeUrl: printBridgeUrl,
  printerName,
  printerHost: printerIp,
  printerPort,
})

const escposFileName = ({ invoiceNumber }: ReceiptModel) => `${invoiceNumber}.escpos.bin`

export function printReceipt(receipt: ReceiptModel, context: ReceiptContext): Promise<void> {
  const html = buildReceiptDocument(receipt, context)
  return printHtmlDocument(html, undefined, `Receipt-${receipt.invoiceNumber}`)
}

/** Saves what a thermal printer would get. */
export async function downloadSaleEscpos(receipt: ReceiptModel, options: PrintSaleOptions): Promise<void> {
  const { paperWidthMm, openCashDrawer: openDrawer } = useDevicePrefs.getState()
  const context = await loadReceiptContext(receipt, options)
  downloadBytes(
    await receiptToEscPos(receipt, context, paperWidthMm, { openDrawer }),
    escposFileName(receipt),
  )
}

/** Opens the cash drawer over the way that receipts take; a printer that the browser prints on is asked by the agent. */
export function kickDrawerByTransport(): Promise<void> {
  const device = useDevicePrefs.getState()
  return inPrintOrder(() => {
    switch (device.printTransport) {
      case 'serial':
        return printRawViaSerial(drawerKickBytes, { baudRate: device.serialBaudRate })
      case 'usb':
        return printRawViaUsb(drawerKickBytes)
      case 'bluetooth':
        return printRawViaBluetooth(drawerKickBytes, { address: device.bluetoothAddress })
      default:
        return kickDrawer(agentTarget(device))
    }
  })
}

export function printTestReceipt(
  settings: Readonly<Record<string, string>>,
  currency: Currency,
  businessName: string,
): Promise<PrintRoad> {
  const taxRate = storeSetting('tax_rate', settings, useAppStore.getState().tenant ?? undefined)
  const tax = Math.round(taxRate * 100) / 100
  return printSale(
    {
      invoiceNumber: 'TEST-0001',
      createdAt: new Date().toISOString(),
      customerId: null,
      customerName: 'عميل تجريبي',
      customerVat: null,
      subtotal: 100,
      discount: 0,
      tax,
      total: 100 + tax,
      paid: 100 + tax,
      changeAmount: 0,
      paymentMethod: 'cash',
      notes: null,
      dueDate: null,
      extraFee: 0,
      extraFeeLabel: null,
      prevBalance: null,
      meta: {},
      items: [
        {
          // untranslated: it stands on the receipt, where goods keep their names
          name: 'صنف اختبار الطباعة الحرارية',
          quantity: 1,
          unitPrice: 100,
          discount: 0,
          total: 100,
          unitName: null,
          serials: [],
          meta: {},
          taxRate,
          taxAmount: tax,
          zatcaCode: null,
          batches: [],
        },
      ],
    },
    { settings, currency, businessName: businessName || 'فانتو POS', templateOptions: null },
  )
}
