import { useMoney } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { TextField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { DialogTitle } from './dialog-title.tsx'

export type OpenShiftDialogProps = {
  open: boolean
  onClose: () => void
  onSubmit: (amount: number) => void
  busy: boolean
}

export function OpenShiftDialog({ open, ...rest }: OpenShiftDialogProps) {
  return open ? <OpenDialog {...rest} /> : null
}

function OpenDialog({ onClose, onSubmit, busy }: Omit<OpenShiftDialogProps, 'open'>) {
  const { symbol } = useMoney()
  const form = useForm({ opening: '' }, ({ opening }) => ({
    opening: opening.trim() !== '' && !((parseNumber(opening) ?? -1) >= 0) && 'أدخل مبلغ صحيح',
  }))
  return (
    <FormDialog
      size="sm"
      title={<DialogTitle icon="play">فتح وردية جديدة</DialogTitle>}
      form={form}
      busy={busy}
      onClose={onClose}
      onSubmit={() => onSubmit(parseNumber(form.values.opening) ?? 0)}
      submitLabel="فتح الوردية"
    >
      <Notice>أدخل المبلغ الموجود في الصندوق عند بداية الوردية</Notice>
      <TextField
        autoFocus
        ltr
        inputMode="decimal"
        label="الرصيد الافتتاحي"
        hint={symbol}
        placeholder="0.00"
        {...form.field('opening')}
      />
    </FormDialog>
  )
}
