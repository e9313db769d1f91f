/*
 * Offers the ways to get silent printing without the agent: a Windows launcher for the browser,
 * and direct pairing over USB, serial port or Bluetooth. The USB and serial blocks first ask what
 * was paired earlier, then replace that answer with the result of a new pairing. The Bluetooth
 * block instead keeps its printer in the device preferences and has two routes, a scan where
 * native hardware is present and a browser pairing elsewhere. Pairing runs through useAction,
 * which supplies the busy state and the messages.
 */
import { useEffect, useState } from 'react'
import { useDevicePrefs } from '#src/core/device-prefs.ts'
import { escPosInitBytes } from '#src/print/escpos.ts'
import {
  listBluetoothPrinters,
  type NativeBluetoothPrinter,
  printRawViaBluetooth,
} from '#src/print/transports/bluetooth.ts'
import { hasNativeHardware, requestHardwarePermissions } from '#src/print/transports/native-hardware.ts'
import { pairedSerialPortCount, pickSerialPort } from '#src/print/transports/serial-port.ts'
import { pairedUsbPrinterName, pickUsbPrinter } from '#src/print/transports/usb-printer.ts'
import { downloadKioskLauncherCmd } from '#src/print/windows-commands.ts'
import { Button } from '#src/ui/button.tsx'
import { SelectField } from '#src/ui/fields.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { TransportBlock } from './transport-block.tsx'

export function BrowserBlock({ autoPrint }: { autoPrint: boolean }) {
  const download = () => {
    downloadKioskLauncherCmd()
    toast.success(
      'تم تنزيل اختصار الكاشير الصامت (vantu-silent-cashier.cmd) — افتحه للطباعة التلقائية بلا نوافذ',
    )
  }
  // autoPrint affects only the badge. The launcher can be downloaded either way, and the badge
  // reminds the user to turn on printing after a sale.
  return (
    <TransportBlock
      title="تفعيل الطباعة الصامتة التلقائية بدون نوافذ (لويندوز)"
      badge={
        autoPrint ? (
          <Badge tone="success">الطباعة التلقائية مفعّلة</Badge>
        ) : (
          <Badge>فعّل «طباعة تلقائية بعد البيع» أعلاه</Badge>
        )
      }
      text="لطباعة كل فاتورة تلقائياً فور تأكيد البيع دون ظهور نافذة معاينة المتصفح: اضبط طابعتك كطابعة افتراضية في إعدادات ويندوز، ثم نزّل اختصار الكاشير الصامت وشغّل منه النظام."
    >
      <Button icon="download" className="self-start" onClick={download}>
        تنزيل اختصار الكاشير الصامت <bdi dir="ltr">(.cmd)</bdi>
      </Button>
    </TransportBlock>
  )
}

/** What the browser remembers of an earlier choice, asked for when it is shown. */
function useRemembered<Value>(ask: () => Promise<Value>, atFirst: Value) {
  const [value, setValue] = useState(atFirst)
  useEffect(() => {
    // Belongs to this one run of the effect. Once cleanup has set it to false, an answer that
    // arrives late is dropped.
    let isShown = true
    void ask().then((answer) => isShown && setValue(answer))
    return () => {
      // Pass a function that stays the same between renders, as the imported ones used below do.
      // An inline arrow would be new each time and would ask again after every render.
      isShown = false
    }
  }, [ask])
  // The const assertion makes this a pair with its own type for each place; without it, callers
  // would get an array of either type.
  return [value, setValue] as const
}

export function UsbBlock() {
  const [printer, setPrinter] = useRemembered(pairedUsbPrinterName, null)
  const pair = useAction({
    call: pickUsbPrinter,
    // The label returned by pickUsbPrinter serves twice: in this message and, through onDone, as
    // the printer shown in the block, so no second query is needed.
    success: (label) => `تم ربط الطابعة (${label}) بنجاح`,
    failure: 'تعذّر ربط طابعة USB',
    onDone: setPrinter,
  })
  return (
    <TransportBlock
      title="ربط طابعة USB المباشرة (لمرة واحدة)"
      text={
        printer ? (
          <>
            الطابعة المربوطة حالياً: <Name>{printer}</Name> — جاهزة للطباعة التلقائية الصامتة
          </>
        ) : (
          'اضغط لاختيار الطابعة الحرارية ومنح المتصفح إذن الطباعة المباشرة'
        )
      }
    >
      <Button icon="usb" className="self-start" loading={pair.busy} onClick={() => pair.run()}>
        {printer ? 'تغيير طابعة USB' : 'اختيار وربط طابعة USB'}
      </Button>
    </TransportBlock>
  )
}

export function SerialBlock() {
  const [portCount, setPortCount] = useRemembered(pairedSerialPortCount, 0)
  const pair = useAction({
    // The text shows how many ports are paired, so they are counted afresh after the choice.
    // Adding one to the old number would go wrong if the user picked a port that was already
    // paired.
    call: async () => {
      await pickSerialPort()
      return pairedSerialPortCount()
    },
    success: 'تم ربط المنفذ التسلسلي للطابعة بنجاح',
    failure: 'تعذّر ربط المنفذ التسلسلي',
    onDone: setPortCount,
  })
  return (
    <TransportBlock
      title="ربط المنفذ التسلسلي للطابعة (USB/COM)"
      text={
        portCount > 0
          ? `تم ربط منفذ الطابعة التسلسلي (${portCount}) — جاهز للطباعة الصامتة`
          : 'اضغط لاختيار منفذ COM الخاص بالطابعة الحرارية لمرة واحدة'
      }
    >
      <Button icon="swap" className="self-start" loading={pair.busy} onClick={() => pair.run()}>
        {portCount > 0 ? 'تغيير منفذ الطابعة' : 'اختيار وربط منفذ COM'}
      </Button>
    </TransportBlock>
  )
}

export function BluetoothBlock() {
  const address = useDevicePrefs((device) => device.bluetoothAddress)
  const name = useDevicePrefs((device) => device.bluetoothName)
  const choose = useDevicePrefs((device) => device.setBluetoothPrinter)
  // Filled only by a scan and not kept, so the select is missing until the user searches again,
  // even though the chosen printer's name is still shown.
  const [printers, setPrinters] = useState<readonly NativeBluetoothPrinter[]>([])

  const scan = useAction({
    call: async () => {
      // Permission comes before listing, since the system may refuse to name paired devices
      // without it. The result of the request is not looked at; the listing goes ahead unless the
      // request throws.
      await requestHardwarePermissions('bluetooth')
      return listBluetoothPrinters()
    },
    failure: 'تعذّر فحص طابعات البلوتوث',
    onDone: (found) => {
      setPrinters(found)
      // Prefers the printer built into a Sunmi device over the first one found: for a list of [A,
      // inner] it takes inner. An empty list gives undefined, which leads to the advice to pair in
      // the phone's settings.
      const chosen = found.find(({ isSunmiInner }) => isSunmiInner) ?? found[0]
      if (!chosen) {
        toast.info('لا توجد طابعة بلوتوث مقترنة — اقترن بالطابعة من إعدادات بلوتوث الهاتف أولاً ثم اضغط بحث')
      } else if (!address) {
        // Reached only when no printer was chosen before. A later scan refreshes the list but
        // leaves an existing choice alone, so searching cannot silently move receipts to another
        // printer.
        choose(chosen.address, chosen.name)
        toast.success(`تم العثور على ${found.length} طابعة بلوتوث واختيار (${chosen.name})`)
      }
    },
  })
  const pair = useAction({
    // Pairing is done by sending the short initialising bytes with promptNew set, so the printer
    // is tried by a real transfer and not just picked.
    call: () => printRawViaBluetooth(escPosInitBytes, { promptNew: true }),
    success: 'تم إقران طابعة البلوتوث بنجاح',
    failure: 'تعذّر إقران طابعة البلوتوث',
    // 'web-ble' is a marker stored where a device address normally goes, so any code that reads
    // the address must know it. It also counts as a choice already made in the scan above.
    onDone: () => choose('web-ble', 'طابعة بلوتوث المتصفح'),
  })

  // Native hardware decides which button appears, so a user sees one route at a time. In the
  // select, a printer with an empty name is stored under its address, which keeps name filled; an
  // empty name would bring back the introductory text as if nothing were chosen.
  return (
    <TransportBlock
      title="إعداد وربط طابعة البلوتوث الحرارية (الهاتف / التابلت / Sunmi)"
      text={
        name ? (
          <>
            الطابعة المختارة: <Name>{name}</Name> ({address || 'مقترنة'})
          </>
        ) : (
          'يدعم طابعات البلوتوث الحرارية القياسية (Xprinter / Rongta / HPRT) وطابعة أجهزة Sunmi المدمجة'
        )
      }
    >
      {hasNativeHardware() ? (
        <Button icon="search" className="self-start" loading={scan.busy} onClick={() => scan.run()}>
          بحث ومنح إذن البلوتوث
        </Button>
      ) : (
        <Button icon="wifi" className="self-start" loading={pair.busy} onClick={() => pair.run()}>
          إقران طابعة بلوتوث
        </Button>
      )}
      {printers.length > 0 && (
        <SelectField
          label="اختر طابعة البلوتوث المقترنة"
          value={address}
          onChange={({ target: { value } }) =>
            choose(value, printers.find((printer) => printer.address === value)?.name || value)
          }
          options={printers.map((printer) => ({
            value: printer.address,
            label: `${printer.name} (${printer.address})${printer.isSunmiInner ? ' — طابعة الجهاز المدمجة' : ''}`,
          }))}
        />
      )}
    </TransportBlock>
  )
}
