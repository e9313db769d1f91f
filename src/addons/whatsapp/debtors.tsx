/*
 * Lists the customers with a balance above zero, a page at a time, and gives each a button that
 * opens WhatsApp with a reminder. The page number in state drives the query, whose rows are
 * validated before they are shown. Template and country code come from the parent, while the
 * store's name comes from its saved settings, so a reminder follows the words being edited at that
 * moment.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useState } from 'react'
import { z } from 'zod'
import type { ApiClient } from '#src/core/api-client.ts'
import { useMoney } from '#src/core/app-store.ts'
import { queryKeys } from '#src/core/query-keys.ts'
import { validateRows } from '#src/core/rows.ts'
import { useApi } from '#src/core/runtime.tsx'
import { SectionCard } from '#src/ui/card.tsx'
import { Name } from '#src/ui/name.tsx'
import { Badge } from '#src/ui/notice.tsx'
import { Pagination } from '#src/ui/pagination.tsx'
import { QueryBody } from '#src/ui/query-body.tsx'
import { buildDebtWaMessage } from './messages.ts'
import { useWaStore } from './store.ts'
import { WaButton } from './wa-button.tsx'

/**
 * A balance that arrives as text is turned into a number, "12.50" into 12.5. The phone may be
 * null, and such a customer is still listed, with a badge in place of the number.
 */
const debtor = z.object({
  id: z.string(),
  name: z.string(),
  phone: z.string().nullable(),
  balance: z.coerce.number(),
})

const pageSize = 25

/** Who owes most comes first. */
async function readDebtors(api: ApiClient, page: number) {
  // Pages count from zero and the range includes both ends: page 1 asks for rows 25 to 49. The id
  // settles the order of equal balances, without which a customer could turn up on two pages or on
  // none.
  const { rows, total } = await api.page('customers', {
    select: 'id,name,phone,balance',
    filters: { balance: 'gt.0' },
    order: 'balance.desc,id.asc',
    from: page * pageSize,
    to: (page + 1) * pageSize - 1,
  })
  return { rows: validateRows(debtor, rows), total }
}

interface DebtorsProps {
  /** As they are being edited. */
  template: string
  countryCode: string
}

/** Everybody who owes the store money, with a reminder for each. */
export function Debtors({ template, countryCode }: DebtorsProps) {
  const api = useApi()
  const money = useMoney()
  const { businessName } = useWaStore()
  const [page, setPage] = useState(0)
  // The page is part of the key, so each one is cached by itself. The rows of the previous page
  // stay on screen while the next ones load.
  const query = useQuery({
    queryKey: queryKeys.list('customers', { debtors: page }),
    queryFn: () => readDebtors(api, page),
    placeholderData: keepPreviousData,
  })
  // A missing total counts as 0 and shows no pagination; nor does a total of exactly 25, which
  // fits on one page.
  return (
    <SectionCard icon="people" title="تذكير العملاء ذوي الأرصدة المستحقة" tone="warning">
      <QueryBody
        query={query}
        empty={({ rows }) =>
          rows.length === 0 && { icon: 'people', title: 'لا توجد مديونيات مستحقة حالياً على العملاء.' }
        }
      >
        {({ rows, total }) => (
          <div className="-mx-5 -my-5">
            <ul className="divide-y divide-border">
              {rows.map(({ id, name, phone, balance }) => {
                // One text serves both the list and the reminder, so the customer is told the
                // amount shown here.
                const balanceText = money.format(balance)
                return (
                  <li key={id} className="flex flex-wrap items-center gap-x-3 gap-y-1 px-5 py-2">
                    <div className="flex min-w-0 flex-1 basis-24 flex-col items-start">
                      <Name className="max-w-full font-semibold text-sm">{name}</Name>
                      {phone?.trim() ? (
                        <span className="num text-secondary text-xs">{phone}</span>
                      ) : (
                        <Badge>بلا رقم جوال</Badge>
                      )}
                    </div>
                    <span className="num font-bold text-danger text-sm">{balanceText}</span>
                    <WaButton
                      phone={phone}
                      message={buildDebtWaMessage({
                        template,
                        customerName: name,
                        businessName,
                        balanceText,
                      })}
                      countryCode={countryCode}
                    >
                      إرسال تذكير
                    </WaButton>
                  </li>
                )
              })}
            </ul>
            {(total ?? 0) > pageSize && (
              <Pagination page={page} pageSize={pageSize} total={total} onPage={setPage} />
            )}
          </div>
        )}
      </QueryBody>
    </SectionCard>
  )
}
