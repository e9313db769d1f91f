/*
 * Creates a price list or edits an existing one in a small form dialog. The fields start from the
 * given list, or from blank and active defaults when it is null, and the validator checks the
 * name. On submit the trimmed values go to one action, which saves or creates depending on that
 * same null, names the price list queries to refresh and closes the dialog when it is done.
 */
import { useApi } from '#src/core/runtime.tsx'
import { type PriceListInput, priceListsApi } from '#src/domain/catalogue/price-lists.ts'
import type { PriceList } from '#src/domain/catalogue/records.ts'
import { TextAreaField, TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface PriceListEditorDialogProps {
  /** Null for a new one. */
  list: PriceList | null
  /**
   * The lists to compare names with. The edited list must not be among them, or its own unchanged
   * name would be refused.
   */
  others: readonly PriceList[]
  onClose: () => void
}

export const PriceListEditorDialog = openedAnew('list', priceListsApi.get, PriceListForm)

function PriceListForm({ list, others, onClose }: PriceListEditorDialogProps) {
  const api = useApi()
  const form = useForm(
    {
      name: list?.name ?? '',
      description: list?.description ?? '',
      is_default: list?.is_default ?? false,
      is_active: list?.is_active ?? true,
    },
    (values) => {
      // Trimmed for the checks alone: the form keeps the text as typed, so the submit trims it
      // again.
      const name = values.name.trim()
      if (name === '') return { name: 'أدخل اسم القائمة' }
      // Gives false when the name is free. 'Retail ' elsewhere blocks 'Retail', but 'retail'
      // passes, since letter case counts.
      return { name: others.some((other) => other.name.trim() === name) && 'الاسم مستخدم في قائمة أخرى' }
    },
  )
  const save = useAction({
    // A new list takes the action's key as its id; an existing one is passed along with the input.
    call: (input: PriceListInput, key) =>
      list ? priceListsApi.save(api, list, input) : priceListsApi.create(api, { id: key, ...input }),
    success: list ? 'تم تحديث القائمة' : 'تم إنشاء القائمة',
    refresh: [['price_lists']],
    onDone: onClose,
  })
  const { values } = form
  return (
    <FormDialog
      size="sm"
      title={list ? 'تعديل القائمة' : 'قائمة أسعار جديدة'}
      form={form}
      busy={save.busy}
      onSubmit={() =>
        save.run({
          ...values,
          name: values.name.trim(),
          description: values.description.trim() || null,
        })
      }
      onClose={onClose}
    >
      <TextField autoFocus label="اسم القائمة" placeholder="مثال: أسعار الجملة" {...form.field('name')} />
      <TextAreaField rows={2} label="وصف (اختياري)" {...form.field('description')} />
      <ToggleSwitch
        label="القائمة الافتراضية"
        hint="تُستخدم لكل عميل بلا قائمة خاصة به"
        {...form.toggle('is_default')}
      />
      <ToggleSwitch label="مفعّلة" hint="القائمة المعطّلة تُتجاهل في التسعير" {...form.toggle('is_active')} />
    </FormDialog>
  )
}
