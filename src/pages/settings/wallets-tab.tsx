/*
 * Edits the list of electronic wallets within the shared settings form. Adding a wallet or editing
 * a row hands a whole new list to `set`, so changes stay in the form and nothing is sent to the
 * server from here. The country supplies the example names in the hint.
 */
import { useCountry } from '#src/core/current-country.ts'
import { Button } from '#src/ui/button.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { TextField } from '#src/ui/fields.tsx'
import { RecordRows, type SettingsFields } from './settings-fields.tsx'

/**
 * A new wallet is appended to a copy: [a] becomes [a, { name: '', number: '' }]. The list in the
 * form must not be changed in place, because the form finds out what was edited by comparing it
 * with what was read.
 */
export function WalletsTab({ form, set }: SettingsFields) {
  const { walletExamplesAr } = useCountry()
  return (
    <SectionCard icon="account_balance_wallet" title="المحافظ الإلكترونية">
      <p className="text-secondary text-sm">
        {`عرّف محافظك (${walletExamplesAr}) لتظهر كخيار دفع في نقطة البيع.`}
      </p>
      {form.wallets.length === 0 && (
        <p className="py-4 text-center text-hint text-sm">لا توجد محافظ مضافة بعد</p>
      )}
      <RecordRows rows={form.wallets} onChange={(rows) => set('wallets', rows)}>
        {(row, change) => (
          <>
            <TextField
              label="اسم المحفظة"
              value={row.name}
              onChange={(event) => change({ name: event.target.value })}
            />
            <TextField
              label="الرقم / المعرّف"
              ltr
              value={row.number}
              onChange={(event) => change({ number: event.target.value })}
            />
          </>
        )}
      </RecordRows>
      <Button
        icon="add"
        className="self-start"
        onClick={() => set('wallets', [...form.wallets, { name: '', number: '' }])}
      >
        إضافة محفظة
      </Button>
    </SectionCard>
  )
}
