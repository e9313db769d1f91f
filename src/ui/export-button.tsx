import { useState } from 'react'
import { useBusinessName } from '#src/core/brand/business-name.ts'
import type { IconName } from '#src/core/icon-names.ts'
import { Button, type ButtonProps } from './button.tsx'
import type { ExportTable } from './csv.ts'
import { Icon } from './icon.tsx'
import { Modal } from './modal.tsx'
import { toast } from './toast.tsx'

export interface ExportButtonProps {
  /**
   * Asked when the button is pressed; nothing while there is nothing to export. A list that is read page by page
   * answers with a promise of all its rows: what is printed or saved is the whole list.
   */
  payload: () => ExportTable | null | undefined | Promise<ExportTable | null | undefined>
  disabled?: boolean
  label?: string
  size?: ButtonProps['size']
}

type Choice = 'pdf' | 'excel' | 'print'

const choices: readonly { key: Choice; label: string; icon: IconName; counts: boolean }[] = [
  { key: 'pdf', label: 'تصدير PDF', icon: 'print', counts: true },
  { key: 'excel', label: 'تصدير Excel', icon: 'grid', counts: true },
  { key: 'print', label: 'طباعة', icon: 'print', counts: false },
]

/** Saves or prints what a list or report shows at the moment of the press. */
export function ExportButton({ payload, disabled, label = 'تصدير', size = 'sm' }: ExportButtonProps) {
  const [table, setTable] = useState<ExportTable | null>(null)
  const [reading, setReading] = useState(false)
  const businessName = useBusinessName()

  async function open(): Promise<void> {
    setReading(true)
    try {
      const wanted = await payload()
      if (wanted && wanted.rows.length > 0) setTable(wanted)
      else toast.info('لا توجد بيانات للتصدير')
    } catch (failure) {
      toast.error(failure)
    } finally {
      setReading(false)
    }
  }

  async function choose(choice: Choice): Promise<void> {
    setTable(null)
    if (!table) return
    try {
      if (choice === 'excel') {
        const { exportCsv } = await import('./csv.ts')
        exportCsv(table)
        toast.success('تم تنزيل ملف Excel')
      } else {
        const { printReport } = await import('./report-print.ts')
        await printReport(table, businessName)
      }
    } catch {
      toast.error(failed[choice]) // The person can only try again: what broke says nothing to them.
    }
  }

  return (
    <>
      <Button
        size={size}
        icon="download"
        disabled={disabled}
        loading={reading}
        onClick={() => void open()}
        className="print:hidden"
      >
        {label}
      </Button>
      <Modal
        open={table !== null}
        onClose={() => setTable(null)}
        size="sm"
        title={table && `تصدير: ${table.title}`}
      >
        <div className="-mx-2 -my-1 divide-y divide-border">
          {choices.map(({ key, label: text, icon, counts }) => (
            <button
              key={key}
              type="button"
              onClick={() => void choose(key)}
              className="flex min-h-14 w-full items-center gap-3 px-2 py-2 text-start hover:bg-surface-variant"
            >
              <Icon name={icon} className="text-primary" />
              <span>
                <span className="block font-bold">{text}</span>
                {counts && !table?.isStatement && (
                  <span className="block text-secondary text-xs">{table?.rows.length} سجل</span>
                )}
              </span>
            </button>
          ))}
        </div>
      </Modal>
    </>
  )
}

const failed: Record<Choice, string> = {
  pdf: 'تعذّر تنزيل PDF',
  excel: 'تعذّر تنزيل ملف Excel',
  print: 'فشلت الطباعة',
}
