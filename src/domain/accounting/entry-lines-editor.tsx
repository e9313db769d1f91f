/*
 * Draws an entry's lines as a table and shows what keeps its two sides from being equal. The
 * caller holds the lines: cells send their changes up through `change`, and the new lines come
 * back as props. Totals and difference both come from `entryBalance` with the store's own
 * rounding, so the foot of the table and the row beside the buttons agree.
 */
import { useMemo } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { AccountPicker } from '#src/ui/account-picker.tsx'
import { Button } from '#src/ui/button.tsx'
import { type LineColumn, LineTable } from '#src/ui/line-table.tsx'
import { SummaryRow } from '#src/ui/summary.tsx'
import type { Lines } from '#src/ui/use-lines.ts'
import { partyTypeOf } from './accounts.ts'
import { accountFault, amountFault, blankEntryLine, type EntryLineForm, entryBalance } from './entry-lines.ts'
import { PartyPicker } from './party-picker.tsx'
import { useCostCenters, usePostableAccounts } from './use-accounts.ts'

export interface EntryLinesEditorProps {
  /** From `useLines(() => [blankEntryLine, blankEntryLine])`. */
  lines: Lines<EntryLineForm>
  /** The form was sent and refused: lines that lack their account are marked. */
  refused: boolean
}

/** The lines of an entry written by hand: a manual one, a template that posts itself. */
export function EntryLinesEditor({ lines: { lines, add, change, remove }, refused }: EntryLinesEditorProps) {
  const money = useMoney()
  const accounts = usePostableAccounts()
  const centers = useCostCenters(true).data
  const { debit, credit } = entryBalance(lines, (amount) => money.round(amount))
  // One line with a customer or supplier account is enough to bring in the party column for the
  // whole table.
  const namesParties = lines.some(({ code }) => partyTypeOf(code))

  // The lines needn't be among the dependencies: cells receive theirs as an argument, and the one
  // thing read from them all is the boolean `namesParties`.
  const columns = useMemo((): LineColumn<EntryLineForm>[] => {
    const account: LineColumn<EntryLineForm> = {
      key: 'account',
      head: 'الحساب',
      width: 210,
      grow: 3,
      // The form keeps an empty string for no account, the picker takes null. A missing account is
      // marked only after a refusal, and a wholly blank line not even then, since `accountFault`
      // asks for an amount first.
      edit: (line, { label, change: write, next }) => (
        <AccountPicker
          label=""
          aria-label={label}
          accounts={accounts}
          value={line.code || null}
          error={(refused && accountFault(line)) || undefined}
          allowEmpty
          onChange={(code) => {
            // Another account's party has nothing to do with this one.
            write({ code: code ?? '', partyId: '' })
            // Clearing the account writes an empty code and stays in the cell.
            if (code) next()
          }}
        />
      ),
    }
    const party: LineColumn<EntryLineForm> = {
      key: 'party',
      head: 'العميل / المورد',
      width: 150,
      grow: 2,
      edit: (line, { label, change: write, next }) => {
        // The type follows from the line's account and isn't stored, so it can't disagree with the
        // code.
        const type = partyTypeOf(line.code)
        if (!type) return <span className="block px-2 pt-2.5 text-hint">—</span>
        return (
          <PartyPicker
            type={type}
            aria-label={label}
            value={line.partyId}
            onChange={(partyId) => {
              write({ partyId })
              if (partyId) next()
            }}
          />
        )
      },
    }
    // The key names both the column and the form's field; `totals` below uses the same keys.
    const amount = (key: 'debit' | 'credit', head: string): LineColumn<EntryLineForm> => ({
      key,
      head,
      width: 110,
      field: key,
      kind: 'amount',
      // Shown without waiting for a refusal: "5x" is marked at once, an empty cell isn't.
      error: (line) => amountFault(line[key]),
    })
    const center: LineColumn<EntryLineForm> = {
      key: 'center',
      head: 'مركز التكلفة',
      label: 'مركز التكلفة (اختياري)',
      width: 120,
      field: 'costCenterId',
      // The empty value stands for no centre; `entryLines` turns it into null.
      options: () => [
        { value: '', label: 'بدون' },
        ...(centers ?? []).map(({ id, code, name }) => ({ value: id, label: `${code} — ${name}` })),
      ],
    }
    // Hiding the party column leaves nothing behind to be posted, because `entryLines` drops a
    // party whose account has no party type.
    return [
      account,
      ...(namesParties ? [party] : []),
      amount('debit', 'مدين'),
      amount('credit', 'دائن'),
      ...(centers?.length ? [center] : []),
    ]
  }, [accounts, centers, namesParties, refused])

  return (
    <div className="flex flex-col gap-3">
      <LineTable
        label="أسطر القيد"
        numbered
        lines={lines}
        columns={columns}
        onChange={change}
        onRemove={remove}
        leastLines={2}
        onAdd={() => add(blankEntryLine)}
        totals={{
          account: 'الإجمالي',
          debit: <span className="num">{money.number(debit)}</span>,
          credit: <span className="num">{money.number(credit)}</span>,
        }}
      />
      <Button size="sm" icon="plus" className="self-start" onClick={() => add(blankEntryLine)}>
        إضافة سطر
      </Button>
    </div>
  )
}

/** Stands beside the buttons of the form: what is missing until both sides are equal. */
export function EntryDifference({ lines }: { lines: readonly EntryLineForm[] }) {
  const money = useMoney()
  // Equal sides alone aren't success: with nothing typed the difference is 0 but `balanced` is
  // false, so the row is muted. Debits of 100 against credits of 99.99 show 0.01 as danger.
  const { difference, balanced } = entryBalance(lines, (amount) => money.round(amount))
  return (
    <SummaryRow
      bold
      label="الفرق"
      value={money.format(Math.abs(difference))}
      tone={balanced ? 'success' : difference === 0 ? 'muted' : 'danger'}
    />
  )
}
