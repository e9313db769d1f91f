import { useQueryClient } from '@tanstack/react-query'
import { type KeyboardEvent, useRef, useState } from 'react'
import { useApi } from '#src/core/runtime.tsx'
import { type SupplierInput, suppliersApi } from '#src/domain/purchasing/suppliers.ts'
import { Button } from '#src/ui/button.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface QuickSupplierProps {
  onAdded: (id: string) => void
  onClose: () => void
}

/** A supplier who is met for the first time while his goods are written down. */
export function QuickSupplier({ onAdded, onClose }: QuickSupplierProps) {
  const api = useApi()
  const queries = useQueryClient()
  const rowRef = useRef<HTMLDivElement>(null)
  const [name, setName] = useState('')
  const [phone, setPhone] = useState('')
  const add = useAction({
    async call(known: Pick<SupplierInput, 'name' | 'phone'>, key) {
      const added = await suppliersApi.create(api, { ...known, email: null, address: null, notes: null }, key)
      // The list that he is chosen from must have him first.
      await queries.invalidateQueries({ queryKey: ['suppliers'] })
      return added
    },
    failure: 'تعذّر حفظ المورد، حاول مجددًا',
    onDone: ({ id }) => {
      toGoods()
      onAdded(id)
    },
  })
  /** The next thing that happens is a scan: it must not go nowhere. */
  const toGoods = () =>
    rowRef.current?.closest('form')?.querySelector<HTMLElement>('[role="combobox"]')?.focus()

  function leave(): void {
    toGoods()
    onClose()
  }

  const save = () => void (name.trim() && add.run({ name: name.trim(), phone: phone.trim() || null }))

  function onKeyDown(event: KeyboardEvent): void {
    if (event.key === 'Enter' && event.target instanceof HTMLInputElement) {
      // Not the order round it.
      event.preventDefault()
      save()
    } else if (event.key === 'Escape') {
      event.preventDefault()
      leave()
    }
  }

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions: the keys come from the fields inside
    <div
      ref={rowRef}
      onKeyDown={onKeyDown}
      className="flex flex-wrap items-end gap-3 rounded-lg bg-surface-variant p-3"
    >
      <TextField
        autoFocus
        label="اسم المورد"
        // The order must not go out without a supplier who is still being written down.
        data-unchosen={name.trim() !== '' || undefined}
        value={name}
        onChange={(event) => setName(event.target.value)}
        className="min-w-44 flex-1"
      />
      <TextField
        ltr
        inputMode="tel"
        label="الهاتف (اختياري)"
        value={phone}
        onChange={(event) => setPhone(event.target.value)}
        className="min-w-36 flex-1"
      />
      <span className="flex gap-2">
        <Button variant="primary" loading={add.busy} onClick={save}>
          حفظ
        </Button>
        <Button disabled={add.busy} onClick={leave}>
          إلغاء
        </Button>
      </span>
    </div>
  )
}
