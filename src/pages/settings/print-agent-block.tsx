/*
 * Lets the user reach a print agent running on this computer and choose which printer it should
 * use. The hook asks the agent at the form's address for its health and then for its printers; the
 * block turns the answers into a badge, an install notice and a list of choices. Printer name,
 * agent address, IP and port are written to the form through set, while health and the printer
 * list live only in the hook's state.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import {
  type AgentPrinter,
  bridgeHealth,
  bridgePrinters,
  type PrintAgentHealth,
} from '#src/print/transports/print-agent.ts'
import { downloadPrintAgentInstallerCmd } from '#src/print/windows-commands.ts'
import { Button } from '#src/ui/button.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { Badge, NoticeBox } from '#src/ui/notice.tsx'
import { toast } from '#src/ui/toast.tsx'
import type { PrinterFields } from './printer-settings.ts'
import { TransportBlock } from './transport-block.tsx'

/** The print agent on this computer, with its printers. */
export function PrintAgentBlock({ form, set }: PrinterFields) {
  const { health, printers, asking, refresh } = usePrintAgent(form.print_bridge_url)
  const downloadInstaller = () => {
    downloadPrintAgentInstallerCmd()
    toast.success('تم تنزيل مشغّل وكيل الطباعة الصامتة (install-vantu-print-agent.cmd)')
  }
  // health is null until the first answer, so the block starts out with the warning badge and the
  // install notice. The fields stay usable without an agent, which lets a wrong address be
  // corrected here.
  return (
    <TransportBlock
      title="إعدادات وكيل الطباعة الصامتة وتحديد الطابعة (vantu-print-agent)"
      badge={
        health?.ok ? (
          <Badge tone="success">{`متصل وجاهز (${health.version || '1.2'})`}</Badge>
        ) : (
          <Badge tone="warning">الوكيل غير مشغّل على هذا الجهاز</Badge>
        )
      }
    >
      {!health?.ok && (
        <NoticeBox tone="warning">
          <p className="font-semibold">
            لتشغيل الطباعة الصامتة وتحديد أي طابعة USB أو شبكة مثبّتة على جهاز الكاشير:
          </p>
          <p>
            نزّل مشغّل الوكيل مرّة واحدة وافتحه على جهاز الكاشير، ثم اضغط «تحديث الطابعات» لتظهر جميع طابعاتك هنا
            وتختار منها مباشرةً.
          </p>
          <Button icon="download" className="mt-2" onClick={downloadInstaller}>
            تنزيل مشغّل الطباعة الصامتة لويندوز <bdi dir="ltr">(.cmd)</bdi>
          </Button>
        </NoticeBox>
      )}
      <div className="flex flex-wrap items-end gap-2">
        <div className="min-w-0 flex-1 basis-72">
          <SelectField
            label="الطابعة المختارة للطباعة التلقائية الصامتة"
            value={form.printer_name}
            onChange={(event) => set('printer_name', event.target.value)}
            options={printerOptions(printers, form.printer_name)}
          />
        </div>
        <Button icon="refresh" loading={asking} onClick={refresh}>
          تحديث الطابعات
        </Button>
      </div>
      <div className="grid items-end gap-4 sm:grid-cols-2 xl:grid-cols-3">
        <TextField
          ltr
          label="عنوان الوكيل المحلي"
          value={form.print_bridge_url}
          onChange={(event) => set('print_bridge_url', event.target.value)}
        />
        <TextField
          ltr
          label="عنوان IP طابعة الشبكة (اختياري عند عدم اختيار طابعة ويندوز)"
          placeholder="192.168.1.200"
          value={form.printer_ip}
          onChange={(event) => set('printer_ip', event.target.value)}
        />
        <TextField
          ltr
          label="منفذ TCP"
          placeholder="9100"
          inputMode="numeric"
          value={form.printer_port}
          onChange={(event) => set('printer_port', event.target.value)}
        />
      </div>
    </TransportBlock>
  )
}

/** Asked when shown and whenever the address changes; only the newest question's answer counts. */
function usePrintAgent(url: string) {
  const [health, setHealth] = useState<PrintAgentHealth | null>(null)
  const [printers, setPrinters] = useState<readonly AgentPrinter[]>([])
  const [asking, setAsking] = useState(false)
  // Holds the token of the question now waited for, or null when none counts. A ref fits because
  // changing it must not cause a render.
  const newest = useRef<symbol>(null)

  // The empty dependency list keeps ask the same function between renders. The effect below
  // depends on it, so a new one each time would ask again after every state change.
  const ask = useCallback(async (address: string, forgets: boolean) => {
    // A fresh symbol differs even when the same address is asked twice, which comparing addresses
    // could not tell.
    const question = Symbol()
    newest.current = question
    setAsking(true)
    const answer = await bridgeHealth(address)
    // An overtaken question leaves without clearing asking, because the newer one now owns the
    // spinner and will clear it. The same check is repeated after the second wait.
    if (newest.current !== question) return
    setHealth(answer)
    const found = answer.ok ? await bridgePrinters(address) : null
    if (newest.current !== question) return
    // An empty list from the agent is still an answer and replaces the old one; null means no list
    // was obtained. In that case a pressed refresh empties the list, while an automatic question
    // keeps the printers already shown.
    if (found || forgets) setPrinters(found ?? [])
    setAsking(false)
  }, [])

  useEffect(() => {
    void ask(url, false)
    return () => {
      // Runs before the next address is asked and when the block goes away, so a late answer finds
      // no matching token and sets no state.
      newest.current = null
    }
  }, [ask, url])
  return { health, printers, asking, refresh: () => ask(url, true) }
}

function printerOptions(printers: readonly AgentPrinter[], chosen: string) {
  // Says whether the chosen value already has an entry, counting the two fixed ones. With 'POS-80'
  // saved and the agent stopped, printers is empty and this is false, so the name gets an entry of
  // its own below; otherwise the select would hold a value with no matching option.
  const isListed = !chosen || chosen === '__default__' || printers.some(({ name }) => name === chosen)
  // The empty value is a real choice here: print straight to the network printer's IP instead of
  // through a Windows printer.
  return [
    { value: '__default__', label: 'الطابعة الافتراضية للنظام (تلقائي — USB أو معرفة على ويندوز)' },
    ...printers.map(({ name, isDefault, portName, offline }) => ({
      value: name,
      label: `${name}${isDefault ? ' (افتراضية)' : ''}${portName && ` — ${portName}`}${offline ? ' [غير متصلة]' : ''}`,
    })),
    ...(isListed ? [] : [{ value: chosen, label: `${chosen} (محفوظة على هذا الجهاز)` }]),
    { value: '', label: 'طابعة شبكة مباشرة عبر عنوان IP (TCP Raw 9100)' },
  ]
}
