/** What of the browser's serial ports is used here. */
interface SerialPort {
  open(options: { baudRate: number }): Promise<void>
  close(): Promise<void>
  readonly writable: WritableStream<Uint8Array> | null
}

interface SerialPorts {
  getPorts(): Promise<SerialPort[]>
  requestPort(): Promise<SerialPort>
}

const serialPorts = () => (navigator as { serial?: SerialPorts }).serial

export const hasWebSerial = (): boolean => serialPorts() !== undefined

export async function printRawViaSerial(
  bytes: Uint8Array,
  { baudRate = 0, promptNew = false }: { baudRate?: number; promptNew?: boolean } = {},
): Promise<void> {
  const ports = serialPorts()
  if (!ports) {
    throw new Error(
      'متصفحك لا يدعم منفذ الطابعة التسلسلي (Web Serial) — استخدم Chrome أو Edge أو وكيل الطباعة المحلي',
    )
  }
  const [granted] = promptNew ? [] : await ports.getPorts()
  const port = granted ?? (await ports.requestPort())
  await port.open({ baudRate: baudRate >= 1200 ? baudRate : 9600 })
  try {
    const writer = port.writable?.getWriter()
    if (!writer) throw new Error('المنفذ التسلسلي غير قابل للكتابة')
    try {
      for (let at = 0; at < bytes.length; at += 4096) await writer.write(bytes.slice(at, at + 4096))
    } finally {
      writer.releaseLock()
    }
  } finally {
    // What was written is on its way; a port that is gone is closed.
    await port.close().catch(() => undefined)
  }
}

export async function pairedSerialPortCount(): Promise<number> {
  const ports = await serialPorts()
    ?.getPorts()
    .catch(() => [])
  return ports?.length ?? 0
}

/** The browser remembers the choice. */
export async function pickSerialPort(): Promise<void> {
  const ports = serialPorts()
  if (!ports) throw new Error('متصفحك لا يدعم المنفذ التسلسلي (Web Serial) — استخدم Chrome أو Edge')
  await ports.requestPort()
}
