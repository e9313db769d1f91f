import type { QueryKey } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { Button } from './button.tsx'
import { DataTable, type DataTableColumn } from './data-table.tsx'
import { TextAreaField } from './fields.tsx'
import { FileField, readTextFile } from './file-field.tsx'
import { Modal } from './modal.tsx'
import { CheckRow } from './tick-rows.tsx'
import { toast } from './toast.tsx'
import { useAction } from './use-action.ts'

export interface CsvContent<Row> {
  rows: readonly Row[]
  /** What is wrong with the file as a whole. With rows it is a warning, without them nothing goes on. */
  error?: string | null
}

export interface CsvImportDialogProps<Row> {
  onClose: () => void
  title: string
  /** Which columns the text needs. */
  hint: string
  /** A head and a line, as they may look. */
  example: string
  read: (text: string) => CsvContent<Row>
  /** What people see before anything is written; without it the text is saved at once. */
  preview?: {
    title: string
    columns: readonly DataTableColumn<Row>[]
    rowKey: (row: Row) => string
    /** Why a row stays out. */
    problem: (row: Row) => string | null | undefined
    /** Under the title: how many rows will be made. */
    summary: (good: number, all: number, rows: readonly Row[]) => ReactNode
    /** What is said of a row without a problem. */
    ready?: string
    /** What saving these rows would bring along; it has to be ticked first. */
    consent?: (rows: readonly Row[]) => string | null
  }
  saveLabel?: string
  /** Gets the rows without a problem, and how many others there are. What it throws keeps the dialog open. */
  save: (rows: readonly Row[], skipped: number) => Promise<unknown>
  refresh?: readonly QueryKey[]
}

/** Many records from a spreadsheet: paste or choose a file, look at what it would do, save. */
export function CsvImportDialog<Row>(props: CsvImportDialogProps<Row>) {
  const { onClose, title, hint, example, read, preview, saveLabel = 'استيراد', save, refresh } = props
  const [text, setText] = useState('')
  const [rows, setRows] = useState<readonly Row[] | null>(null)
  const good = rows?.filter((row) => !preview?.problem(row)) ?? []
  const [agreed, setAgreed] = useState(false)
  const asked = preview?.consent?.(good)
  const action = useAction({
    call: (wanted: readonly Row[]) => save(wanted, (rows ?? wanted).length - wanted.length),
    refresh,
    onDone: onClose,
  })

  /** Rows that are being written can't be called back. */
  function leave(): void {
    if (!action.busy) onClose()
  }

  function goOn(): void {
    const content = read(text)
    if (content.error && content.rows.length === 0) toast.error(content.error)
    else {
      if (content.error) toast.warning(content.error)
      if (preview) {
        setRows(content.rows)
        setAgreed(false)
      } else void action.run(content.rows)
    }
  }

  if (preview && rows) {
    const { ready = 'سيُنشأ' } = preview
    const columns: DataTableColumn<Row>[] = [
      ...preview.columns,
      {
        key: 'problem',
        header: 'الحالة',
        cell: (row) => {
          const problem = preview.problem(row)
          return problem ? <span className="font-semibold text-danger">{problem}</span> : ready
        },
      },
    ]
    return (
      <Modal
        open
        size="lg"
        title={preview.title}
        onClose={leave}
        closeOnBackdrop={false}
        footer={
          <>
            <Button disabled={action.busy} onClick={() => setRows(null)}>
              إلغاء
            </Button>
            <Button
              variant="primary"
              loading={action.busy}
              disabled={good.length === 0 || (Boolean(asked) && !agreed)}
              onClick={() => void action.run(good)}
            >
              {saveLabel}
            </Button>
          </>
        }
      >
        <div className="mb-3 font-semibold text-sm">{preview.summary(good.length, rows.length, good)}</div>
        <DataTable rows={rows} columns={columns} rowKey={preview.rowKey} dense />
        {asked && <CheckRow label={asked} checked={agreed} onChange={setAgreed} />}
      </Modal>
    )
  }

  return (
    <Modal
      open
      size="lg"
      title={title}
      onClose={leave}
      closeOnBackdrop={!text.trim()}
      footer={
        <>
          <Button disabled={action.busy} onClick={onClose}>
            إلغاء
          </Button>
          <Button variant="primary" loading={action.busy} disabled={!text.trim()} onClick={goOn}>
            {preview ? 'معاينة' : saveLabel}
          </Button>
        </>
      }
    >
      <div className="flex flex-col gap-4">
        <p className="text-secondary text-sm">{hint}</p>
        <FileField
          label="ملف CSV"
          accept=".csv,.txt"
          hint="اختر الملف أو اسحبه إلى هنا"
          onFile={async (file) => setText(await readTextFile(file))}
        />
        <TextAreaField
          label="نص CSV"
          dir="auto"
          rows={8}
          spellCheck={false}
          placeholder={example}
          value={text}
          onChange={(event) => setText(event.target.value)}
        />
      </div>
    </Modal>
  )
}
