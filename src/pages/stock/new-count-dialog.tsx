/*
 * Creates an inventory count for a branch, with optional notes, and hands the new count to the
 * caller as a full row. The create call gives back just an id and a number of items, so the rest
 * of the row is put together here from the input and the known starting state.
 */
import { useApi } from '#src/core/runtime.tsx'
import { BranchField } from '#src/domain/stock/branch-field.tsx'
import {
  type InventoryCountInput,
  type InventoryCountRow,
  inventoryCountsApi,
} from '#src/domain/stock/counts.ts'
import { stockQueries, useBranches } from '#src/domain/stock/use-stock.ts'
import { TextAreaField } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { useAction } from '#src/ui/use-action.ts'

export interface NewCountDialogProps {
  onClose: () => void
  /**
   * Gets the row that `call` returns, so the caller can open the sheet without waiting for the
   * list to be read again.
   */
  onCreated: (count: InventoryCountRow) => void
}

export function NewCountDialog({ onClose, onCreated }: NewCountDialogProps) {
  const api = useApi()
  const branches = useBranches().data ?? []
  const form = useForm({ branchId: '', notes: '' })
  const create = useAction({
    async call(input: InventoryCountInput, key) {
      const { id, total_items } = await inventoryCountsApi.create(api, input, key)
      // Nothing is counted yet, so the three results start at 0. `created_at` comes from the clock
      // of this device, and `branch_name` stays null when the default branch was left in place.
      // The page prefers the row from its list as soon as that has the same id.
      const count: InventoryCountRow = {
        id,
        total_items,
        status: 'in_progress',
        matched: 0,
        over: 0,
        short: 0,
        notes: input.notes,
        created_at: new Date().toISOString(),
        completed_at: null,
        user_id: null,
        branch_id: input.branchId,
        branch_name: branches.find((branch) => branch.id === input.branchId)?.name ?? null,
      }
      return count
    },
    success: ({ total_items }) => `تم إنشاء الجرد (${total_items} صنف)`,
    failure: 'حدث خطأ أثناء إنشاء الجرد',
    refresh: stockQueries,
    onDone: onCreated,
  })
  return (
    <FormDialog
      size="sm"
      title="جرد جديد"
      submitLabel="إنشاء"
      form={form}
      busy={create.busy}
      onClose={onClose}
      onSubmit={() =>
        create.run({ notes: form.values.notes.trim() || null, branchId: form.values.branchId || null })
      }
    >
      {branches.length > 1 && (
        <BranchField label="الفرع" placeholder="الافتراضي (الفرع الرئيسي)" {...form.field('branchId')} />
      )}
      <TextAreaField label="ملاحظات (اختياري)" rows={2} {...form.field('notes')} />
      <p className="text-hint text-xs">يلتقط الجرد كل الأصناف النشطة غير الخدمية بكميتها المتوقعة الآن.</p>
    </FormDialog>
  )
}
