/*
 * Edits a branch or warehouse, or creates one when the branch is null. The form holds plain text
 * and a switch; submit tidies these into a BranchInput and hands it to one action, which saves or
 * creates. Before an active branch is stopped, the action looks up what stock it holds and asks
 * for consent if there is any. A refused code returns to its field, and other failures go to a
 * toast.
 */
import { ApiError } from '#src/core/api-error.ts'
import { formatQtyCompact } from '#src/core/numbers.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { Branch } from '#src/domain/catalogue/stock-records.ts'
import { type BranchInput, branchesApi } from '#src/domain/stock/branches.ts'
import { TextField, ToggleSwitch } from '#src/ui/fields.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { SegmentedControl } from '#src/ui/segmented.tsx'
import { toast } from '#src/ui/toast.tsx'
import { useAction } from '#src/ui/use-action.ts'

const kinds = [
  { value: 'branch', label: 'فرع' },
  { value: 'warehouse', label: 'مستودع' },
]

/** A branch of null is a new one. */
export const BranchFormDialog = openedAnew('branch', branchesApi.get, BranchForm)

function BranchForm({ branch, onClose }: { branch: Branch | null; onClose: () => void }) {
  const api = useApi()
  // Missing values become empty text for the fields, and submit turns blank ones back into null. A
  // new entry starts as an active branch. Only the name is required.
  const form = useForm(
    {
      name: branch?.name ?? '',
      code: branch?.code ?? '',
      kind: branch?.kind ?? 'branch',
      address: branch?.address ?? '',
      phone: branch?.phone ?? '',
      is_active: branch?.is_active ?? true,
    },
    ({ name }) => ({ name: name.trim() === '' && 'الاسم مطلوب' }),
  )
  const save = useAction({
    // Saving passes the branch as it was opened along with the new input. Only creating passes on
    // the key that the action supplies.
    call: (input: BranchInput, key) =>
      branch ? branchesApi.save(api, branch, input) : branchesApi.create(api, input, key),
    async confirm({ is_active }) {
      // Null means no question. That covers a branch that stays or becomes active, a new one, and
      // one that was already stopped.
      if (is_active || !branch?.is_active) return null
      // Read at the moment of saving, so the question names the stock held now. A branch with no
      // products is stopped without asking.
      const held = (await branchesApi.summary(api)).get(branch.id)
      if (!held?.products) return null
      return {
        title: 'إيقاف الفرع',
        body: `في «${branch.name}» ${held.products} صنف بكمية ${formatQtyCompact(held.qty)}. لا تُنقل إليه ولا منه بضاعة وهو موقوف — حوّل ما فيه أولاً. هل تريد إيقافه؟`,
        confirmLabel: 'إيقاف',
        danger: true,
      }
    },
    success: branch ? 'تم تحديث الفرع' : 'تم إنشاء الفرع',
    refresh: [['branches'], ['rpc', 'branch_stock_summary']],
    onDone: onClose,
    onError(failure) {
      // 23505 is the PostgreSQL code for a unique violation. It is taken to mean the branch code
      // and shown at that field, where the user can correct it.
      const isTaken = failure instanceof ApiError && failure.code === '23505'
      if (isTaken) form.refuse({ code: 'الرمز مستخدم لفرع آخر' })
      else toast.error(failure)
    },
  })

  function submit() {
    const { name, code, address, phone, ...rest } = form.values
    // Optional text is trimmed, and what is left empty is sent as null: ' B1 ' becomes 'B1' and '
    // ' becomes null.
    const orNone = (text: string) => text.trim() || null
    return save.run({
      ...rest,
      name: name.trim(),
      code: orNone(code),
      address: orNone(address),
      phone: orNone(phone),
    })
  }

  // The active switch is disabled for the main branch, so it cannot be stopped from here.
  return (
    <FormDialog
      size="sm"
      title={branch ? 'تعديل الفرع' : 'فرع جديد'}
      form={form}
      busy={save.busy}
      onSubmit={submit}
      onClose={onClose}
    >
      <TextField autoFocus label="الاسم" {...form.field('name')} />
      <TextField ltr label="الرمز (اختياري — يجب أن يكون فريداً)" {...form.field('code')} />
      <SegmentedControl
        label="النوع"
        value={form.values.kind}
        onChange={(kind) => form.set({ kind })}
        options={kinds}
      />
      <TextField label="العنوان (اختياري)" {...form.field('address')} />
      <TextField ltr type="tel" label="الهاتف (اختياري)" {...form.field('phone')} />
      <ToggleSwitch label="نشط" disabled={branch?.is_main} {...form.toggle('is_active')} />
    </FormDialog>
  )
}
