/*
 * Builds the dialog in which a staff member is hired or edited, with one form for both cases.
 * startOf turns a stored member, or the first preset, into text fields and ticks; faultsOf judges
 * those values; inputOf turns them into what staffApi takes. Role, ticks and the marked preset
 * card live in the same form values, because choosing a role or a card replaces the ticks in the
 * same step, after which single ticks can still be changed. The values the form began with are
 * kept, since saving an edit passes them along beside the new ones.
 */
import { Fragment, useMemo, useState } from 'react'
import { roleLabel } from '#src/access/roles.ts'
import { useAppStore } from '#src/core/app-store.ts'
import { parseNumber } from '#src/core/numbers.ts'
import { useRuntime } from '#src/core/runtime.tsx'
import {
  type StaffMember,
  type StaffMemberUpdate,
  staffApi,
  staffEmailPattern,
  staffQueries,
  staffRoleOptions,
} from '#src/domain/workforce/staff.ts'
import { classNames } from '#src/ui/class-names.ts'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { AmountField, QuantityField } from '#src/ui/figure-field.tsx'
import { FormDialog, useForm } from '#src/ui/form-dialog.tsx'
import { Notice } from '#src/ui/notice.tsx'
import { openedAnew } from '#src/ui/opened-anew.tsx'
import { CheckRow } from '#src/ui/tick-rows.tsx'
import { useAction } from '#src/ui/use-action.ts'
import {
  editablePermissionLabels,
  type PermissionMap,
  type PermissionPreset,
  type PresetLevel,
  permissionPresets,
  presetPermissionMap,
  roleDefaultPermissionMap,
} from './permission-presets.ts'

/**
 * Salary and commission stay as typed text until faultsOf or inputOf parses them, so an empty or
 * half-typed figure can be held as it is.
 */
interface FormValues {
  name: string
  email: string
  password: string
  phone: string
  salary: string
  commission: string
  role: string
  permissions: PermissionMap
  /**
   * Marks the chosen card and nothing more: inputOf leaves it out. Picking a role by hand clears
   * it, while changing a single tick leaves the card marked.
   */
  preset: PresetLevel | null
}

/** Hires somebody (null), or changes who they are here, what they earn and what they may do. */
export const EmployeeFormDialog = openedAnew('existing', staffApi.get, EmployeeForm)

interface EmployeeFormProps {
  /**
   * Undefined and null both mean a hire; the form's default value turns the first into the second.
   */
  existing?: StaffMember | null | undefined
  onClose: () => void
}

function EmployeeForm({ existing = null, onClose }: EmployeeFormProps) {
  const { api, auth } = useRuntime()
  const profile = useAppStore((state) => state.profile)
  // Until a profile is there, the cards are built for a 'general' business without features, and
  // they are rebuilt when the profile object changes.
  const presets = useMemo(
    () => permissionPresets(profile?.businessType ?? 'general', profile?.features ?? {}),
    [profile],
  )
  const [fault, setFault] = useState<string | null>(null)
  // The initialiser runs on the first render only, so presets that change later alter the cards
  // but not these values. This keeps a fixed baseline for the save below.
  const [start] = useState(() => startOf(existing, presets))
  const form = useForm<FormValues>(start, (values) => faultsOf(values, !existing))
  const { role, permissions, preset: chosen } = form.values

  // What no page asks for has no tick here, and stays as it was given.
  const tick = (map: PermissionMap) => ({ permissions: { ...existing?.permissions, ...map } })

  // One action serves both cases, and its result tells them apart: a hire returns the created
  // member, whose name goes into the success text, while an edit returns null and so yields no
  // such text.
  const save = useAction({
    call: async (values: FormValues, key) => {
      const input = inputOf(values)
      if (!existing) {
        // The e-mail is added here because inputOf does not carry it; on an edit its field is
        // disabled. A blank password is null in the input, but a hire passes a string, hence the
        // fallback.
        return staffApi.create(api, { ...input, email: values.email, password: input.password ?? '' }, key)
      }
      // Both the new and the starting values go through inputOf, so an untouched field is the same
      // in each: a stored salary of 0 starts as an empty field and comes back as 0, and a missing
      // phone comes back as null.
      await staffApi.save(api, existing.id, input, inputOf(start))
      const isOwn = existing.id === auth.session?.user.id
      // Runs only after the save has succeeded, and only for people who changed their own password
      // here. If the save throws, this is never reached and the new password is not kept.
      if (isOwn && input.password) await auth.keepNewPassword(input.password)
      return null
    },
    success: (member) => member && `تمت إضافة الموظف «${member.displayName}» بنجاح`,
    refresh: staffQueries,
    onDone: onClose,
    // An Error with a message shows that message in the dialog; anything else, including an Error
    // whose message is empty, shows the general text.
    onError: (error) => setFault((error instanceof Error && error.message) || 'تعذّر حفظ الموظف'),
  })

  return (
    <FormDialog
      size="lg"
      title={existing ? 'تعديل الموظف' : 'إضافة موظف'}
      submitLabel={existing ? 'حفظ' : 'إضافة'}
      form={form}
      busy={save.busy}
      onSubmit={() => {
        // Clears the notice of the last failed attempt, so that it does not stay on screen while
        // the next one runs.
        setFault(null)
        return save.run(form.values)
      }}
      onClose={onClose}
    >
      {fault && <Notice kind="danger">{fault}</Notice>}
      <div className="grid gap-4 sm:grid-cols-2">
        <TextField autoFocus label="اسم الموظف *" {...form.field('name')} />
        <TextField
          ltr
          type="email"
          autoComplete="off"
          label="البريد الإلكتروني (اسم الدخول) *"
          disabled={existing !== null}
          {...form.field('email')}
        />
      </div>
      {existing?.isSharedAccount ? (
        <Notice>هذا الموظف مرتبط بمنشأة أخرى بنفس البريد — لحماية حسابه يغيّر كلمة مروره بنفسه فقط.</Notice>
      ) : (
        <TextField
          ltr
          type="password"
          autoComplete="new-password"
          label={existing ? 'كلمة المرور الجديدة' : 'كلمة المرور *'}
          hint="8 أحرف على الأقل"
          {...form.field('password')}
        />
      )}
      <div className="grid gap-4 sm:grid-cols-3">
        <TextField ltr type="tel" label="الهاتف" {...form.field('phone')} />
        <AmountField label="الراتب الشهري" placeholder="0" {...form.field('salary')} />
        <QuantityField
          unit="%"
          label="نسبة عمولة المبيعات ٪"
          placeholder="مثال: 2.5 (اختياري)"
          {...form.field('commission')}
        />
      </div>
      <SelectField
        label="الدور *"
        options={rolesFor(existing)}
        value={role}
        onChange={({ target }) =>
          form.set({ role: target.value, preset: null, ...tick(roleDefaultPermissionMap(target.value)) })
        }
      />
      {role !== 'admin' && (
        <>
          <fieldset className="min-w-0">
            <legend className="field-label mb-1.5">حزم جاهزة (اختر ثم عدِّل عند الحاجة):</legend>
            <div className="grid items-start gap-2 sm:grid-cols-3">
              {presets.map((preset) => (
                <PresetCard
                  key={preset.level}
                  preset={preset}
                  chosen={preset.level === chosen}
                  onChoose={() =>
                    form.set({
                      role: preset.suggestedRole,
                      preset: preset.level,
                      ...tick(presetPermissionMap(preset.keys)),
                    })
                  }
                />
              ))}
            </div>
          </fieldset>
          <fieldset className="min-w-0">
            <legend className="field-label mb-1.5">الصلاحيات:</legend>
            <div className="grid gap-x-4 rounded-lg border border-border px-3 py-1 sm:grid-cols-2">
              {editablePermissionLabels.map(({ key, label }) => (
                <CheckRow
                  key={key}
                  label={label}
                  checked={permissions[key] === true}
                  onChange={(on) => form.set({ permissions: { ...permissions, [key]: on } })}
                />
              ))}
            </div>
          </fieldset>
        </>
      )}
    </FormDialog>
  )
}

/** An administrator needs no rights of their own. */
const noPermissions: PermissionMap = {}

/**
 * Text is trimmed, a blank phone or password becomes null, and a blank salary or commission
 * becomes 0. For an administrator the ticks are dropped whatever they are, and an empty map is
 * sent.
 */
const inputOf = (values: FormValues): StaffMemberUpdate => ({
  displayName: values.name.trim(),
  role: values.role,
  permissions: values.role === 'admin' ? noPermissions : values.permissions,
  phone: values.phone.trim() || null,
  salary: parseNumber(values.salary) ?? 0,
  commissionRate: parseNumber(values.commission) ?? 0,
  password: values.password.trim() || null,
})

/**
 * Works as the counterpart of inputOf: what is filled in here must come back unchanged from there
 * when nobody touches it.
 */
function startOf(existing: StaffMember | null, presets: readonly PermissionPreset[]): FormValues {
  if (existing) {
    const { displayName, username, phone, salary, commissionRate, role, permissions } = existing
    // A figure of 0 is shown as an empty field rather than "0". Stored permissions are laid over
    // the role's defaults, so a right stored as false stays unticked even where the role grants
    // it, and a right never stored takes the role's default.
    return {
      name: displayName,
      email: username,
      password: '',
      phone: phone ?? '',
      salary: salary > 0 ? String(salary) : '',
      commission: commissionRate > 0 ? String(commissionRate) : '',
      role,
      permissions: { ...roleDefaultPermissionMap(role), ...permissions },
      preset: null,
    }
  }
  // The list may be empty; then the role falls back to 'cashier' with no preset rights. The values
  // below mark the 'limited' card, so the first preset has to be the one with that level, or the
  // marked card and the ticks would disagree.
  const limited = presets[0]
  return {
    name: '',
    email: '',
    password: '',
    phone: '',
    salary: '',
    commission: '',
    role: limited?.suggestedRole ?? 'cashier',
    permissions: presetPermissionMap(limited?.keys ?? new Set()),
    preset: 'limited',
  }
}

/**
 * Gives a message or false for each field it checks. The e-mail is judged on a hire only.
 */
function faultsOf({ name, email, password, salary, commission }: FormValues, isNew: boolean) {
  // Counted after trimming, as inputOf does, so a password of spaces alone is taken as none: a
  // fault on a hire, no change on an edit. Three characters are called too short, six get the hint
  // about eight, and eight pass.
  const typed = password.trim().length
  // An empty commission counts as 0 and passes. Both ends are allowed, so 0 and 100 pass while
  // 100.5 does not.
  const rate = parseNumber(commission) ?? 0
  return {
    name: name.trim() === '' && 'الاسم مطلوب',
    email:
      isNew &&
      (email.trim() === ''
        ? 'البريد الإلكتروني مطلوب'
        : !staffEmailPattern.test(email.trim()) && 'أدخل بريداً إلكترونياً صالحاً'),
    password:
      typed === 0
        ? isNew && 'كلمة المرور مطلوبة'
        : typed < 8 && (typed < 4 ? 'كلمة المرور قصيرة جداً' : 'كلمة المرور 8 أحرف على الأقل'),
    salary: (parseNumber(salary) ?? 0) < 0 && 'مبلغ غير صحيح',
    commission: (rate < 0 || rate > 100) && 'نسبة بين 0 و100',
  }
}

/** A role that is no longer given out stays with whoever has it. */
const rolesFor = (existing: StaffMember | null) =>
  !existing || staffRoleOptions.some(({ value }) => value === existing.role)
    ? staffRoleOptions
    : [...staffRoleOptions, { value: existing.role, label: roleLabel(existing.role) }]

interface PresetCardProps {
  preset: PermissionPreset
  chosen: boolean
  onChoose: () => void
}

/**
 * Holds no state of its own: the parent compares levels to decide which card is chosen. The type
 * "button" matters, as a plain button inside a form would submit it on click. The round mark is
 * hidden from screen readers, which get the state from aria-pressed.
 */
function PresetCard({ preset, chosen, onChoose }: PresetCardProps) {
  const { titleAr, screens, riskNotes } = preset
  return (
    <button
      type="button"
      aria-pressed={chosen}
      onClick={onChoose}
      className={classNames(
        'flex flex-col gap-1.5 rounded-lg border p-3 text-start transition-colors',
        chosen ? 'border-accent-ink bg-accent-light/60' : 'border-border hover:border-accent-ink',
      )}
    >
      <span className="flex items-center gap-2 font-bold text-sm">
        <span
          aria-hidden
          className={classNames(
            'size-4 shrink-0 rounded-full border-2',
            chosen ? 'border-[5px] border-primary' : 'border-border-strong',
          )}
        />
        {titleAr}
      </span>
      <span className="line-clamp-4 text-secondary text-xs">
        {screens.length === 0 && '—'}
        {screens.map((screen, index) => (
          <Fragment key={screen}>
            {index > 0 && '،'} <span>{screen}</span>
          </Fragment>
        ))}
      </span>
      {[...riskNotes].map(([key, note]) => (
        <span key={key} className="text-2xs text-danger">
          <span aria-hidden>⚠</span> <span>{note}</span>
        </span>
      ))}
    </button>
  )
}
