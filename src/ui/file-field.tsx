import { type DragEvent, type ReactNode, useId, useRef, useState } from 'react'
import { Button, Spinner } from './button.tsx'
import { classNames } from './class-names.ts'
import { Icon, type IconProps } from './icon.tsx'
import { Name } from './name.tsx'
import { toast } from './toast.tsx'

export interface FileFieldProps {
  label: string
  /** As `.csv,.txt`. */
  accept?: string
  hint?: ReactNode
  /** The field is busy until the promise ends; what it throws is shown as a toast. */
  onFile: (file: File) => unknown
  disabled?: boolean
}

/** Takes one file, chosen or dropped. The same file can be chosen again after it was changed. */
export function FileField({ label, accept, hint, onFile, disabled = false }: FileFieldProps) {
  const id = useId()
  const [name, setName] = useState('')
  const [over, setOver] = useState(false)
  const { busy, take } = useTaking(async (file) => {
    await onFile(file)
    setName(file.name)
  })
  const closed = disabled || busy

  const drop = {
    onDragOver(event: DragEvent) {
      event.preventDefault()
      setOver(!closed)
    },
    onDragLeave: () => setOver(false),
    onDrop(event: DragEvent) {
      event.preventDefault()
      setOver(false)
      const file = event.dataTransfer.files[0]
      if (file && !closed) void take(file)
    },
  }

  return (
    <div className="flex min-w-0 flex-col gap-1">
      <input
        id={id}
        type="file"
        accept={accept}
        disabled={closed}
        onChange={(event) => {
          const file = event.target.files?.[0]
          event.target.value = ''
          if (file) void take(file)
        }}
        className="peer sr-only"
      />
      <label
        htmlFor={id}
        {...drop}
        className={classNames(
          'flex min-h-14 items-center gap-3 rounded-lg border border-dashed px-4 py-2 transition-colors peer-focus-visible:outline-2 peer-focus-visible:outline-offset-2 peer-focus-visible:outline-focus',
          over ? 'border-accent-ink bg-accent-light' : 'border-border-strong bg-surface',
          closed ? 'cursor-not-allowed opacity-60' : 'cursor-pointer hover:border-accent-ink',
        )}
      >
        {busy ? <Spinner /> : <Icon name="upload" className="text-primary" />}
        <span className="min-w-0 flex-1">
          <span className="block font-bold text-sm">{label}</span>
          <span className="block truncate text-secondary text-xs">{name ? <Name>{name}</Name> : hint}</span>
        </span>
      </label>
    </div>
  )
}

export interface PictureFieldProps {
  label: string
  /** The address of the picture, also a `data:` one. */
  value: string | null
  onChange: (value: string | null) => void
  /** Makes a file into what is kept: smaller, in the right form. What it throws is shown as a toast. */
  read: (file: File) => Promise<string>
  hint?: ReactNode
  /** Drawn while there is no picture. */
  icon?: IconProps['name']
}

export function PictureField({ label, value, onChange, read, hint, icon = 'image' }: PictureFieldProps) {
  const inputRef = useRef<HTMLInputElement>(null)
  const { busy, take } = useTaking(async (file) => onChange(await read(file)))
  return (
    <fieldset className="flex min-w-0 items-center gap-4">
      <legend className="field-label mb-1">{label}</legend>
      <span className="flex size-20 shrink-0 items-center justify-center overflow-hidden rounded-lg border border-border bg-surface-variant text-border-strong">
        {busy ? (
          <Spinner />
        ) : value ? (
          <img src={value} alt={label} className="size-full object-contain" />
        ) : (
          <Icon name={icon} size={28} />
        )}
      </span>
      <div className="flex min-w-0 flex-col items-start gap-1.5">
        <div className="flex flex-wrap gap-2">
          <input
            ref={inputRef}
            type="file"
            accept="image/*"
            hidden
            onChange={(event) => {
              const file = event.target.files?.[0]
              event.target.value = ''
              if (file) void take(file)
            }}
          />
          <Button icon="image" loading={busy} onClick={() => inputRef.current?.click()}>
            اختيار صورة
          </Button>
          {value && (
            <Button variant="ghost" disabled={busy} onClick={() => onChange(null)}>
              إزالة الصورة
            </Button>
          )}
        </div>
        {hint && <p className="text-hint text-xs">{hint}</p>}
      </div>
    </fieldset>
  )
}

function useTaking(work: (file: File) => Promise<unknown>) {
  const [busy, setBusy] = useState(false)
  async function take(file: File): Promise<void> {
    setBusy(true)
    try {
      await work(file)
    } catch (error) {
      toast.error(error)
    } finally {
      setBusy(false)
    }
  }
  return { busy, take }
}

export interface TextFile {
  text: string
  /** In a code page that lacks letters: what it could not hold has become `?`. */
  isLossy: boolean
}

export const readTextFile = async (file: Blob): Promise<string> => (await readText(file)).text

/**
 * The text of a file. Arabic spreadsheets often save in the old Windows code page, which is not UTF-8, and some banks in
 * UTF-16, which says so at its start. A workbook is no text, whatever its name ends in.
 */
export async function readText(file: Blob): Promise<TextFile> {
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error('تعذّر قراءة الملف')
  })
  // What .xlsx and .xls files begin with.
  const start = String.fromCharCode(...new Uint8Array(bytes.slice(0, 4)))
  if (start === 'PK\x03\x04' || start === '\xd0\xcf\x11\xe0') throw new Error(workbook)
  const [first, second] = new Uint8Array(bytes)
  const whole = (encoding: string) => ({
    text: new TextDecoder(encoding, { fatal: encoding === 'utf-8' }).decode(bytes),
    isLossy: false,
  })
  if (first === 0xff && second === 0xfe) return whole('utf-16le')
  if (first === 0xfe && second === 0xff) return whole('utf-16be')
  try {
    return whole('utf-8')
  } catch {
    return { text: new TextDecoder('windows-1256').decode(bytes), isLossy: true }
  }
}

const workbook =
  'هذا ملف Excel وليس CSV — افتحه في Excel، واختر «حفظ باسم» ثم النوع «CSV UTF-8»، وارفع الملف الجديد'
