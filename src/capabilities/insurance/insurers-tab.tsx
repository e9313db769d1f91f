/*
 * Lists the insurers with their contact details and balances, and starts everything that can be
 * done to one: add, edit, take a payment, show the statement or delete. The tab owns the search
 * text and a single state that says which dialog is open and for whom. Cards report clicks upwards
 * and hold no dialog state of their own. Deleting takes another path, through a confirmed action
 * that refreshes the insurer queries afterwards.
 */
import { useState } from 'react'
import { useMoney } from '#src/core/app-store.ts'
import { withEnglish } from '#src/core/language/language.ts'
import { useApi } from '#src/core/runtime.tsx'
import type { CustomerRecord } from '#src/domain/customers/records.ts'
import { useRefreshOnceSent } from '#src/domain/customers/use-customers.ts'
import { StatementDialog } from '#src/domain/statements/statement-dialog.tsx'
import { Button, IconButton } from '#src/ui/button.tsx'
import { FilterBar } from '#src/ui/card.tsx'
import { classNames } from '#src/ui/class-names.ts'
import { DotLine } from '#src/ui/dot-line.tsx'
import { Icon } from '#src/ui/icon.tsx'
import { ListBody, useListState } from '#src/ui/list-body.tsx'
import { Name } from '#src/ui/name.tsx'
import { SearchInput } from '#src/ui/search-input.tsx'
import { useAction } from '#src/ui/use-action.ts'
import { InsurerDialog } from './insurer-dialog.tsx'
import { InsurerPaymentDialog } from './insurer-payment-dialog.tsx'
import { insurersService } from './insurers.ts'
import { insurerQueries, useInsurerStatement, useInsurers } from './use-insurance.ts'

/**
 * One value for all dialogs means that two can't be open at once. The union ties the insurer to
 * the kinds that need it, so checking `kind` is enough for the compiler to know that `insurer` is
 * there. null means that none is open.
 */
type OpenDialog = { kind: 'add' } | { kind: 'edit' | 'statement' | 'pay'; insurer: CustomerRecord } | null

export function InsurersTab() {
  const api = useApi()
  const list = useListState()
  // The search text goes into the query, and the rows are shown as they come back; nothing is
  // filtered in this component.
  const query = useInsurers(list.search)
  useRefreshOnceSent()
  // The state keeps the record from the moment of the click. A later refresh of the list doesn't
  // replace the insurer that an open dialog was given.
  const [dialog, setDialog] = useState<OpenDialog>(null)
  const close = () => setDialog(null)
  // The question is built from the same insurer that is passed to `run`, so the name asked about
  // is the one that gets deleted. The body mentions invoices and payments, but no check for them
  // is made here.
  const remove = useAction({
    call: (insurer: CustomerRecord) => insurersService.remove(api, insurer),
    confirm: ({ name }) => ({
      title: 'تأكيد الحذف',
      body: `هل تريد حذف شركة التأمين "${name}"؟ يُرفض الحذف إن كانت لها فواتير أو سدادات.`,
      confirmLabel: 'حذف',
      danger: true,
    }),
    refresh: insurerQueries,
  })
  // The empty text depends on the search: a search without matches suggests another word, while an
  // empty list explains how to begin. Each dialog is mounted only while its kind is set, so
  // closing one discards whatever was typed into it.
  return (
    <>
      <FilterBar>
        <SearchInput
          value={list.search}
          onChange={list.setSearch}
          placeholder="ابحث باسم الشركة أو الهاتف أو الرقم الضريبي..."
          className="min-w-44 flex-1 md:max-w-96"
        />
        <Button
          size="sm"
          variant="primary"
          icon="plus"
          className="ms-auto"
          onClick={() => setDialog({ kind: 'add' })}
        >
          إضافة شركة
        </Button>
      </FilterBar>
      <ListBody
        query={query}
        rows={query.data}
        rowKey={({ id }) => id}
        cardsClassName="xl:grid-cols-2"
        card={(insurer) => (
          <InsurerCard
            insurer={insurer}
            onOpen={(kind) => setDialog({ kind, insurer })}
            onDelete={() => void remove.run(insurer)}
          />
        )}
        empty={
          list.search
            ? { icon: 'verified_user', title: 'لا نتائج مطابقة', hint: 'جرّب كلمة بحث أخرى' }
            : {
                icon: 'verified_user',
                title: 'لا شركات تأمين بعد',
                hint: 'أضف الشركة ثم اربط بوليصة المريض في نموذج العميل ⇒ يُقسَّم الدفع تلقائياً في الكاشير',
              }
        }
      />
      {dialog?.kind === 'add' && <InsurerDialog onClose={close} />}
      {dialog?.kind === 'edit' && <InsurerDialog existing={dialog.insurer} onClose={close} />}
      {dialog?.kind === 'statement' && <InsurerStatementDialog insurer={dialog.insurer} onClose={close} />}
      {dialog?.kind === 'pay' && <InsurerPaymentDialog insurer={dialog.insurer} onClose={close} />}
    </>
  )
}

/**
 * The card knows nothing of the dialogs and only names the one it wants.
 */
interface InsurerCardProps {
  insurer: CustomerRecord
  /**
   * These kinds match the members of `OpenDialog` that carry an insurer. A new dialog for an
   * insurer has to be added in both places and rendered in the tab.
   */
  onOpen: (kind: 'edit' | 'statement' | 'pay') => void
  /**
   * Kept apart from `onOpen` because deleting asks for confirmation through the action instead of
   * opening one of the tab's dialogs.
   */
  onDelete: () => void
}

function InsurerCard({ insurer, onOpen, onDelete }: InsurerCardProps) {
  const money = useMoney()
  const { name, phone, vat_number: vatNumber, balance } = insurer
  // Judged on the rounded balance, so that a remainder too small to show isn't treated as debt:
  // with two decimals 0.004 rounds to 0 and doesn't count, 0.01 does. A negative balance doesn't
  // count either. The result decides both the colour of the figure and whether the payment button
  // appears.
  const owes = money.round(balance) > 0
  return (
    <div className="flex flex-wrap items-center gap-x-3 gap-y-2">
      <span className="flex size-10 shrink-0 items-center justify-center rounded-full bg-accent-light text-accent-ink">
        <Icon name="verified_user" size={20} />
      </span>
      <div className="min-w-32 flex-1">
        <button
          type="button"
          className="touch-target flex max-w-full text-start hover:underline"
          onClick={() => onOpen('statement')}
        >
          <Name className="font-bold text-sm">{name}</Name>
        </button>
        <DotLine>
          {phone && <span className="num">{phone}</span>}
          {vatNumber && (
            <span>
              ض: <span className="num">{vatNumber}</span>
            </span>
          )}
          {!phone && !vatNumber && <span>—</span>}
        </DotLine>
      </div>
      <span className="text-end">
        <span className="block text-2xs text-secondary">{withEnglish('الذمم', 'Owes')}</span>
        <b className={classNames('num', owes ? 'text-danger' : 'text-primary-ink')}>
          {money.format(balance)}
        </b>
      </span>
      <span className="ms-auto flex items-center">
        {owes && (
          <Button size="sm" icon="payments" onClick={() => onOpen('pay')}>
            سداد
          </Button>
        )}
        <IconButton icon="statement" title="كشف الحساب" onClick={() => onOpen('statement')} />
        <IconButton icon="edit" title="تعديل" onClick={() => onOpen('edit')} />
        <IconButton icon="trash" title="حذف" tone="danger" onClick={onDelete} />
      </span>
    </div>
  )
}

function InsurerStatementDialog({ insurer, onClose }: { insurer: CustomerRecord; onClose: () => void }) {
  // The hook sits in the dialog and not in the card, so a statement is asked for when its dialog
  // is opened and not once for each insurer in the list.
  const query = useInsurerStatement(insurer.id)
  return (
    <StatementDialog
      partyName={insurer.name}
      query={query}
      lines={query.data}
      fileBaseName="insurer_statement"
      debit="مدين"
      credit="دائن"
      debitTotal="حصص التأمين"
      creditTotal="السدادات والمرتجعات"
      balanceLabel="الرصيد الحالي (ذمم على الشركة)"
      empty={{
        icon: 'statement',
        title: 'لا حركات بعد',
        hint: 'تظهر هنا حصص التأمين من الفواتير وسدادات الشركة',
      }}
      exports
      onClose={onClose}
    />
  )
}
