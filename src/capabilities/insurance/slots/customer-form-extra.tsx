/*
 * Adds the insurance policy to the customer form. The policy is parsed from the form's values on
 * each render, and every edit sends a whole new policy, or null, back through `onChange`. Only the
 * copay text is kept in local state. Choosing an insurer is what creates a policy, so the other
 * fields stay disabled until then.
 */
import { useState } from 'react'
import { parseNumber } from '#src/core/numbers.ts'
import { type InsurancePolicy, parseInsurancePolicy } from '#src/domain/customers/insurance-policy.ts'
import type { SlotProps } from '#src/extensions/slots.ts'
import { DateField } from '#src/ui/date-field.tsx'
import { SelectField, TextField } from '#src/ui/fields.tsx'
import { QuantityField } from '#src/ui/figure-field.tsx'
import { QueryLoadState } from '#src/ui/query-state.tsx'
import { SectionTitle } from '#src/ui/summary.tsx'
import { useInsurers } from '../use-insurance.ts'

/** Who takes over a part of what this customer is treated for, and on which terms. */
export default function PolicyFields({ ctx: { values, onChange } }: SlotProps<'customer.formExtra'>) {
  const query = useInsurers()
  const policy = parseInsurancePolicy(values)
  // As it is typed; the policy keeps the number.
  const [copay, setCopay] = useState(policy ? String(policy.copay_pct) : '')
  // The list may lack the policy's insurer. `isKnown` is then false, and the select gets an extra
  // option from the stored name, so that the choice stays visible.
  const insurers = (query.data ?? []).map(({ id, name }) => ({ value: id, label: name }))
  const isKnown = !policy || insurers.some(({ value }) => value === policy.insurer_id)

  // The patch is laid over the current policy, or over a blank one with a copay of 0.
  const change = (patch: Partial<InsurancePolicy>) => {
    const next = { ...(policy ?? { insurer_id: '', copay_pct: 0 }), ...patch }
    const name =
      insurers.find(({ value }) => value === next.insurer_id)?.label ?? policy?.insurer_name ?? null
    // Without an insurer the whole policy becomes null, its numbers, plan and expiry included. The
    // name is stored beside the id, and falls back to the one already stored when the list has no
    // match.
    onChange({ insurance: next.insurer_id ? { ...next, insurer_name: name } : null })
  }
  const text = (key: 'policy_no' | 'member_no' | 'plan') => ({
    disabled: !policy,
    value: policy?.[key] ?? '',
    // An emptied field is stored as null and not as ''.
    onChange: (event: { target: { value: string } }) => change({ [key]: event.target.value || null }),
  })

  return (
    <>
      <SectionTitle>التأمين الطبي</SectionTitle>
      {query.isLoading ? (
        <QueryLoadState q={query} />
      ) : (
        <div className="grid gap-4 sm:grid-cols-2">
          <SelectField
            names
            label="شركة التأمين"
            placeholder={query.data?.length === 0 ? 'لا شركات — أضفها من شاشة التأمين' : 'بلا تأمين'}
            options={
              isKnown
                ? insurers
                : [...insurers, { value: policy.insurer_id, label: policy.insurer_name ?? '—' }]
            }
            value={policy?.insurer_id ?? ''}
            onChange={({ target: { value } }) => {
              // The text is reset only when a policy begins or ends: to '0' with the first
              // insurer, to '' when it is cleared. Going from one insurer to another keeps the
              // percentage.
              if (!policy || !value) setCopay(value ? '0' : '')
              change({ insurer_id: value })
            }}
          />
          <QuantityField
            label="نسبة التحمّل % (يدفعها المريض)"
            disabled={!policy}
            value={copay}
            onChange={({ target: { value } }) => {
              // The text stays exactly as typed, so a half-written '12.' isn't rewritten under the
              // cursor; the policy gets the parsed number.
              setCopay(value)
              change({ copay_pct: parseNumber(value) ?? 0 })
            }}
          />
          <TextField ltr label="رقم البوليصة" {...text('policy_no')} />
          <TextField ltr label="رقم العضوية" {...text('member_no')} />
          <DateField
            label="تاريخ الانتهاء"
            disabled={!policy}
            value={policy?.expires_on?.slice(0, 10) ?? ''}
            onChange={(day) => change({ expires_on: day || null })}
          />
          <TextField label="الفئة / الخطة" {...text('plan')} />
        </div>
      )}
    </>
  )
}
